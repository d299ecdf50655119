// Queries on the library's tables that the application and the assistant's process share.

import type { DbConnection } from '../db/connection.ts'
import type { McpIndexStatus, TopicRow } from './records.ts'

type Reader = Pick<DbConnection, 'select'>

/** Returns the rows of the older topics table, newest first. */
export async function listTopicsFromDb(db: Reader): Promise<TopicRow[]> {
  const rows = await db.select<{ id: string; name: string; source: string; summary: string | null }>(
    'SELECT id, name, source, summary FROM topics ORDER BY created_at DESC',
  )
  return rows.map(({ id, name, source, summary }) => ({
    id,
    name,
    source: source === 'user' ? 'user' : 'ai',
    ...(summary && { summary }),
  }))
}

export async function listIndexStatusFromDb(db: Reader): Promise<McpIndexStatus[]> {
  const rows = await db.select<{ book_id: string; embedding_status: string | null; phase1_done: number | null }>(
    'SELECT book_id, embedding_status, phase1_done FROM mm_book_status',
  )
  return rows.map((row) => ({
    bookId: row.book_id,
    embeddingStatus: row.embedding_status ?? 'pending',
    chunked: Boolean(row.phase1_done),
  }))
}
