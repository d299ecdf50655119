// How fast the two indexes of passages are, in a library of 200 books with 500 passages each.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DbConnection } from '@quillmere/core/db/connection.ts'
import { openAppDb } from '@quillmere/core/db/node.ts'
import { inTransaction } from '@quillmere/core/db/transaction.ts'
import { backfillChunkFts } from '@quillmere/core/fts/chunkIndex.ts'
import { ftsTokenize } from '@quillmere/core/fts/chunkTokens.ts'
import { createNodeRetrievalPorts } from '@quillmere/core/node/searchBooks.ts'
import { createNodeHttp } from '@quillmere/core/node/searchClient.ts'
import { f32ToBlob } from '@quillmere/core/vector/vectors.ts'
import type { Measurement } from './measurement.ts'

/**
 * Each id also serves as the path, the title and the id of the book's only chapter.
 */
const BOOK_IDS = Array.from({ length: 200 }, (_, book) => `book${book}`)
const PASSAGES_PER_BOOK = 500
const WORDS_PER_PASSAGE = 80
const VOCABULARY = 20_000
const DIM = 1024

/** Three words that many passages have, and two that few have. */
const QUERY = 'w5 w20 w60 w900 w7000'

/**
 * Fills a database in a temporary folder and then measures once each, in a fixed order. `book100`
 * loses its full-text rows but keeps its passages, so the first measurement has 500 to index. It
 * must precede the full-text search, which throws if any book finds nothing.
 */
export async function passageSearchSpeed(): Promise<Measurement[]> {
  const dir = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  const db = await openAppDb(dir)
  try {
    for (const bookId of BOOK_IDS) await inTransaction(db, () => addBook(db, bookId))
    await db.execute("DELETE FROM chunk_fts WHERE book_id = 'book100'")
    // Called before the clock runs, so that the loading is not charged to the first measurement.
    ftsTokenize('The dictionary is loaded once for the whole process.')
    const ports = createNodeRetrievalPorts(db, createNodeHttp())
    const vector = randomVector()
    // Returns a function, so the 200 searches start only when `measure` calls it. They are issued
    // together, and the time runs until the last has answered.
    const inAllBooks = (search: (bookId: string) => Promise<unknown[]>) => async () => {
      const found = await Promise.all(BOOK_IDS.map(search))
      if (found.some((hits) => hits.length === 0)) throw new Error('A book answered nothing')
    }
    return [
      await measure('500 passages join a full-text index of 100,000', 400, () => backfillChunkFts(db, 'book100')),
      await measure(
        'full text of 100,000 passages in 200 books searched',
        1000,
        inAllBooks((bookId) => ports.ftsSearch(bookId, QUERY, 20)),
      ),
      await measure(
        '100,000 vectors of 1,024 values compared',
        2000,
        inAllBooks((bookId) => ports.vectorSearch(bookId, vector, 8)),
      ),
    ]
  } finally {
    db.close()
    rmSync(dir, { recursive: true, force: true })
  }
}

async function measure(name: string, limit: number, work: () => Promise<unknown>): Promise<Measurement> {
  const start = performance.now()
  await work()
  return { name, milliseconds: performance.now() - start, limit }
}

/** Adds a book of one chapter, which has the same id. */
async function addBook(db: DbConnection, bookId: string): Promise<void> {
  await db.execute('INSERT INTO books (id, file_path, title, created_at) VALUES (?1, ?1, ?1, 1)', [bookId])
  await db.execute(
    'INSERT INTO chapter_chunks (id, book_id, chapter_href, created_at, updated_at) VALUES (?1, ?1, ?1, 1, 1)',
    [bookId],
  )
  // `json_each` yields one row for each passage, with its index as `key`. The ids of `book0` thus
  // run from `book0.0` to `book0.499`, and `seq` follows the same order.
  await db.execute(
    `INSERT INTO paragraph_chunks (id, book_id, chapter_chunk_id, text, seq)
     SELECT ?1 || '.' || key, ?1, ?1, value, key FROM json_each(?2)`,
    [bookId, Array.from({ length: PASSAGES_PER_BOOK }, randomPassage)],
  )
  const ofBook = 'FROM paragraph_chunks WHERE chapter_chunk_id = ?'
  // The text goes in as its own tokens, without `ftsTokenize`, since the random words are already
  // separated by spaces.
  await db.execute(`INSERT INTO chunk_fts (tokens, chunk_id, book_id) SELECT text, id, book_id ${ofBook}`, [bookId])
  // The placeholders are bound in order: the vector first, then the book id at the end of
  // `ofBook`. All passages of a book share one vector, which leaves the number of comparisons
  // unchanged.
  await db.execute(
    `INSERT INTO chunk_embeddings (chunk_id, book_id, embedding, dim, model, created_at)
     SELECT id, book_id, ?, ${DIM}, 'model', 1 ${ofBook}`,
    [f32ToBlob(randomVector()), bookId],
  )
}

/** Returns random words. As in real text, the word of rank n is n times rarer than the first. */
function randomPassage(): string {
  // The exponent is uniform from 0 to 1, so the ranks run from 1 to 19,999 and low ones are
  // frequent: 0.5 gives 141.4 and thus `w141`. `w1` comes up for exponents below ln 2 / ln 20,000,
  // about 7% of the words.
  return Array.from({ length: WORDS_PER_PASSAGE }, () => `w${Math.floor(VOCABULARY ** Math.random())}`).join(' ')
}

function randomVector(): number[] {
  return Array.from({ length: DIM }, () => Math.random() - 0.5)
}
