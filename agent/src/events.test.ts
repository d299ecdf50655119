import { expect, test } from 'vitest'
import { classifyError } from './events.ts'

test.each([
  ['No API key for deepseek', 'missing_key'],
  ['401 after a network failure', 'invalid_key'],
  ['Unauthorised', 'invalid_key'],
  ['余额不足', 'quota'],
  ['Request timed out.', 'network'],
  ['connect ETIMEDOUT', 'network'],
  ['terminated', 'network'],
  ['Connection error.', 'network'],
  ['status 4010', 'other'],
])('%j is of kind %s', (message, kind) => {
  expect(classifyError(message)).toBe(kind)
})
