// For tests: books that are cut into passages, with their vectors. Needs no Node, so the interface's tests use it too;
// the full-text rows come from `backfillChunkFts`.

import type { Row } from '../../db/connection.ts'
import type { Executor } from '../../db/transaction.ts'
import { writeChunkEmbeddingsBatch } from '../../vector/chunkVectors.ts'

/** Pads a passage so that its book is too long to be answered whole. */
export const FILLER = '- '.repeat(3000)

export interface TestChapter {
  title?: string
  /** The chapter's address, by default "Text/<its number>.xhtml". */
  href?: string
  /** Texts, or columns of their rows. */
  passages: Array<string | (Row & { text: string })>
}

/** Returns a test vector: how often the text mentions each of three subjects. */
export function vectorOf(text: string): number[] {
  return [/light|sun|光/g, /water|rain/g, /stone|rock/g].map((subject) => text.match(subject)?.length ?? 0)
}

/** Chapters get the ids "<book>.0", "<book>.1" …, and their passages "<book>.0.0", "<book>.0.1" … */
export async function storeBook(db: Executor, bookId: string, chapters: TestChapter[], book: Row = {}): Promise<void> {
  await insert(db, 'books', { id: bookId, file_path: bookId, title: bookId, created_at: 1, ...book })
  for (const [order, { title, href = `Text/${order}.xhtml`, passages }] of chapters.entries()) {
    const chapterId = `${bookId}.${order}`
    const rows = passages
      .map((passage) => (typeof passage === 'string' ? { text: passage } : passage))
      .map((passage, seq) => ({
        id: `${chapterId}.${seq}`,
        book_id: bookId,
        chapter_chunk_id: chapterId,
        seq,
        char_count: passage.text.length,
        cfi_start: `start ${seq}`,
        cfi_end: `end ${seq}`,
        ...passage,
      }))
    await insert(db, 'chapter_chunks', {
      id: chapterId,
      book_id: bookId,
      chapter_href: href,
      chapter_title: title,
      summary_order: order,
      char_count: rows.reduce((sum, row) => sum + row.char_count, 0),
      created_at: 1,
      updated_at: 1,
    })
    for (const row of rows) await insert(db, 'paragraph_chunks', row)
    await writeChunkEmbeddingsBatch(
      db,
      rows.map(({ id, text }) => ({
        chunkId: id,
        bookId,
        embedding: vectorOf(text),
        dim: 3,
        model: 'm',
        createdAt: 1,
      })),
    )
  }
}

async function insert(db: Executor, table: string, row: Row): Promise<void> {
  const columns = Object.keys(row)
  await db.execute(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`, Object.values(row))
}
