// Reads a book's passages by their ids, for both implementations of `ToolDeps`.

import type { DbReader } from '../db/connection.ts'
import type { McpChunk } from './records.ts'

export async function findChunkFromDb(db: DbReader, chunkId: string): Promise<McpChunk | null> {
  // An id that matches no row leaves `chunk` undefined, which becomes null.
  const [chunk] = await chunksWhere(db, 'p.id', chunkId)
  return chunk ?? null
}

/** Returns the chapter's passages in reading order. */
export function listChapterChunksFromDb(db: DbReader, chapterChunkId: string): Promise<McpChunk[]> {
  return chunksWhere(db, 'p.chapter_chunk_id', chapterChunkId)
}

/**
 * A placeholder cannot stand for a column name, so the column goes into the SQL text and its type
 * allows just two fixed names. The id is bound as a value.
 */
async function chunksWhere(db: DbReader, column: 'p.id' | 'p.chapter_chunk_id', id: string): Promise<McpChunk[]> {
  // The LEFT JOIN keeps passages without a chapter row; their title is null.
  const rows = await db.select<Omit<McpChunk, 'chapterTitle'> & { chapterTitle: string | null }>(
    `SELECT p.id, p.book_id AS bookId, p.chapter_chunk_id AS chapterChunkId, p.seq, p.text, c.chapter_title AS chapterTitle
     FROM paragraph_chunks p LEFT JOIN chapter_chunks c ON c.id = p.chapter_chunk_id
     WHERE ${column} = ? ORDER BY p.seq`,
    [id],
  )
  // Leaves the key out when the title is null or empty, so callers never get a null
  // `chapterTitle`.
  return rows.map(({ chapterTitle, ...chunk }) => (chapterTitle ? { ...chunk, chapterTitle } : chunk))
}
