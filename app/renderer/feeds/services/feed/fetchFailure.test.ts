import { expect, test } from 'vitest'
import { fetchFailureText } from './fetchFailure.ts'

// The main process fails with these messages. "Invalid URL" also comes for an address that the page accepts.
test.each([
  ['Invalid URL', 'No such site'],
  ['fetch failed: redirect count exceeded', 'The site keeps redirecting'],
])('the failure "%s" is told to the user as "%s"', (message, text) => {
  expect(fetchFailureText(new Error(message))).toBe(text)
})
