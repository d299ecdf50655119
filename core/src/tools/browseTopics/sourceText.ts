// The text of a source. Searching and reading both take it from here, so that the offset of a hit is a place to read.

import { isTextFile } from '../../textFile.ts'
import { type BookText, bookTextFromChapters } from '../bookText.ts'
import { toPlainTextInSlices } from '../plainText.ts'
import type { McpBook } from '../records.ts'
import type { ToolDeps } from '../toolDeps.ts'

/** Only a source that is put together from its chapters has a table of contents. */
export async function bookPlainText(book: McpBook, deps: ToolDeps): Promise<BookText> {
  const text = await storedPlainText(book, deps)
  if (/\S/.test(text)) return { text, toc: [] }
  return bookTextFromChapters(await deps.listBookChapters(book.id).catch(() => []))
}

/** Only an article can be HTML: in a book, `<stdio.h>` and `a<b` are words. */
export async function storedPlainText(book: McpBook, deps: ToolDeps): Promise<string> {
  const stored = await deps.getBookRawText(book.id)
  return book.format === 'article' && !isTextFile(book) && stored.includes('<') ? toPlainTextInSlices(stored) : stored
}
