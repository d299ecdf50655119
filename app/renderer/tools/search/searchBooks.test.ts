/*
 * Runs `searchBooks` against a test database and a local embedding service, with the platform's
 * commands answered by the core's own functions. Two books are stored once and shared by all the
 * tests, which therefore only read them. The tests cover ordinary searches with their neighbours,
 * the choice of targets, failures of the service or of the neighbours, and readings by the table
 * of contents.
 */
import { FILLER, storeBook } from '@quillmere/core/retrieval/testing/testBooks.ts'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { database, resetLibrary } from '../../library/testing/testLibrary.ts'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { type BookSearchInput, searchBooks } from './searchBooks.ts'

// The modules are named by variables, so that Node's types stay out of the interface's.
const modules = [
  'fts/chunkIndex',
  'fts/searchChunksFts',
  'vector/chunkVectors',
  'retrieval/testing/testEmbeddingService',
]
const paths = modules.map((name) => `@quillmere/core/${name}.ts`)
const core = Object.assign({}, ...(await Promise.all(paths.map((path) => import(path)))))

const db = database.connection
const service = await core.startEmbeddingService()
afterAll(() => service.close())
// Keeps the output quiet; `searchBooks` warns when neighbours cannot be read, which one test
// provokes.
vi.spyOn(console, 'warn').mockImplementation(() => {})

/**
 * Read anew at each `get_api_key` command, so a test can change the key after the platform is set.
 */
let apiKey = ''
const commands: Record<string, (args: unknown) => unknown> = {
  get_api_key: () => apiKey,
  search_chunks_fts: (args) => core.searchChunksFts(db, args),
  search_similar_chunks: (args) => core.searchSimilarChunks(db, args),
}
// A command that is not in the table yields undefined instead of an error.
setPlatform({ ...currentPlatform(), invoke: async (command, args) => commands[command]?.(args) as never })

await resetLibrary()
vi.stubGlobal('velto', { services: { siliconflow: service.url } })
/**
 * Each emoji takes two UTF-16 units, so these 300 count as 600 in `contextNoteSourceChars`, while
 * the note itself is cut to 200 whole emoji.
 */
const context = '😀'.repeat(300)
const prism = `${'Far. '.repeat(400)}A prism splits light.`
/**
 * The shared group id ties the passages into one list. In the search for "rock" the neighbours
 * come from that list, and "outside", right after the hit, is not among them.
 */
const listed = (text: string) => ({ text, struct_group_id: 'list' })
await storeBook(db, 'optics', [
  { title: 'Colours', passages: [FILLER, { text: prism, context_text: context }, 'the sun', 'after'] },
  { title: 'Lists', passages: [...['one', 'two', 'three', 'four', 'five', 'rock'].map(listed), 'outside'] },
])
// This book has no entry in `bookTitles`, so its results show the id as their title.
await storeBook(db, 'note', [{ passages: ['rain', 'water'] }, { passages: ['stone'] }])
// Only passages about something have a vector, so that the others can come only as neighbours.
await db.execute('DELETE FROM chunk_embeddings WHERE embedding = zeroblob(12)')
await core.backfillChunkFts(db, 'optics')

// Gives each test a working key again, after those that empty or spoil it.
beforeEach(() => {
  apiKey = service.openAccount().apiKey
})

const input = (query: string, targetRefs: string[] = [], more: Partial<BookSearchInput> = {}): BookSearchInput => ({
  searchableBookIds: ['optics', 'note'],
  action: { query, actionId: 'act', questionId: 'q1', targetRefs },
  bookTitles: new Map([['optics', 'Optics']]),
  ...more,
})

/** Returns the passages found, with a plus before neighbours. */
async function found(...args: Parameters<typeof input>): Promise<string> {
  // The order of the ids is part of what the tests compare.
  const results = await searchBooks(input(...args))
  return results.map(({ book }) => (book.origin === 'structural_neighbor' ? '+' : '') + book.chunkId).join(' ')
}

test('the best passage comes ready to be cited, its excerpt around the question', async () => {
  // The target's "0.xhtml#top" finds the chapter stored as "Text/0.xhtml". `sourceRef` keeps the
  // form that was asked for, `coverageUnitRef` the stored one. The snippet has 1397 characters:
  // the last sentence with its leading blank takes 22, and 275 sentences of 5 fit before it within
  // the 1400 of the first rank.
  const results = await searchBooks(input('prism light', ['chapter:optics:0.xhtml#top']))
  expect(results[0]).toEqual({
    resultRef: 'res:book:optics:optics.0.1',
    actionId: 'act',
    questionId: 'q1',
    source: 'book',
    title: 'Optics · Colours',
    snippet: prism.slice(-1397),
    snippetSourceChars: prism.length,
    citable: true,
    book: {
      bookRef: 'book:optics',
      bookTitle: 'Optics',
      chunkId: 'optics.0.1',
      chapterTitle: 'Colours',
      coverageUnitRef: 'chapter:optics:Text/0.xhtml',
      text: prism,
      cfiStart: 'start 1',
      cfiEnd: 'end 1',
      contextNote: '😀'.repeat(200),
      origin: 'search_anchor',
    },
    contextNoteSourceChars: 600,
    sourceCoverage: { sourceRef: 'chapter:optics:0.xhtml#top', coverage: 'partial', reason: 'semantic_hits' },
  })
  expect(results[2]?.snippet).toBe(FILLER.slice(0, 400))
})

// In the third row six hits leave room for two neighbours under the limit of eight. The short book
// "note" is read whole and gets none. An unknown chapter ends the search without falling back to
// its book, and in the last row no target belongs to a searchable book.
test.each([
  ['prism light', ['chapter:optics:0.xhtml'], 'optics.0.1 optics.0.2 +optics.0.0 +optics.0.3'],
  ['rock', ['chapter:optics:1.xhtml'], 'optics.1.5 +optics.1.0 +optics.1.1 +optics.1.2 +optics.1.3'],
  ['rock', [], 'optics.1.5 optics.0.1 optics.0.2 note.0.0 note.0.1 note.1.0 +optics.1.0 +optics.1.1'],
  ['rock', ['chapter:note:0.xhtml'], 'note.0.0 note.0.1'],
  ['rock', ['chapter:note:none.xhtml'], ''],
  ['rock', ['book:other', 'topic:optics'], ''],
])('a search for "%s" in %j finds %s', async (query, targetRefs, ids) => {
  expect(await found(query, targetRefs)).toBe(ids)
})

test('a search with resolved targets ignores the named ones, and an empty list of them means all books', async () => {
  // The empty list still displaces "book:note", because `??` passes over only null and undefined.
  // Being empty, it then stands for all searchable books.
  expect(await found('rock', ['book:note'], { resolvedTargetRefs: [] })).toBe(await found('rock'))
})

test.each(['', 'refused'])('a search with the key "%s" finds only short books, and reads them whole', async (key) => {
  apiKey = key
  const whole = {
    directRead: true,
    title: 'note',
    sourceCoverage: { coverage: 'complete', reason: 'full_text_loaded' },
  }
  // The three whole records are the passages of "note"; "optics" adds nothing, whether searched
  // alone or with it.
  expect([await found('rock', ['book:optics']), await searchBooks(input('rock'))]).toMatchObject([
    '',
    [whole, whole, whole],
  ])
})

test('the passages found are returned even if their neighbours cannot be read', async () => {
  // Fails after the hits are in, so the one passage about "rock" must survive without its
  // neighbours.
  const fetchNeighborChunks = () => Promise.reject(new Error('down'))
  expect(await searchBooks(input('rock', ['chapter:optics:1.xhtml']), { fetchNeighborChunks })).toHaveLength(1)
})

test('a search for coverage reads whole books before chapters, and only in searchable books', async () => {
  // The book stands between two chapters on purpose. The chapters of "note" form one reading, in
  // the order they were named, and only the first record of each reading carries the context,
  // hence two ids.
  const targets = ['chapter:note:1.xhtml', 'book:optics', 'chapter:note:0.xhtml']
  const results = await searchBooks(input('', targets, { evidenceGoal: 'coverage' }))
  expect(results.filter((result) => result.coverageContext).map(({ book }) => book.chunkId)).toEqual([
    'optics.0.0',
    'note.1.0',
  ])
  // With "optics" no longer searchable its target is dropped, and the chapters of "note" are still
  // read.
  const onlyNote = { evidenceGoal: 'coverage', searchableBookIds: ['note'] } as const
  expect(await found('', targets, onlyNote)).toBe('note.1.0 note.0.0 note.0.1')
})
