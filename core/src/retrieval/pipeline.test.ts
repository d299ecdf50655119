/*
 * Runs the retrieval pipeline against in-memory ports, so the expected orders come from the real
 * fusion, pooling and fallback code. A test describes its books as strings of passage ids;
 * `search` turns them into ports, calls the single-book or the cross-book entry point, and returns
 * the hits together with the trace. Overrides replace single ports to count calls or make a step
 * fail. The pipeline's limits appear here as plain numbers, so changing a constant changes an
 * expected order or count.
 */
import { describe, expect, test, vi } from 'vitest'
import { rowToChunkRow } from './chunkRows.ts'
import { deriveLexicalQuery } from './lexicalQuery.ts'
import { searchAcrossBooksCore, searchSimilarChunksCore } from './pipeline.ts'
import type { RetrievalPorts } from './ports.ts'
import type { RetrievalHit } from './ranking.ts'
import type { PipelineTrace } from './trace.ts'

vi.spyOn(console, 'warn').mockImplementation(() => {})

/** Rankings as "id" or "id=score", best first. A passage's book is the first letter of its id. */
type Books = Record<string, { vectors?: string; words?: string; chars?: number | null; language?: string }>

/**
 * Only a2 has a context, so the reranker gets "in A\na2" for it and the bare id for the others.
 */
const chunkOf = (id: string) =>
  rowToChunkRow({ id, book_id: id[0], text: id, context_text: id === 'a2' ? 'in A' : null })
const idsOf = (hits: RetrievalHit[]) => hits.map(({ chunk }) => chunk.id).join(' ')
const fail = () => Promise.reject(new Error('down'))
const numbered = (prefix: string, count: number) => Array.from({ length: count }, (_, n) => prefix + n).join(' ')

/**
 * An entry without a score gets 1 / (rank + 2), which falls with the rank: 0.5, 0.33, 0.25.
 */
function ranking(list = '', topK = 0) {
  return (list.match(/\S+/g) ?? []).slice(0, topK).map((entry, rank) => {
    const [chunkId = '', score] = entry.split('=')
    return { chunkId, score: score ? Number(score) : 1 / (rank + 2) }
  })
}

/**
 * The number of books picks the entry point. The single-book search asks for 'a', so a lone book
 * must have that key.
 */
async function search(
  books: Books,
  overrides: Partial<RetrievalPorts> = {},
  { topK = 6, rerank = true, query = 'q' } = {},
) {
  const ports: RetrievalPorts = {
    vectorSearch: async (id, _vector, k) => ranking(books[id]?.vectors, k),
    ftsSearch: async (id, _query, k) => ranking(books[id]?.words, k),
    // The id "gone" stands for a deleted passage: an index still lists it, but no text is found.
    loadChunksByIds: async (ids) => new Map(ids.filter((id) => id !== 'gone').map((id) => [id, chunkOf(id)])),
    // Whole-book passages have ids of their own, such as aW0, so a result shows whether the book
    // was read directly or searched.
    loadAllChunksOfBook: async (id) => numbered(`${id}W`, 2).split(' ').map(chunkOf),
    getBookIndexedChars: async (id) => books[id]?.chars ?? null,
    getBookLanguage: async (id) => books[id]?.language ?? null,
    embedQuery: async () => [1],
    // An empty answer is unusable, so a test that leaves reranking on without overriding this port
    // gets the fallback order.
    rerank: async () => [],
    ...overrides,
  }
  const traces: PipelineTrace[] = []
  const options = { rerank, onPipelineTrace: (trace: PipelineTrace) => traces.push(trace) }
  const bookIds = Object.keys(books)
  const hits = await (bookIds.length === 1
    ? searchSimilarChunksCore(ports, 'a', query, topK, options)
    : searchAcrossBooksCore(ports, bookIds, query, topK, options))
  // Holds for each call: a blank question returns before the trace, and any other run that returns
  // emits exactly one, even after a failure.
  expect(traces).toHaveLength(query.trim() ? 1 : 0)
  return { hits, ids: idsOf(hits), trace: traces[0], reason: traces[0]?.degradedReason }
}

test.each([
  ['What is the Transformer?', 'en', 'Transformer'],
  ["Why isn't ｓｅｌｆ-attention (it) slow?", 'en', "isn't self-attention it slow"],
  ['what is the', 'en', null],
  [' What is the? ', 'en-US', 'What is the?'],
])('the full-text index is asked "%s" in a book in %s as "%s"', (question, language, expected) => {
  expect(deriveLexicalQuery(question, language).lexicalQuery).toBe(expected)
})

describe('one book', () => {
  const vectors = 'a1 a2 a3 a4 a5 a6 a7 a8'

  // a2 is second in both lists and gets 1/62 twice; a1 and aB lead one list each and tie at 1/61.
  // The total is 4 because "gone" is counted before its text is looked up.
  test('without reranking, passages in both indexes come first, and of equal ones the vector hit', async () => {
    const { hits, trace } = await search(
      { a: { vectors: 'a1=0.9 a2=0.8 gone', words: 'aB=7 a2=5' } },
      {},
      { rerank: false },
    )
    expect(hits).toMatchObject([
      { chunk: { id: 'a2' }, score: 0.8, rrfScore: 2 / 62, bm25Score: 5, matchedBy: ['vector', 'bm25'], fusedRank: 0 },
      { chunk: { id: 'a1' }, score: 0.9, vectorRank: 0, matchedBy: ['vector'] },
      { chunk: { id: 'aB' }, score: 0, bm25Rank: 0, matchedBy: ['bm25'] },
    ])
    expect(trace).toMatchObject({ degraded: false, rerankRequested: false, poolTotal: 4 })
  })

  test('the reranker sees thirty passages with their contexts, and decides the order', async () => {
    const rerank = vi.fn(async (_question: string, passages: readonly string[]) =>
      passages.map((passage) => ({ 'in A\na2': 0.9, a9: 0.5 })[passage]),
    )
    // Thirty vector and twenty word candidates make the total of 50. The lists share no passage,
    // so fusion alternates a0 aB0 a1 aB1 a2, which puts a2 at position 4 of the pool. Passages
    // without a score count as 0 and keep that order, hence a0 in third place.
    const books = { a: { vectors: numbered('a', 40), words: numbered('aB', 40) } }
    const { ids, hits, trace } = await search(books, { rerank }, { topK: 3 })
    expect([ids, hits[0]?.rerankScore, rerank.mock.calls[0]?.[1].length]).toEqual(['a2 a9 a0', 0.9, 30])
    expect([trace?.rerankApplied, trace?.poolTotal, trace?.pool.length]).toEqual([true, 50, 20])
    expect(trace?.pool[4]).toMatchObject({ chunkId: 'a2', rerankScore: 0.9, rerankRank: 0, vectorScore: 0.25 })
  })

  // With six places, five go to vector hits and the last to the best word hit. If that hit, a3, is
  // already among the five, a6 moves up. With a single place nothing is reserved, so a1 wins.
  test.each<[string, RetrievalPorts['rerank'], string, number, string, string]>([
    ['no scores', async () => [], 'aB aC', 6, 'a1 a2 a3 a4 a5 aB', 'rerank_degraded'],
    ['the best word hit seated already', async () => [1], 'a3 aC', 6, 'a1 a2 a3 a4 a5 a6', 'rerank_degraded'],
    ['no score above 0', async (_, all) => all.map(() => 0), 'aB', 1, 'a1', 'rerank_degraded'],
    ['a failure', fail, 'a8', 2, 'a1 a8', 'rerank_exception'],
  ])(
    'with %s from the reranker, one place is kept for the best full-text hit',
    async (_name, rerank, words, topK, ids, reason) => {
      expect(await search({ a: { vectors, words } }, { rerank }, { topK })).toMatchObject({ ids, reason })
    },
  )

  // The limit is exclusive, and a length of 0 or null leads to the normal search. Both passages of
  // the short book come back although `topK` is 1.
  test.each([
    [5999, 'aW0 aW1'],
    [6000, 'a1'],
    [0, 'a1'],
    [null, 'a1'],
  ])('a search in a book of %s characters returns %s', async (chars, ids) => {
    expect((await search({ a: { vectors, chars } }, {}, { topK: 1 })).ids).toBe(ids)
  })

  test('if a step fails, the search returns what it can and records the reason', async () => {
    const books = { a: { vectors: 'a1', words: 'aB', language: 'en' } }
    const plain = { rerank: false }
    expect(await search(books, { ftsSearch: fail }, plain)).toMatchObject({ ids: 'a1', reason: 'bm25_failed' })
    expect(await search(books, { embedQuery: fail })).toMatchObject({ ids: '', reason: 'pipeline_exception: down' })
    // A question made of stop words alone leaves nothing for the full-text index. That is a normal
    // outcome, so the trace is not degraded.
    expect(await search(books, {}, { ...plain, query: 'what is the' })).toMatchObject({
      hits: [{ lexicalFallback: 'vector_only' }],
      trace: { degraded: false, lexicalQueries: [{ bookId: 'a', lexicalQuery: null }] },
    })
    expect((await search(books, {}, { query: ' ' })).ids).toBe('')
    // A short book is read outside the pipeline's try block, so this error reaches the caller.
    await expect(search({ a: { chars: 5 } }, { loadAllChunksOfBook: fail })).rejects.toThrow('down')
  })
})

describe('several books', () => {
  const a = { vectors: 'a1=0.5 a2=0.4 a3=0.3' }
  const b = { vectors: 'b1=0.9 b2=0.8', words: 'bB=3' }
  const s = { chars: 10, vectors: 's1=0.1' }

  test('hits alternate between the books; short books follow with their whole text if at most three are searched', async () => {
    const plain = { rerank: false, topK: 2 }
    // First places come first, by similarity (b1 0.9, a1 0.5), then second places (a2 0.4, bB 0).
    // The pool of 2 × 2 ends there.
    expect((await search({ s, a, b }, {}, plain)).ids).toBe('b1 a1 a2 bB sW0 sW1')
    // The empty fourth book rules out direct reading, so s is searched like the others.
    expect((await search({ s, a, b, c: {} }, {}, plain)).ids).toBe('b1 a1 s1 a2 bB')
    // With short books alone nothing is embedded, so the failing port goes unnoticed.
    expect((await search({ s, t: s }, { embedQuery: fail })).trace).toMatchObject({
      directReadOnly: true,
      poolTotal: 4,
    })
  })

  test('all books are searched with one embedding and one reranking of fifty passages', async () => {
    const books = Object.fromEntries([...'cdefghi'].map((id) => [id, { vectors: numbered(id, 20) }]))
    const embedQuery = vi.fn(async () => [1])
    const rerank = vi.fn(async (_: string, passages: readonly string[]) => passages.map((_, position) => position))
    const { hits, trace } = await search(books, { embedQuery, rerank })
    expect([embedQuery.mock.calls.length, rerank.mock.calls.length]).toEqual([1, 1])
    // Seven books give 8 candidates each, 56 in all. Scores rise with the position, so the last of
    // the fifty wins: position 49 is 7 full rounds of seven books, then the first book's eighth
    // passage, c7.
    expect([hits.length, hits[0]?.chunk.id, trace?.poolTotal]).toEqual([50, 'c7', 56])
  })

  test('without the reranker, the hits of several books are ordered by similarity', async () => {
    expect(await search({ a, b, s }, {}, { topK: 3 })).toMatchObject({
      ids: 'b1 b2 bB a1 a2 a3 sW0 sW1',
      trace: { degradedReason: 'rerank_degraded', poolTotal: 8 },
    })
  })

  test('if one book fails the others have results; if the embedding fails only the short books do', async () => {
    // Book b still has the word hit bB, but a failed vector search drops the whole book.
    const vectorSearch = async (id: string) => (id === 'b' ? fail() : ranking('a1', 1))
    expect((await search({ a, b }, { vectorSearch })).ids).toBe('a1')
    expect(await search({ a, s }, { embedQuery: fail })).toMatchObject({
      ids: 'sW0 sW1',
      reason: 'pipeline_exception: down',
    })
  })
})
