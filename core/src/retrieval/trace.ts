// Records the steps of a search, to find out why a passage was found or missed.

import { POOL_TRACE_LIMIT } from './constants.ts'
import type { RerankScores } from './embeddingClient.ts'
import type { LexicalQuery } from './lexicalQuery.ts'
import { type RetrievalHit, rerankOrder } from './ranking.ts'

export interface LexicalQueryTrace extends LexicalQuery {
  bookId: string
  lexicalFallback: 'vector_only' | undefined
}

export interface PoolTraceHit
  extends Pick<RetrievalHit, 'vectorRank' | 'bm25Rank' | 'bm25Score' | 'rerankScore' | 'matchedBy'> {
  chunkId: string
  bookId: string
  vectorScore?: number | undefined
  rrfScore?: number | undefined
  fusedRank?: number | undefined
  rerankRank?: number | undefined
}

export type DegradedReason = 'bm25_failed' | 'rerank_degraded' | 'rerank_exception' | `pipeline_exception: ${string}`

export interface PipelineTrace {
  naturalQuery: string
  lexicalQueries: LexicalQueryTrace[]
  directReadOnly: boolean
  rerankRequested: boolean
  rerankApplied: boolean
  degraded: boolean
  degradedReason?: DegradedReason | undefined
  /** The first of the pooled hits, in the order in which they went to the reranker. */
  pool: PoolTraceHit[]
  /** The candidates before pooling. */
  poolTotal: number
}

export type TraceObserver = (trace: PipelineTrace) => void

export function emitPipelineTrace(observer: TraceObserver | undefined, trace: Omit<PipelineTrace, 'degraded'>): void {
  observer?.({ ...trace, degraded: trace.degradedReason !== undefined })
}

/** Returns the trace of the pool. The scores belong to the first hits, one each; the others were not reranked. */
export function buildPoolTrace(hits: readonly RetrievalHit[], rerankScores: RerankScores = []): PoolTraceHit[] {
  const ranks = new Map(rerankOrder(rerankScores).map((position, rank) => [position, rank]))
  return hits
    .slice(0, POOL_TRACE_LIMIT)
    .map((hit, position) => toPoolTraceHit({ ...hit, rerankScore: rerankScores[position] }, ranks.get(position)))
}

export function toPoolTraceHit(hit: RetrievalHit, rerankRank?: number): PoolTraceHit {
  const { chunk, vectorRank, bm25Rank, bm25Score, rrfScore, fusedRank, rerankScore, matchedBy } = hit
  const vectorScore = matchedBy.includes('vector') ? hit.score : undefined
  const ranks = { vectorRank, bm25Rank, bm25Score, vectorScore, rrfScore, fusedRank, rerankScore, rerankRank }
  return { chunkId: chunk.id, bookId: chunk.bookId, ...ranks, matchedBy }
}
