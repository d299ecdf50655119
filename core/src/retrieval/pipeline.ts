// Finds the best passages for a question in one or several books. Short books are returned whole; of the others a pool
// of candidates goes to the reranker. If a step fails, the results get worse but are still returned: only a failure to
// read a short book is thrown.

import { messageOf } from '../messageOf.ts'
import { type BookCandidates, type Candidate, fuseCandidates, searchOneBookCandidates } from './candidates.ts'
import {
  CROSS_RERANK_K_PER_BOOK,
  CROSS_RERANK_POOL,
  DIRECT_READ_MAX_CHARS,
  DIRECT_READ_MAX_FANOUT_BOOKS,
  HYBRID_CAND_K,
  RERANK_CANDIDATES,
} from './constants.ts'
import type { RerankScores } from './embeddingClient.ts'
import type { RetrievalPorts } from './ports.ts'
import { orderForDegradedFallback, type RetrievalHit, rerankOrder } from './ranking.ts'
import { buildPoolTrace, type DegradedReason, emitPipelineTrace, type TraceObserver } from './trace.ts'

export interface RetrievalOptions {
  rerank?: boolean
  /** The chapters to search, in the search of a single book only. */
  chapterChunkIds?: readonly string[] | undefined
  /** Receives one trace for each run. */
  onPipelineTrace?: TraceObserver
}

interface Run {
  ports: RetrievalPorts
  question: string
  topK: number
  mode: 'single' | 'cross'
  options: RetrievalOptions
}

interface Pool {
  books: BookCandidates[]
  hits: RetrievalHit[]
  /** The candidates before pooling. */
  total: number
}

interface Ranking {
  hits: RetrievalHit[]
  /** The reranker's scores in the pool's order; absent if its answer was not used. */
  scores?: RerankScores
  failure?: DegradedReason
}

const WARNINGS = {
  single: {
    rerank: '[retrieval] 精排失败，降级回向量名次优先:',
    search: '[retrieval] 检索失败，降级为无检索（embedding 是否配置？）:',
  },
  cross: {
    rerank: '[retrieval] 跨书精排失败，降级回向量名次优先:',
    search: '[retrieval] 跨书检索失败，降级为无检索：',
  },
}

/** Returns at most `topK` hits, or every passage of a short book. */
export async function searchSimilarChunksCore(
  ports: RetrievalPorts,
  bookId: string,
  queryText: string,
  topK: number,
  options: RetrievalOptions = {},
): Promise<RetrievalHit[]> {
  const question = queryText.trim()
  if (!question) return []
  const run: Run = { ports, question, topK, mode: 'single', options }
  const { rerank, chapterChunkIds } = options
  if (await isShort(ports, bookId)) return answerDirectly(run, await readWhole(ports, bookId, chapterChunkIds))

  const hits = await search(run, [], async () => {
    const [embedding, language] = await Promise.all([ports.embedQuery(question), ports.getBookLanguage(bookId)])
    const book = await fuseCandidates(ports, {
      bookId,
      question,
      embedding,
      language,
      chapterChunkIds,
      vectorK: rerank ? RERANK_CANDIDATES : Math.max(HYBRID_CAND_K, topK),
      ftsK: HYBRID_CAND_K,
      bm25Warning: '[retrieval] BM25 检索失败，降级为纯向量结果:',
    })
    return loadPool(ports, [book], book.candidates, rerank ? RERANK_CANDIDATES : 2 * topK)
  })
  return hits.slice(0, topK)
}

/** Returns all pooled passages, not only `kPerBook` of each book, and then every passage of the short books. */
export async function searchAcrossBooksCore(
  ports: RetrievalPorts,
  bookIds: readonly string[],
  queryText: string,
  kPerBook: number,
  options: RetrievalOptions = {},
): Promise<RetrievalHit[]> {
  const question = queryText.trim()
  if (!question || bookIds.length === 0) return []
  const run: Run = { ports, question, topK: kPerBook, mode: 'cross', options }
  const mayReadWhole = bookIds.length <= DIRECT_READ_MAX_FANOUT_BOOKS
  const areShort = await Promise.all(bookIds.map((bookId) => mayReadWhole && isShort(ports, bookId)))
  const shortBooks = bookIds.filter((_, index) => areShort[index])
  const longBooks = bookIds.filter((_, index) => !areShort[index])
  const direct = (await Promise.all(shortBooks.map((bookId) => readWhole(ports, bookId)))).flat()
  if (longBooks.length === 0) return answerDirectly(run, direct)

  return search(run, direct, async () => {
    const embedding = await ports.embedQuery(question)
    const perBook = options.rerank ? CROSS_RERANK_K_PER_BOOK : kPerBook
    const books = await Promise.all(
      longBooks.map(async (bookId) => {
        const language = await ports.getBookLanguage(bookId)
        return searchOneBookCandidates(ports, bookId, embedding, question, language, perBook, HYBRID_CAND_K)
      }),
    )
    // Every book's best candidate comes before any book's second.
    const candidates = books
      .flatMap((book) => book.candidates)
      .sort((a, b) => a.fusedRank - b.fusedRank || b.score - a.score)
    return loadPool(ports, books, candidates, options.rerank ? CROSS_RERANK_POOL : kPerBook * longBooks.length)
  })
}

async function isShort(ports: RetrievalPorts, bookId: string): Promise<boolean> {
  const chars = await ports.getBookIndexedChars(bookId)
  return chars !== null && chars > 0 && chars < DIRECT_READ_MAX_CHARS
}

async function readWhole(
  ports: RetrievalPorts,
  bookId: string,
  chapterChunkIds?: readonly string[],
): Promise<RetrievalHit[]> {
  const chunks = await ports.loadAllChunksOfBook(bookId, chapterChunkIds)
  return chunks.map((chunk) => ({ chunk, score: 1, directRead: true, matchedBy: ['direct_read'] }))
}

function answerDirectly({ question, options }: Run, direct: RetrievalHit[]): RetrievalHit[] {
  emitPipelineTrace(options.onPipelineTrace, {
    naturalQuery: question,
    lexicalQueries: [],
    directReadOnly: true,
    rerankRequested: false,
    rerankApplied: false,
    pool: buildPoolTrace(direct),
    poolTotal: direct.length,
  })
  return direct
}

/** Gathers the pool, ranks it and calls the observer. The hits of short books follow even if all that fails. */
async function search(run: Run, direct: RetrievalHit[], gather: () => Promise<Pool>): Promise<RetrievalHit[]> {
  let pool: Pool = { books: [], hits: [], total: 0 }
  let ranking: Ranking
  try {
    pool = await gather()
    ranking = await rank(run, pool.hits)
  } catch (error) {
    console.warn(WARNINGS[run.mode].search, error)
    ranking = { hits: [], failure: `pipeline_exception: ${messageOf(error)}` }
  }
  emitPipelineTrace(run.options.onPipelineTrace, {
    naturalQuery: run.question,
    lexicalQueries: pool.books.map(({ candidates: _, bm25Failed: __, ...lexical }) => lexical),
    directReadOnly: false,
    rerankRequested: run.options.rerank === true,
    rerankApplied: ranking.scores !== undefined,
    degradedReason: ranking.failure ?? (pool.books.some((book) => book.bm25Failed) ? 'bm25_failed' : undefined),
    pool: buildPoolTrace([...pool.hits, ...direct], ranking.scores),
    poolTotal: pool.total + direct.length,
  })
  return [...ranking.hits, ...direct]
}

/** Leaves out candidates whose passage was deleted. */
async function loadPool(
  ports: RetrievalPorts,
  books: BookCandidates[],
  candidates: readonly Candidate[],
  size: number,
): Promise<Pool> {
  const pooled = candidates.slice(0, size)
  const chunks = await ports.loadChunksByIds(pooled.map(({ chunkId }) => chunkId))
  const hits = pooled.flatMap(({ chunkId, ...candidate }) => {
    const chunk = chunks.get(chunkId)
    return chunk ? [{ chunk, ...candidate }] : []
  })
  return { books, hits, total: candidates.length }
}

async function rank({ ports, question, topK, mode, options }: Run, hits: RetrievalHit[]): Promise<Ranking> {
  if (!options.rerank || hits.length === 0) return { hits }
  const degraded = (failure: DegradedReason) => ({ hits: orderForDegradedFallback(hits, topK, mode), failure })
  const passages = hits.map(({ chunk }) => (chunk.contextText ? `${chunk.contextText}\n${chunk.text}` : chunk.text))
  let scores: RerankScores
  try {
    scores = await ports.rerank(question, passages)
  } catch (error) {
    console.warn(WARNINGS[mode].rerank, error)
    return degraded('rerank_exception')
  }
  const isUsable = scores.length === hits.length && scores.some((score = 0) => score > 0)
  if (!isUsable) return degraded('rerank_degraded')
  const scored = hits.map((hit, position) => ({ ...hit, rerankScore: scores[position] }))
  return { hits: rerankOrder(scores).flatMap((position) => scored[position] ?? []), scores }
}
