/*
 * Feeds readPage a stub document whose one page returns fixed items, and checks how it joins and
 * cleans them.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { expect, test } from 'vitest'
import { readPage } from './pdfPages.ts'

test('the text of a printed web page has whole words in spite of ligatures, and characters in place of their radicals', async () => {
  const items = [
    ...['The ', 'fi', 'rst lake'].map((str) => ({ str, hasEOL: false })),
    { type: 'endMarkedContent' },
    { str: '', hasEOL: true },
    { str: '湖\u2f54 \0', hasEOL: false },
  ]
  // Holds only the two methods that readPage calls, hence the cast through unknown.
  const page = { getTextContent: async () => ({ items }), cleanup() {} }
  const document = { getPage: async () => page } as unknown as PDFDocumentProxy
  expect(await readPage(document, 1)).toBe('The first lake 湖水')
})
