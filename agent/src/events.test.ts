/*
 * Checks how the raw text of a failed request becomes an error kind and the one line that the user
 * reads.
 */
import { expect, test } from 'vitest'
import { classifyError, problemOf } from './events.ts'

// Order counts: "401 after a network failure" fits two patterns and the earlier one wins. 4010
// fails the word boundary after 401.
test.each([
  ['No API key for deepseek', 'missing_key'],
  ['401 after a network failure', 'invalid_key'],
  ['Unauthorised', 'invalid_key'],
  ['余额不足', 'quota'],
  ['Request timed out.', 'network'],
  ['connect ETIMEDOUT', 'network'],
  ['terminated', 'network'],
  ['Connection error.', 'network'],
  ['Stream ended without finish_reason', 'network'],
  ['status 4010', 'other'],
])('the error %j is of kind %s', (message, kind) => {
  expect(classifyError(message)).toBe(kind)
})

// The cut falls at 200 code units: 21 of prefix plus 179, or 5 plus 97 pairs, since a 98th pair
// would be split.
test.each([
  ['429: {"message":"Slow down","type":"rate_limit_error"}', 'Slow down'],
  [`400 {"error":{"message":"请求 \\"过长\\"\\n请稍后再试","param":"${'x'.repeat(4000)}...`, '请求 "过长" 请稍后再试'],
  [
    `400: {"message":"Content Exists Risk: ${'x'.repeat(3900)}... [truncated 9 chars]`,
    `Content Exists Risk: ${'x'.repeat(179)}…`,
  ],
  ['<!DOCTYPE html><html><title>Down</title><body><h1>502 Bad Gateway</h1></body></html>', '502 Bad Gateway'],
  [`500: ${'𠮷'.repeat(200)}`, `500: ${'𠮷'.repeat(97)}…`],
])('the error %j reaches the user as "%s"', (errorMessage, message) => {
  expect(problemOf({ stopReason: 'error', errorMessage })).toEqual({ kind: 'other', message })
})
