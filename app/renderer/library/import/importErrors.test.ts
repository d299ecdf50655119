/*
 * Runs failure messages through both naming functions and compares the short code and the English
 * sentence together. The two search separate lists in separate orders, so one message can get a
 * code and a sentence that speak of different causes.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { classifyImportError, importErrorCode } from './importErrors.ts'

beforeAll(() => i18n.changeLanguage('en'))

// In the first row the code comes from READABILITY_FAILED, while the sentence comes from HTTP 403,
// whose pattern stands earlier.
test.each([
  ['HTTP 403: READABILITY_FAILED: x', 'READABILITY_FAILED', "This page requires login, so it can't be imported."],
  ['Error: HTTP 502: bad', 'HTTP_502', "Couldn't load the page (HTTP 502). Check that the address is correct."],
  ['ZHIHU_LAUNCH_FAILED: x', 'PARSE_FAILED', "Couldn't fetch the Zhihu answer. Try again later."],
  [
    'XIAOYUZHOU_AUDIO_NOT_FOUND',
    'AUDIO_NOT_FOUND',
    "Couldn't find podcast audio at this link. Check that the address is correct.",
  ],
  [
    'TypeError: fetch failed: getaddrinfo EAI_AGAIN a.org',
    'PARSE_FAILED',
    "Couldn't reach the site. Check your network and the address.",
  ],
  ['TimeoutError: signal timed out', 'PARSE_FAILED', "Couldn't reach the site. Check your network and the address."],
  ['fxtwitter: gone', 'PARSE_FAILED', 'fallback'],
  ['', 'PARSE_FAILED', 'fallback'],
])('the failure "%s" is called %s', (message, code, text) => {
  expect([importErrorCode(message), classifyImportError(message, 'fallback')]).toEqual([code, text])
})
