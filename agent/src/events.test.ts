import { expect, test } from 'vitest'
import { classifyError, problemOf } from './events.ts'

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

const PAGE =
  '<html>\r\n<head><title>502 Bad Gateway</title></head>\r\n<body>Network authentication required</body></html>'

test.each([
  ['429: {"message":"Slow down","type":"rate_limit_error"}', 'Slow down'],
  ['429 {"error":{"message":"请求过快\\n请稍后再试"}}', '请求过快 请稍后再试'],
  [`400: {"message":"Too \\"long\\"","param":"${'x'.repeat(4000)}... [truncated 9 chars]`, 'Too "long"'],
  [`400: {"error":{"message":"Too long\\n${'x'.repeat(3960)}... [truncated 9 chars]`, `Too long ${'x'.repeat(191)}…`],
  ['400: {"message":"Half an escape \\u4... [truncated 9 chars]', 'Half an escape'],
  [`502 ${PAGE}`, '502 Bad Gateway'],
  [`<!DOCTYPE html><html><body><h1>Away</h1><script>no()</script></body></html>`, 'Away'],
  ['503 status code (no body)', '503'],
  ['500: ', '500'],
  ['Connection error.', 'Connection error.'],
  [`500: ${'𠮷'.repeat(200)}`, `${'𠮷'.repeat(100)}…`],
])('the error %j reaches the user as "%s"', (errorMessage, message) => {
  expect(problemOf({ stopReason: 'error', errorMessage })).toMatchObject({
    kind: message === 'Connection error.' ? 'network' : 'other',
    message,
  })
})
