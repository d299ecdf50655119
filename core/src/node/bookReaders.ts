// Reads the library's sources in the assistant's process, with only the fields that the tools need.

import type { DbConnection } from '../db/connection.ts'
import type { McpBook } from '../tools/records.ts'

const BOOK_COLUMNS = `id, title, author, format, file_path, source_url, created_at, topic_id,
  EXISTS(SELECT 1 FROM transcript_segments t WHERE t.book_id = books.id) AS transcript_ready`

interface BookRow extends Pick<McpBook, 'id' | 'title' | 'format'> {
  author: string | null
  file_path: string
  source_url: string | null
  created_at: number
  topic_id: string | null
  transcript_ready: number
}

/** Returns the sources, newest first. */
export async function listBooksFromDb(db: DbConnection): Promise<McpBook[]> {
  return (await db.select<BookRow>(`SELECT ${BOOK_COLUMNS} FROM books ORDER BY created_at DESC`)).map(toMcpBook)
}

/** Returns the newest source with this address. */
export async function findBookBySourceUrlFromDb(db: DbConnection, url: string): Promise<McpBook | null> {
  const sql = `SELECT ${BOOK_COLUMNS} FROM books WHERE source_url = ? ORDER BY created_at DESC LIMIT 1`
  const [row] = await db.select<BookRow>(sql, [url])
  return row ? toMcpBook(row) : null
}

/** Returns the stored text, else the transcript with one line for each segment, else an empty text. */
export async function getBookRawTextFromDb(db: DbConnection, bookId: string): Promise<string> {
  const [stored] = await db.select<{ text: string | null }>(
    'SELECT raw_text AS text FROM content_raw WHERE book_id = ? LIMIT 1',
    [bookId],
  )
  if (stored?.text && /\S/.test(stored.text)) return stored.text
  const segments = await db.select<{ line: string | null }>(
    'SELECT COALESCE(clean_text, text) AS line FROM transcript_segments WHERE book_id = ? ORDER BY idx',
    [bookId],
  )
  return segments.flatMap(({ line }) => line || []).join('\n')
}

function toMcpBook(row: BookRow): McpBook {
  return {
    id: row.id,
    title: row.title,
    ...(row.author && { author: row.author }),
    format: row.format,
    filePath: row.file_path,
    ...(row.source_url && { sourceUrl: row.source_url }),
    createdAt: row.created_at,
    topicId: row.topic_id,
    transcriptReady: Boolean(row.transcript_ready),
  }
}
