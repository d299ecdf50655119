// Finds the candidates in one book: passages near the question's vector and passages with its words, in one ranking.

import { deriveLexicalQuery } from './lexicalQuery.ts'
import type { RetrievalPorts } from './ports.ts'
import { matchedByOf, type RetrievalHit, rrfMerge } from './ranking.ts'
import type { LexicalQueryTrace } from './trace.ts'

/** A hit whose passage is not loaded yet. */
export interface Candidate extends Omit<RetrievalHit, 'chunk'> {
  chunkId: string
  fusedRank: number
}

export interface BookCandidates extends LexicalQueryTrace {
  candidates: Candidate[]
  bm25Failed: boolean
}

export interface CandidateSearch {
  bookId: string
  question: string
  embedding: readonly number[]
  language: string | null
  vectorK: number
  ftsK: number
  chapterChunkIds?: readonly string[] | undefined
  bm25Warning: string
}

/** Throws if the vector search fails. If only the full-text search fails, the vector's candidates are returned. */
export async function fuseCandidates(ports: RetrievalPorts, search: CandidateSearch): Promise<BookCandidates> {
  const { bookId, chapterChunkIds } = search
  const lexical = lexicalTrace(bookId, search.question, search.language)
  const { lexicalQuery, rulesApplied, lexicalFallback } = lexical
  let bm25Failed = false
  const [byVector, byWords] = await Promise.all([
    ports.vectorSearch(bookId, search.embedding, search.vectorK, chapterChunkIds),
    lexicalQuery === null
      ? []
      : ports.ftsSearch(bookId, lexicalQuery, search.ftsK, chapterChunkIds).catch((error: unknown) => {
          console.warn(search.bm25Warning, error)
          bm25Failed = true
          return []
        }),
  ])
  const candidates = rrfMerge([byVector, byWords]).map(
    ({ chunkId, rrfScore, ranks: [vectorRank, bm25Rank] }, fusedRank): Candidate => ({
      chunkId,
      score: vectorRank === undefined ? 0 : (byVector[vectorRank]?.score ?? 0),
      matchedBy: matchedByOf(vectorRank, bm25Rank),
      vectorRank,
      bm25Rank,
      bm25Score: bm25Rank === undefined ? undefined : byWords[bm25Rank]?.score,
      rrfScore,
      fusedRank,
      lexicalQuery,
      lexicalRulesApplied: rulesApplied,
      lexicalFallback,
    }),
  )
  return { ...lexical, candidates, bm25Failed }
}

/**
 * Finds the candidates of one book in a search of several. Never throws: if one book fails, the others still have
 * results.
 */
export async function searchOneBookCandidates(
  ports: RetrievalPorts,
  bookId: string,
  embedding: readonly number[],
  question: string,
  language: string | null,
  perBookPoolK: number,
  ftsK: number,
): Promise<BookCandidates> {
  const bm25Warning = `[retrieval] 跨书 BM25 检索失败（book=${bookId}）：`
  try {
    const search = { bookId, question, embedding, language, vectorK: perBookPoolK, ftsK, bm25Warning }
    const book = await fuseCandidates(ports, search)
    return { ...book, candidates: book.candidates.slice(0, perBookPoolK) }
  } catch (error) {
    console.warn(`[retrieval] 跨书检索单本失败（book=${bookId}）：`, error)
    return { ...lexicalTrace(bookId, question, language), candidates: [], bm25Failed: false }
  }
}

function lexicalTrace(bookId: string, question: string, language: string | null): LexicalQueryTrace {
  const query = deriveLexicalQuery(question, language)
  return { bookId, ...query, lexicalFallback: query.lexicalQuery === null ? 'vector_only' : undefined }
}
