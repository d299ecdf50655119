/*
 * Tests the word search and the vector search through their commands, on books stored afresh in a
 * temporary database for each test. A passage id is made of book, chapter and passage, both
 * counted from zero: 'a.1.0' is the first passage in the second chapter of book a. The word index
 * starts empty and must be filled by backfill_chunk_fts, while the vectors are there as soon as a
 * book is stored.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { migrate } from '@quillmere/core/db/migrate.ts'
import { openNodeSqlite } from '@quillmere/core/db/node.ts'
import { backfillChunkFts } from '@quillmere/core/fts/chunkIndex.ts'
import { dbPath } from '@quillmere/core/paths.ts'
import { storeBook } from '@quillmere/core/retrieval/testing/testBooks.ts'
import { f32ToBlob } from '@quillmere/core/vector/vectors.ts'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { closeDb, dbExecute, dbSelect, getDb, openDb } from '../db/index.ts'
import './passageSearch.ts'
import { runCommand } from './registry.ts'

/**
 * Keeps the warnings out of the test output and records them, since the tests also check how many
 * there were.
 */
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
let folder: string

// The spy outlives a single test, so its recorded calls are cleared here. Otherwise one test would
// count the warnings of another.
beforeEach(async () => {
  warn.mockClear()
  folder = mkdtempSync(join(tmpdir(), 'quillmere-search-'))
  await migrate(openDb(folder))
  await storeBook(getDb(), 'a', [
    { passages: ['light on water, far away', 'light light', 'rock AND stone'] },
    { passages: [{ text: '中国科学院', context_text: '本段出自《书名》光学' }, 'sun'] },
  ])
  await storeBook(getDb(), 'b', [{ passages: ['light'] }])
})
afterEach(() => {
  closeDb()
  rmSync(folder, { recursive: true })
})

describe('words', () => {
  const backfill = (bookId: string) => runCommand('backfill_chunk_fts', { bookId })
  // The limit of 9 exceeds the five passages of book a, so nothing is cut off unless a case passes
  // its own topK.
  async function find(query: string, more = {}): Promise<string[]> {
    const { results } = await runCommand('search_chunks_fts', { bookId: 'a', query, topK: 9, ...more })
    expect(results.every(({ score }) => score > 0)).toBe(true)
    return results.map(({ chunkId }) => chunkId)
  }

  // One matching word is enough: 'light sun' finds 'a.1.1', which has only 'sun'. An empty chapter
  // list means no chapter, not all of them. Quotes, stars and NOT have no effect as search syntax.
  // The text in context_text is searched too, which is how '光学' finds 'a.1.0', but '书名' from the
  // same text must find nothing.
  test.each<[string, object, string[]]>([
    ['LIGHT', {}, ['a.0.1', 'a.0.0']],
    ['light', { topK: 1 }, ['a.0.1']],
    ['light', { topK: -1 }, []],
    ['light sun', { chapterChunkIds: ['a.1'] }, ['a.1.1']],
    ['light', { chapterChunkIds: [] }, []],
    ['科学', {}, ['a.1.0']],
    ['光学', {}, ['a.1.0']],
    ['书名', {}, []],
    ['NOT "sun* (tokens: ^-', {}, ['a.1.1']],
    ['" ?', {}, []],
    [' ', {}, []],
  ])('"%s" with %o finds %o', async (query, more, expected) => {
    await backfill('a')
    // Book b also contains 'light', so a search that ignored bookId would return its passage as
    // well.
    await backfill('b')
    expect([await find(query, more), warn.mock.calls]).toEqual([expected, []])
  })

  test('passages that are indexed later are found at once, whichever process wrote them', async () => {
    // The calls are awaited from left to right, so the order matters: nothing is found before the
    // index is filled, the first backfill adds five passages, the second has none left to add, and
    // then the word is found.
    expect([await find('sun'), await backfill('a'), await backfill('a'), await find('sun')]).toEqual([
      [],
      5,
      0,
      ['a.1.1'],
    ])
    await dbExecute("DELETE FROM chunk_fts WHERE chunk_id = 'a.1.1'")
    await backfill('b')
    expect(await find('sun')).toEqual([])
    // A second connection to the same file stands in for another process. It puts back the one
    // deleted row, and the search on the first connection must notice this although it has just
    // found nothing.
    const other = openNodeSqlite(dbPath(folder))
    expect(await backfillChunkFts(other, 'a')).toBe(1)
    other.close()
    // The index now has rows of another book between those of this one.
    expect((await find('sun light')).sort()).toEqual(['a.0.0', 'a.0.1', 'a.1.1'])
  })

  test('a database without the index finds nothing and fills nothing', async () => {
    await dbExecute('DROP TABLE chunk_fts')
    // The missing index causes one warning over both calls and no error.
    expect([await backfill('a'), await find('sun'), warn.mock.calls.length]).toEqual([0, [], 1])
  })
})

describe('vectors', () => {
  const nearest = (queryEmbedding: number[], more = {}) =>
    runCommand('search_similar_chunks', { bookId: 'a', queryEmbedding, topK: 3, ...more })
  const vector = (chunkId: string, embedding: number[]) => ({
    chunkId,
    bookId: 'a',
    embedding,
    dim: 3,
    model: 'new',
    createdAt: 2,
  })

  test('the nearest passages come first, equally near ones in the order in which they were stored', async () => {
    // The query has length 2 and still scores 1, so length does not count, only direction. The two
    // passages with score 1 keep their stored order. Scores are 32-bit numbers, hence the rounding
    // of the third. A topK of 3 leaves out the rest of the five.
    expect((await nearest([2, 0, 0])).results).toEqual([
      { chunkId: 'a.0.1', score: 1 },
      { chunkId: 'a.1.1', score: 1 },
      { chunkId: 'a.0.0', score: Math.fround(Math.SQRT1_2) },
    ])
    // Passages at a right angle or opposite to the query are still returned, with 0 and -1.
    expect((await nearest([-1, 0, 0], { chapterChunkIds: ['a.1'] })).results).toEqual([
      { chunkId: 'a.1.0', score: 0 },
      { chunkId: 'a.1.1', score: -1 },
    ])
    expect(await nearest([1, 0, 0], { chapterChunkIds: [] })).toEqual({ results: [], skipped: 0 })
    await expect(nearest([])).rejects.toThrow('query_embedding 为空')
  })

  test('every vector of a long book is compared, up to the last', async () => {
    // Only the last of the 2001 passages is nearest to the query, so it comes first only if the
    // comparison reaches the end.
    await storeBook(getDb(), 'c', [{ passages: [...Array(2000).fill('rock'), 'rain'] }])
    const { results } = await nearest([0, 1, 0], { bookId: 'c', topK: 9999 })
    expect([results.length, results[0]?.chunkId]).toEqual([2001, 'c.0.2000'])
  })

  test('damaged vectors are skipped and counted', async () => {
    // Each row is damaged differently: a sound vector of two numbers against a query of three, 13
    // bytes that are no whole number of 4-byte floats, 8 bytes where dim promises 12, and a NaN.
    // Only 'a.1.1' is left.
    const damaged = [
      ['a.0.0', f32ToBlob([1, 0]), 2],
      ['a.0.1', new Uint8Array(13), 3],
      ['a.0.2', new Uint8Array(8), 3],
      ['a.1.0', f32ToBlob([1, Number.NaN, 0]), 3],
    ]
    for (const row of damaged)
      await dbExecute('UPDATE chunk_embeddings SET embedding = ?2, dim = ?3 WHERE chunk_id = ?1', row)
    expect(await nearest([1, 0, 0])).toEqual({ results: [{ chunkId: 'a.1.1', score: 1 }], skipped: 4 })
  })

  test('a batch replaces all its vectors or none', async () => {
    const write = (...embeddings: Array<ReturnType<typeof vector>>) =>
      runCommand('write_chunk_embeddings_batch', { embeddings })
    const written = async () =>
      (await dbSelect("SELECT hex(embedding) AS bytes FROM chunk_embeddings WHERE model = 'new'")).map(
        (row) => row.bytes,
      )
    // The first vector is valid and the second is not, so finding no row afterwards shows that the
    // first was not kept either.
    await expect(write(vector('a.0.0', [1, -2, 0]), vector('a.0.1', [1]))).rejects.toThrow(
      'chunk a.0.1: 向量维度不符：实际 1 维，声明 dim=3',
    )
    expect(await written()).toEqual([])
    await write(vector('a.0.0', [1, -2, 0]))
    // Vectors are stored as 32-bit floats with the lowest byte first: 1 is 0000803F, -2 is
    // 000000C0 and 0 is 00000000.
    expect(await written()).toEqual(['0000803F000000C000000000'])
  })
})
