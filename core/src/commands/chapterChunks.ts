// Stores a book for the passage search: its chapters as passages and sentences, and the full-text index of them.

import { type Executor, inTransaction } from '../db/transaction.ts'
import { chunkFtsTableExists, type IndexedPassage, indexPassage } from '../fts/chunkIndex.ts'

export interface ChapterChunk {
  id: string
  bookId: string
  chapterHref: string
  chapterTitle?: string | undefined
  charCount: number
  cfiStart?: string | undefined
  cfiEnd?: string | undefined
  summaryOrder: number
}

export interface ParagraphChunk {
  id: string
  bookId: string
  chapterChunkId: string
  text: string
  charCount: number
  cfiStart?: string | undefined
  cfiEnd?: string | undefined
  seq: number
  /** The same id for all pieces of one list, table, quotation or listing. */
  structGroupId?: string | undefined
}

export interface Sentence {
  id: string
  bookId: string
  chapterHref: string
  chunkId?: string | undefined
  seqInChunk?: number | undefined
  ordinal: number
  text: string
  cfiRange: string
  /** Milliseconds since the epoch. */
  createdAt: number
}

/** A short text that says where in its book a passage stands. */
export interface ChunkContext {
  chunkId: string
  bookId: string
  contextText: string
}

/** Replaces whatever is stored for the chapter. */
export async function writeChapterPhase1(
  db: Executor,
  chapter: ChapterChunk,
  paragraphs: readonly ParagraphChunk[],
  sentences: readonly Sentence[],
): Promise<void> {
  await inTransaction(db, async () => {
    const now = Date.now()
    const isIndexed = await chunkFtsTableExists(db)
    await removeChapter(db, chapter, isIndexed)
    await insert(db, 'chapter_chunks', {
      id: chapter.id,
      book_id: chapter.bookId,
      chapter_href: chapter.chapterHref,
      chapter_title: chapter.chapterTitle,
      char_count: chapter.charCount,
      cfi_start: chapter.cfiStart,
      cfi_end: chapter.cfiEnd,
      summary_order: chapter.summaryOrder,
      extraction_status: 'pending',
      created_at: now,
      updated_at: now,
    })
    for (const paragraph of paragraphs) {
      await insert(db, 'paragraph_chunks', {
        id: paragraph.id,
        book_id: paragraph.bookId,
        chapter_chunk_id: paragraph.chapterChunkId,
        text: paragraph.text,
        char_count: paragraph.charCount,
        cfi_start: paragraph.cfiStart,
        cfi_end: paragraph.cfiEnd,
        seq: paragraph.seq,
        struct_group_id: paragraph.structGroupId,
      })
      if (isIndexed) await indexPassage(db, paragraph)
    }
    for (const sentence of sentences) {
      await insert(db, 'sentences', {
        id: sentence.id,
        book_id: sentence.bookId,
        chapter_href: sentence.chapterHref,
        chunk_id: sentence.chunkId,
        seq_in_chunk: sentence.seqInChunk,
        ordinal: sentence.ordinal,
        text: sentence.text,
        cfi_range: sentence.cfiRange,
        created_at: sentence.createdAt,
      })
    }
    await db.execute(
      `INSERT INTO mm_book_status (book_id, phase1_done, phase2_done, created_at, updated_at) VALUES (?1, 0, 0, ?2, ?2)
       ON CONFLICT (book_id) DO UPDATE SET updated_at = excluded.updated_at`,
      [chapter.bookId, now],
    )
  })
}

/** Stores the contexts, by which the index then also finds the passages. Ignores passages that no longer exist. */
export async function updateChunkContextsBatch(db: Executor, contexts: readonly ChunkContext[]): Promise<void> {
  await inTransaction(db, async () => {
    const isIndexed = await chunkFtsTableExists(db)
    const passages = new Map<string, IndexedPassage>()
    for (const { chunkId, bookId, contextText } of contexts) {
      await db.execute('UPDATE paragraph_chunks SET context_text = ? WHERE id = ?', [contextText, chunkId])
      const [chunk] = await db.select<{ text: string }>('SELECT text FROM paragraph_chunks WHERE id = ?', [chunkId])
      if (chunk) passages.set(chunkId, { id: chunkId, bookId, text: chunk.text, contextText })
    }
    if (!isIndexed) return
    // The index has no key but its own row number: each look-up by id reads all of it, so there is one for the batch.
    await db.execute('DELETE FROM chunk_fts WHERE chunk_id IN (SELECT value FROM json_each(?))', [
      JSON.stringify([...passages.keys()]),
    ])
    for (const passage of passages.values()) await indexPassage(db, passage)
  })
}

async function removeChapter(db: Executor, { bookId, chapterHref }: ChapterChunk, isIndexed: boolean): Promise<void> {
  const chapters = 'SELECT id FROM chapter_chunks WHERE book_id = ? AND chapter_href = ?'
  const paragraphs = `SELECT id FROM paragraph_chunks WHERE chapter_chunk_id IN (${chapters})`
  const statements = [
    ...(isIndexed ? [`DELETE FROM chunk_fts WHERE chunk_id IN (${paragraphs})`] : []),
    'DELETE FROM sentences WHERE book_id = ? AND chapter_href = ?',
    `DELETE FROM paragraph_chunks WHERE chapter_chunk_id IN (${chapters})`,
    'DELETE FROM chapter_chunks WHERE book_id = ? AND chapter_href = ?',
  ]
  for (const sql of statements) await db.execute(sql, [bookId, chapterHref])
}

/** Ignores a row that already exists. */
async function insert(db: Executor, table: string, row: Record<string, unknown>): Promise<void> {
  const columns = Object.keys(row)
  const places = columns.map(() => '?').join(', ')
  await db.execute(`INSERT OR IGNORE INTO ${table} (${columns.join(', ')}) VALUES (${places})`, Object.values(row))
}
