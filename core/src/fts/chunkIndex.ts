// Writes the full-text index of passages.

import { type Executor, inTransaction } from '../db/transaction.ts'
import { tokenizeSource } from './chunkTokens.ts'

export interface IndexedPassage {
  id: string
  bookId: string
  text: string
  contextText?: string | null
}

export async function indexPassage(db: Executor, { id, bookId, text, contextText }: IndexedPassage): Promise<void> {
  await db.execute('INSERT INTO chunk_fts (tokens, chunk_id, book_id) VALUES (?, ?, ?)', [
    tokenizeSource(text, contextText),
    id,
    bookId,
  ])
}

/** Adds the passages of the book that are missing in the index, all or none, and returns their number. */
export async function backfillChunkFts(db: Executor, bookId: string): Promise<number> {
  if (!(await hasTable(db))) return 0
  return inTransaction(db, async () => {
    // Each look-up by `chunk_id` reads the whole index, so there is one for the book.
    const missing = await db.select<IndexedPassage>(
      `SELECT id, book_id AS bookId, text, context_text AS contextText FROM paragraph_chunks
       WHERE id IN (SELECT id FROM paragraph_chunks WHERE book_id = ? EXCEPT SELECT chunk_id FROM chunk_fts)
       ORDER BY rowid`,
      [bookId],
    )
    for (const passage of missing) await indexPassage(db, passage)
    return missing.length
  })
}

/** An older database does not have the index yet. Writers then skip it. */
export async function chunkFtsTableExists(db: Executor): Promise<boolean> {
  const exists = await hasTable(db)
  if (!exists) console.warn('[fts] chunk_fts 表不存在，跳过本次 FTS 写入（等待迁移完成）')
  return exists
}

async function hasTable(db: Executor): Promise<boolean> {
  const [table] = await db.select("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'chunk_fts'")
  return table !== undefined
}
