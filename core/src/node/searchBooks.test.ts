/*
 * Runs the assistant's passage search from the tool's input to its results, against one database
 * with two small books and a local embedding service. Both are set up once, while the module
 * loads, and shared by the tests. Which key a search finds is state of the keychain module: it
 * lasts until the next `setHandedKeys`, so each test that depends on a key sets it first. The last
 * test leaves a key in the settings table and a failing key ring behind, so a test that expects no
 * key has to run before it.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { newestDatabase } from '../db/testing/databaseAt.ts'
import { backfillChunkFts } from '../fts/chunkIndex.ts'
import { setEntryFactory, setHandedKeys } from '../keychain/keychain.ts'
import { FILLER, storeBook } from '../retrieval/testing/testBooks.ts'
import { startEmbeddingService } from '../retrieval/testing/testEmbeddingService.ts'
import { McpToolError } from '../tools/toolError.ts'
import { createNodeRetrievalPorts, createNodeSearchBooks } from './searchBooks.ts'
import { resolveApiKey } from './searchClient.ts'
import { createNodeToolDeps } from './toolDeps.ts'

const service = await startEmbeddingService()
afterAll(() => service.close())
vi.stubEnv('QUILLMERE_SILICONFLOW_URL', service.url)
vi.spyOn(console, 'warn').mockImplementation(() => {})

const { connection: db } = await newestDatabase()
const passages = [FILLER, 'the sun rises', { text: 'light through a prism', cfi_start: null }]
await storeBook(db, 'long', [{ title: 'Optics', passages }])
await storeBook(db, 'short', [{ passages: ['rain', 'rock'] }])
// Only the long book gets its word index here.
await backfillChunkFts(db, 'long')

const input = (query: string, ...searchableBookIds: string[]) => ({
  searchableBookIds,
  action: { query },
  bookTitles: new Map([['long', 'Long']]),
})
const { searchBooks, findChunk, listChapterChunks } = createNodeToolDeps(db)
const snippets = async (...books: string[]) => (await searchBooks(input('light prism', ...books))).map((r) => r.snippet)

test('passages are found by their meaning and by their words, without repeats', async () => {
  setHandedKeys({ siliconflow: service.openAccount().apiKey })
  const book = { bookRef: 'book:long', bookTitle: 'Long', chapterTitle: 'Optics' }
  // The first passage was stored with `cfi_start: null` and is not citable. An id such as
  // "long.0.2" counts from zero: first chapter, third passage.
  expect((await searchBooks(input('light prism', 'long'))).slice(0, 2)).toEqual([
    { snippet: 'light through a prism', citable: false, book: { ...book, chunkId: 'long.0.2' } },
    { snippet: 'the sun rises', citable: true, book: { ...book, chunkId: 'long.0.1' } },
  ])
  // The long book is asked for twice, but its passages come once.
  expect(await snippets('short', 'long', 'long')).toEqual([...(await snippets('long')), 'rain', 'rock'])
})

test('a found passage can be looked up, and its chapter read', async () => {
  const sun = { id: 'long.0.1', bookId: 'long', chapterChunkId: 'long.0', seq: 1, text: 'the sun rises' }
  expect([await findChunk('long.0.1'), await findChunk('none')]).toEqual([{ ...sun, chapterTitle: 'Optics' }, null])
  expect((await listChapterChunks('short.0')).map(({ text, chapterTitle }) => [text, chapterTitle])).toEqual([
    ['rain', undefined],
    ['rock', undefined],
  ])
})

test('a search that could not run says so, instead of finding nothing', async () => {
  setHandedKeys({})
  // Without books the search returns before it looks for a key, so this is no error.
  expect(await snippets()).toEqual([])
  await expect(snippets('long')).rejects.toThrow(/^未配置 硅基流动 API Key.*本次没有检索/)
  // A wrong key passes the check for an empty one. The service then refuses it, and the recorded
  // reason ends up in the message because there are no hits.
  setHandedKeys({ siliconflow: 'wrong' })
  await expect(snippets('long')).rejects.toThrow(McpToolError)
  await expect(snippets('long')).rejects.toThrow('语义检索没能跑起来（siliconflow 401: Invalid token …）')
  // The embedding fails here too, but the short book still yields hits, and the error is thrown
  // only when there are none.
  expect(await snippets('long', 'short')).toEqual(['rain', 'rock'])
})

test('if two searches overlap, each reports only its own failure', async () => {
  // The query's own text becomes the reason for its failure, so each message shows which search it
  // belongs to. If the reason were shared, "fine", which finds nothing, would throw as well.
  const embedQuery = async (text: string) => (text === 'fine' ? [1, 0, 0] : Promise.reject(new Error(text)))
  const search = createNodeSearchBooks(
    createNodeRetrievalPorts(db, { embedQuery, rerank: async () => [] }),
    async () => true,
  )
  const outcomes = await Promise.all(
    ['first', 'fine', 'second'].map((query) =>
      search(input(query, 'no such book')).catch((error) => /（(\w+)）/.exec(error.message)?.[1]),
    ),
  )
  expect(outcomes).toEqual(['first', [], 'second'])
})

test('the key is also found under its older names, even if the key ring fails', async () => {
  await db.execute("INSERT INTO settings (key, value) VALUES ('siliconflow_proxy_token', 'oldest')")
  setHandedKeys({ 'siliconflow-proxy': 'older' })
  expect(await resolveApiKey(db)).toBe('older')
  // Handed keys would be answered before the failing key ring is ever asked.
  setHandedKeys(null)
  setEntryFactory(() => Promise.reject(new Error('locked')))
  expect([await resolveApiKey(db), await resolveApiKey()]).toEqual(['oldest', ''])
})
