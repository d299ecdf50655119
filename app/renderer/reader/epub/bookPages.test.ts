/*
 * Checks that BookPages releases a page whose loading ends only after close, using a book with a
 * single section.
 */
import { expect, test, vi } from 'vitest'
import { DEFAULT_READER_SETTINGS } from '../../library/readerSettings.ts'
import { BookPages } from './bookPages.ts'
import type { BookSection, EpubBook } from './openBook.ts'
import type { BookPage } from './preparePage.ts'

test('the pictures of a page that arrives after the reader was closed are released', async () => {
  const arriving = Promise.withResolvers<BookPage>()
  const book: Partial<EpubBook> = {
    sections: [{ isLinear: true } as BookSection],
    // Stays pending until the test resolves it, so close comes first.
    loadPage: () => arriving.promise,
  }
  const handlers = { onRelocated() {}, onRendered: () => () => {} }
  const pages = new BookPages(book as EpubBook, document.createElement('div'), DEFAULT_READER_SETTINGS, handlers)
  pages.display().catch(() => {}) // a test's page cannot show the book
  // Aborts the signal that the pending load checks when its page arrives.
  pages.close()
  const release = vi.fn()
  arriving.resolve({ document: document.implementation.createHTMLDocument(), release })
  // The release happens in a later promise step, so the test has to poll for it.
  await expect.poll(() => release).toHaveBeenCalledOnce()
})
