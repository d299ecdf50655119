// What the database remembers of reading, beside the position: which chapters were read, and which books the search
// knows.

import { execute, select } from '../db/query.ts'

export interface ChapterReadStatus {
  bookId: string
  /** The key of the chapter, see `chapterHrefKey`. */
  chapterHref: string
  /** Of the last visit alone. */
  readSeconds: number
  isRead: boolean
  lastActiveAt: number
}

export interface BookIndexStatus {
  bookId: string
  embeddingStatus: string
  chunked: boolean
}

export async function upsertChapterReadStatus(status: ChapterReadStatus): Promise<void> {
  await execute(
    `INSERT INTO chapter_read_status (book_id, chapter_href, read_seconds, is_read, last_active_at)
     VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (book_id, chapter_href) DO UPDATE SET
       read_seconds = excluded.read_seconds, is_read = excluded.is_read, last_active_at = excluded.last_active_at`,
    [status.bookId, status.chapterHref, status.readSeconds, status.isRead ? 1 : 0, status.lastActiveAt],
  )
}

export async function listBookIndexStatus(): Promise<BookIndexStatus[]> {
  const rows = await select<{ book_id: string; embedding_status: string | null; phase1_done: number | null }>(
    'SELECT book_id, embedding_status, phase1_done FROM mm_book_status',
  )
  return rows.map((row) => ({
    bookId: row.book_id,
    embeddingStatus: row.embedding_status ?? 'pending',
    chunked: Boolean(row.phase1_done),
  }))
}
