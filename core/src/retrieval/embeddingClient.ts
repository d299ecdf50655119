// Client of the service that turns texts into vectors and rates passages by a question. Each process provides the way
// of sending, the key and the texts for the log.

import { type RetryPolicy, retryingFetch, type SendRequest } from '../retryingFetch.ts'
import { EMBEDDING_API_MODEL, MAX_RETRIES, RERANK_MODEL } from './constants.ts'

/** The limit of a call, with all retries and the answer's body. A search makes two calls, within the two minutes of a tool. */
const DEADLINE_MS = 45_000
const SHOWN_BODY_CHARS = 120

/** One score for each passage, undefined if the service gave none. An empty list means that nothing was reranked. */
export type RerankScores = Array<number | undefined>

/** The warnings for the log when reranking is skipped. */
export interface RerankWarnings {
  noKey: string
  network: string
  status(status: number, body: string): string
  partial(expected: number, received: number): string
  unreadable: string
}

export interface EmbeddingClientSetup {
  send: SendRequest
  /** Returns the service's address, without a slash at the end. */
  baseUrl(): string
  /** Returns an empty text if there is no key. Never throws. */
  readKey(): Promise<string>
  missingKeyError(): Error
  warnings: RerankWarnings
  deadlineMs?: number
  pause?: RetryPolicy['pause']
}

export interface EmbeddingClient {
  /** Returns one vector for each text, in their order. */
  embedTexts(texts: readonly string[], key: string): Promise<number[][]>
  /** Returns the question's vector, with the stored key. */
  embedQuery(text: string): Promise<number[]>
  /** Returns one score for each document. Never fails. */
  rerank(query: string, documents: readonly string[]): Promise<RerankScores>
}

// The service's answers as documented. Any part may be missing.
type EmbeddingsAnswer = { data?: Array<{ index?: number; embedding?: unknown }> } | null
type RerankAnswer = { results?: Array<{ index?: number; relevance_score?: unknown }> }

export function createEmbeddingClient(setup: EmbeddingClientSetup): EmbeddingClient {
  const { send, readKey, warnings, deadlineMs = DEADLINE_MS, pause } = setup

  function post(path: string, key: string, body: object): Promise<Response> {
    const headers = { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' }
    const request = { method: 'POST', headers, body: JSON.stringify(body) }
    const signal = AbortSignal.timeout(deadlineMs)
    return retryingFetch(send, setup.baseUrl() + path, request, { retries: MAX_RETRIES, signal, pause })
  }

  async function embedTexts(texts: readonly string[], key: string): Promise<number[][]> {
    if (texts.length === 0) return []
    const body = { model: EMBEDDING_API_MODEL, input: texts, encoding_format: 'float' }
    const response = await post('/v1/embeddings', key, body)
    if (!response.ok) throw new Error(`siliconflow ${response.status}: ${await refusalText(response, key)}`)
    return readVectors((await response.json()) as EmbeddingsAnswer, texts.length)
  }

  async function embedQuery(text: string): Promise<number[]> {
    const key = await readKey()
    if (!key) throw setup.missingKeyError()
    const [vector] = await embedTexts([text], key)
    return vector as number[]
  }

  async function rerank(query: string, documents: readonly string[]): Promise<RerankScores> {
    if (documents.length === 0) return []
    let key: string
    let response: Response
    try {
      key = await readKey()
      if (!key) return unranked(warnings.noKey)
      response = await post('/v1/rerank', key, { model: RERANK_MODEL, query, documents })
    } catch (error) {
      return unranked(warnings.network, error)
    }
    if (!response.ok) return unranked(warnings.status(response.status, await refusalText(response, key)))
    try {
      const results = ((await response.json()) as RerankAnswer).results ?? []
      if (results.length !== documents.length) return unranked(warnings.partial(documents.length, results.length))
      const scores = new Map(results.map(({ index, relevance_score }) => [index, relevance_score]))
      return documents.map((_, index) => scores.get(index)).map((score) => (isNumber(score) ? score : undefined))
    } catch (error) {
      return unranked(warnings.unreadable, error)
    }
  }

  return { embedTexts, embedQuery, rerank }
}

function readVectors(answer: EmbeddingsAnswer, expected: number): number[][] {
  const items = Array.isArray(answer?.data) ? answer.data : []
  if (items.length !== expected) {
    throw new Error(`[embedding] 返回向量数量不匹配：期望 ${expected}，实际 ${items.length}`)
  }
  return items
    .toSorted((a, b) => (a.index ?? 0) - (b.index ?? 0))
    .map(({ embedding }) => {
      // An invalid vector would fail later in the search, and look like a book without matches.
      const isVector = Array.isArray(embedding) && embedding.length > 0 && embedding.every(isNumber)
      if (!isVector) throw new Error('[embedding] 返回的向量不是数字列表')
      return embedding
    })
}

/** Returns the service's answer without the key, since the text is shown and logged. */
async function refusalText(response: Response, key: string): Promise<string> {
  const body = await response.text().catch(() => '') // the status alone says enough
  return (key ? body.replaceAll(key, '…') : body).slice(0, SHOWN_BODY_CHARS)
}

function unranked(...warning: unknown[]): RerankScores {
  console.warn(...warning)
  return []
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value)
}
