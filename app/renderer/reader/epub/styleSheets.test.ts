/*
 * Times `completeStyles` on long runs of unfinished references, so a pattern that searches the
 * rest of the text again from each one fails.
 */
import { expect, test } from 'vitest'
import { completeStyles, type PageFiles } from './styleSheets.ts'

const files: PageFiles = {
  read: async () => new Uint8Array(),
  loadPicture: async () => '',
  loadFont: async () => '',
}

test.each([
  ['an address', 'url('],
  ['an address of nothing', `url(${' '.repeat(200_000)}`],
  ['an import', '@import x '],
  ['an import of nothing', `@import url(${' '.repeat(200_000)}`],
])('%s that never ends does not hold up the window', async (_what, text) => {
  const startedAt = performance.now()
  // `url(` is repeated 50,000 times; the texts with 200,000 spaces stand once.
  await completeStyles(text.repeat(Math.ceil(200_000 / text.length)), 'https://book.invalid/', files)
  expect(performance.now() - startedAt).toBeLessThan(2000)
})
