// What the import and the reader both ask of the pages of a PDF.

import { withoutRadicals } from '@quillmere/core/cjk.ts'
import type { PDFDocumentProxy } from 'pdfjs-dist'

/** A file of one kilobyte can claim a million pages, and each costs time and memory. */
const MAX_PAGES = 20_000
const PAGES_THAT_TELL = 10

/** Returns how many pages are read and shown. */
export function pageCountOf(document: PDFDocumentProxy): number {
  return Math.min(document.numPages, MAX_PAGES)
}

/**
 * Looks only at the first pages, since a book can have thousands. One page is not enough: many books begin with a
 * picture.
 */
export async function isScanned(document: PDFDocumentProxy): Promise<boolean> {
  for (let number = 1; number <= Math.min(document.numPages, PAGES_THAT_TELL); number++) {
    if ((await readPage(document, number)) !== '') return false
  }
  return true
}

export async function readPage(document: PDFDocumentProxy, number: number): Promise<string> {
  const page = await document.getPage(number)
  const { items } = await page.getTextContent()
  page.cleanup()
  // Spaces are items of their own, so none is added between two items: a ligature, as in "first", is an item, too.
  const text = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
  return withoutRadicals(text).replaceAll('\0', '').replace(/\s+/g, ' ').trim()
}
