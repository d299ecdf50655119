// PDF documents: what they say about themselves at once, and the text of all their pages later.

import { IMPORTED_EXTENSIONS } from '@quillmere/core/sourceFormats.ts'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { BookParser, BookSource } from '../source.ts'
import { isScanned, pageCountOf, readPage } from './pdfPages.ts'

export const pdfParser: BookParser = {
  supportedExtensions: IMPORTED_EXTENSIONS.pdf,

  quickParse: (source: BookSource) =>
    withDocument(source, async (document) => {
      // A failed read of the metadata counts as empty metadata, so the book still gets its entry,
      // with no title or author and "en" as its language.
      const info = await document.getMetadata().then(
        (metadata) => metadata.info as Record<string, unknown>,
        () => ({}) as Record<string, unknown>,
      )
      // The values have no known type, so anything but a string counts as empty.
      const text = (name: string) => (typeof info[name] === 'string' ? info[name].trim() : '')
      return {
        title: text('Title'),
        author: text('Author'),
        language: text('Language').toLowerCase().slice(0, 2) || 'en',
        coverData: null,
        toc: [],
        format: 'pdf',
      }
    }),

  deepParse: (source: BookSource) =>
    withDocument(source, async (document) => {
      if (await isScanned(document)) return { totalChars: 0, scanError: 'SCANNED_PDF' }
      const pages: string[] = []
      for (let number = 1; number <= pageCountOf(document); number++) {
        const text = await readPage(document, number).catch(() => '') // the other pages can still be read
        // A page without text is dropped, so it leaves no extra blank lines in the joined text.
        if (text) pages.push(text)
      }
      // The sum leaves out the breaks between pages: two pages of 3 and 4 characters give 7, while
      // rawText has 9.
      return { totalChars: pages.reduce((sum, { length }) => sum + length, 0), rawText: pages.join('\n\n') }
    }),
}

/**
 * Loads pdfDocument.ts only when a document is read, not when the parser is listed.
 */
async function withDocument<T>(source: BookSource, read: (document: PDFDocumentProxy) => Promise<T>): Promise<T> {
  const { withPdf } = await import('./pdfDocument.ts')
  return withPdf(source, read)
}
