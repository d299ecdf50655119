// Returns the text of a source. Search and read both use this, so the offset of a hit can be passed to `read`.

import { isTextFile } from '../../textFile.ts'
import { type BookText, bookTextFromChapters } from '../bookText.ts'
import { toPlainTextInSlices } from '../plainText.ts'
import type { McpBook } from '../records.ts'
import type { ToolDeps } from '../toolDeps.ts'

/** The result has a table of contents only if the text was joined from chapters. */
export async function bookPlainText(book: McpBook, deps: ToolDeps): Promise<BookText> {
  const text = await storedPlainText(book, deps)
  if (/\S/.test(text)) return { text, toc: [] }
  return bookTextFromChapters(await deps.listBookChapters(book.id).catch(() => []))
}

/** Converts HTML only for articles: in a book, `<stdio.h>` and `a<b` are text. */
export async function storedPlainText(book: McpBook, deps: ToolDeps): Promise<string> {
  const stored = await deps.getBookRawText(book.id)
  return book.format === 'article' && !isTextFile(book) && stored.includes('<') ? toPlainTextInSlices(stored) : stored
}
