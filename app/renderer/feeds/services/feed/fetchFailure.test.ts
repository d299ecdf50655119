import { expect, test } from 'vitest'
import { fetchFailureText } from './fetchFailure.ts'

// The messages are those of the main process. The first came for "not an address", in which the page sees a host.
test.each([
  ['Invalid URL', 'No such site'],
  ['fetch failed: redirect count exceeded', 'The site keeps redirecting'],
])('the user does not read "%s"', (message, text) => {
  expect(fetchFailureText(new Error(message))).toBe(text)
})
