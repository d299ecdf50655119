// Which chapters were read, and which books are indexed for the search over passages.

import { listIndexStatusFromDb } from '@quillmere/core/tools/libraryQueries.ts'
import type { McpIndexStatus } from '@quillmere/core/tools/records.ts'
import { execute, select } from '../db/query.ts'

export interface ChapterReadStatus {
  bookId: string
  /** The key of the chapter, see `chapterHrefKey`. */
  chapterHref: string
  /** The time of the last visit only. */
  readSeconds: number
  isRead: boolean
  lastActiveAt: number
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

export function listBookIndexStatus(): Promise<McpIndexStatus[]> {
  return listIndexStatusFromDb({ select })
}
