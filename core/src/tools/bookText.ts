// Joins a book's passages into its text, for sources without a stored text.

import type { DbConnection } from '../db/connection.ts'

export interface BookChapter {
  /** The chapter's title, or an empty text. */
  title: string
  text: string
}

export interface BookTextTocEntry {
  title: string
  /** The position of the chapter's title line in the text. */
  offset: number
  /** The length of the body. */
  chars: number
}

export interface BookText {
  text: string
  toc: BookTextTocEntry[]
}

export async function bookChaptersFromDb(db: Pick<DbConnection, 'select'>, bookId: string): Promise<BookChapter[]> {
  const rows = await db.select<{ id: string; title: string | null; text: string }>(
    `SELECT c.id AS id, c.chapter_title AS title, p.text AS text
     FROM chapter_chunks c JOIN paragraph_chunks p ON p.chapter_chunk_id = c.id
     WHERE c.book_id = ? ORDER BY c.summary_order ASC, p.seq ASC`,
    [bookId],
  )
  return [...Map.groupBy(rows, ({ id }) => id).values()].map((paragraphs) => ({
    title: paragraphs[0]?.title?.trim() ?? '',
    text: paragraphs.map(({ text }) => text).join('\n\n'),
  }))
}

export function bookTextFromChapters(chapters: readonly BookChapter[]): BookText {
  let text = ''
  const toc: BookTextTocEntry[] = []
  for (const [index, chapter] of chapters.entries()) {
    const body = chapter.text.trim()
    if (!body) continue
    if (text) text += '\n\n'
    const title = chapter.title || `#${index + 1}`
    toc.push({ title, offset: text.length, chars: body.length })
    text += `${title}\n\n${body}`
  }
  return { text, toc }
}
