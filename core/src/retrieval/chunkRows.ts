// Reads passages with the fields of a search result: their chapter, and the language of their book.

import type { DbReader, Row } from '../db/connection.ts'

export interface ChunkRow {
  id: string
  bookId: string
  chapterChunkId: string
  text: string
  charCount: number
  cfiStart: string | null
  cfiEnd: string | null
  seq: number
  /** A short text that says where in its book the passage stands. */
  contextText: string | null
  /** The same id for all pieces of one list, table, quotation or listing. */
  structGroupId: string | null
  chapterTitle?: string
  chapterHref?: string
  bookLang?: string
}

const CHUNK_SELECT = `
  SELECT p.id, p.book_id, p.chapter_chunk_id, p.text, p.char_count, p.cfi_start, p.cfi_end, p.seq, p.context_text,
    p.struct_group_id, c.chapter_title, c.chapter_href, b.language
  FROM paragraph_chunks p
  LEFT JOIN chapter_chunks c ON p.chapter_chunk_id = c.id
  LEFT JOIN books b ON p.book_id = b.id`

/** Returns the passages by id. Ids without a passage are left out. */
export async function loadChunksByIds(db: DbReader, ids: readonly string[]): Promise<Map<string, ChunkRow>> {
  if (ids.length === 0) return new Map()
  const rows = await db.select(`${CHUNK_SELECT} WHERE p.id IN (SELECT value FROM json_each(?))`, [JSON.stringify(ids)])
  return new Map(rows.map((row) => [row.id, rowToChunkRow(row)]))
}

/** Returns the passages by chapter, in the order of their ids. */
export async function loadAllChunksOfBook(
  db: DbReader,
  bookId: string,
  chapterChunkIds?: readonly string[],
): Promise<ChunkRow[]> {
  if (chapterChunkIds?.length === 0) return []
  const inChapters = chapterChunkIds ? 'AND p.chapter_chunk_id IN (SELECT value FROM json_each(?))' : ''
  const rows = await db.select(
    `${CHUNK_SELECT} WHERE p.book_id = ? ${inChapters} ORDER BY p.chapter_chunk_id, p.seq`,
    chapterChunkIds ? [bookId, JSON.stringify(chapterChunkIds)] : [bookId],
  )
  return rows.map(rowToChunkRow)
}

export function rowToChunkRow(row: Row): ChunkRow {
  return {
    id: row.id,
    bookId: row.book_id,
    chapterChunkId: row.chapter_chunk_id,
    text: row.text,
    charCount: row.char_count ?? 0,
    cfiStart: row.cfi_start ?? null,
    cfiEnd: row.cfi_end ?? null,
    seq: row.seq ?? 0,
    contextText: row.context_text ?? null,
    structGroupId: row.struct_group_id ?? null,
    ...(row.chapter_title && { chapterTitle: row.chapter_title }),
    ...(row.chapter_href && { chapterHref: row.chapter_href }),
    ...(row.language && { bookLang: row.language }),
  }
}
