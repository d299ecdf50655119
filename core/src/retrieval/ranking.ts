// Orders the hits of a search: by two rankings combined, by the reranker's scores, or without them.

import type { ChunkRow } from './chunkRows.ts'
import { BM25_SEATS, RRF_K } from './constants.ts'
import type { RerankScores } from './embeddingClient.ts'
import type { LexicalQuery } from './lexicalQuery.ts'

export type MatchedBy = 'vector' | 'bm25' | 'direct_read'

/** Ranks count from 0. */
export interface RetrievalHit {
  chunk: ChunkRow
  /**
   * The cosine similarity. It is 0 for a hit of the full-text search alone, since BM25 has another scale, and 1 in a
   * book that is returned whole.
   */
  score: number
  matchedBy: MatchedBy[]
  vectorRank?: number | undefined
  bm25Rank?: number | undefined
  bm25Score?: number | undefined
  rrfScore?: number
  /** The rank among the candidates of the hit's own book. */
  fusedRank?: number
  lexicalQuery?: string | null
  lexicalRulesApplied?: LexicalQuery['rulesApplied']
  lexicalFallback?: 'vector_only' | undefined
  directRead?: true
  rerankScore?: number | undefined
}

export interface FusedEntry {
  chunkId: string
  rrfScore: number
  /** The passage's rank in each list, undefined if the list lacks it. */
  ranks: Array<number | undefined>
}

/**
 * Joins rankings by reciprocal rank fusion. Of two passages with equal scores, the one that was met first stays first.
 */
export function rrfMerge(lists: ReadonlyArray<ReadonlyArray<{ chunkId: string }>>, k = RRF_K): FusedEntry[] {
  const fused = new Map<string, FusedEntry>()
  for (const [slot, list] of lists.entries()) {
    for (const [rank, { chunkId }] of list.entries()) {
      const entry = fused.get(chunkId) ?? { chunkId, rrfScore: 0, ranks: lists.map(() => undefined) }
      entry.rrfScore += 1 / (k + rank + 1)
      entry.ranks[slot] ??= rank
      fused.set(chunkId, entry)
    }
  }
  return [...fused.values()].sort((a, b) => b.rrfScore - a.rrfScore)
}

export function matchedByOf(vectorRank: number | undefined, bm25Rank: number | undefined): MatchedBy[] {
  const found: MatchedBy[] = []
  if (vectorRank !== undefined) found.push('vector')
  if (bm25Rank !== undefined) found.push('bm25')
  return found
}

/** Returns the positions of the scores, best first. A missing score counts as 0. */
export function rerankOrder(scores: RerankScores): number[] {
  return [...scores.keys()].sort((a, b) => (scores[b] ?? 0) - (scores[a] ?? 0))
}

type Ranked = Pick<RetrievalHit, 'score' | 'vectorRank' | 'bm25Rank' | 'bm25Score'>

/**
 * Orders all hits after a failed reranking: by similarity, with the last of the `topK` places kept for the best
 * full-text hit. Ranks compare only within one book, so across books the scores go first.
 */
export function orderForDegradedFallback<Hit extends Ranked>(
  hits: readonly Hit[],
  topK: number,
  mode: 'single' | 'cross' = 'single',
): Hit[] {
  if (hits.length <= 1 || topK <= 0) return [...hits]
  function orderBy(rank: 'vectorRank' | 'bm25Rank', score: 'score' | 'bm25Score'): Hit[] {
    const scoreOf = (hit: Hit) => (mode === 'cross' ? (hit[score] ?? -Number.MAX_VALUE) : 0)
    return hits
      .filter((hit) => hit[rank] !== undefined)
      .sort((a, b) => scoreOf(b) - scoreOf(a) || (a[rank] ?? 0) - (b[rank] ?? 0))
  }
  const byVector = orderBy('vectorRank', 'score')
  const byWords = orderBy('bm25Rank', 'bm25Score')
  const bm25Seats = topK > BM25_SEATS ? BM25_SEATS : 0
  const seated = [...byVector.slice(0, topK - bm25Seats), ...byWords.slice(0, bm25Seats)]
  return [...new Set([...seated, ...byVector, ...byWords, ...hits])]
}

/** Keeps each passage only at its best place: a book that is named twice is searched twice. */
export function withoutRepeats<Hit extends { chunk: { id: string; bookId: string } }>(hits: readonly Hit[]): Hit[] {
  const repeats = Map.groupBy(hits, ({ chunk }) => `${chunk.bookId}#${chunk.id}`)
  return [...repeats.values()].flatMap((same) => same.slice(0, 1))
}
