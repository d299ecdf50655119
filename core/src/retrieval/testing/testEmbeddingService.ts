// For tests: the embedding and rerank service on loopback. Each account has a key of its own. Unless a test prepares
// other answers, a text's vector is `vectorOf` it, and a passage scores by the question's words in it.

import type { ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { serveOnLoopback } from '../../testing/loopbackServer.ts'
import { vectorOf } from './testBooks.ts'

/** The correct answer, one without its last item, none at all, a status, or a body. Items come in reverse order. */
export type PreparedAnswer = 'right' | 'short' | 'never' | number | { body: string } | ((to: ServerResponse) => void)

export interface EmbeddingAccount {
  readonly apiKey: string
  readonly requests: Array<{ path: string | undefined; body: string }>
}

export interface EmbeddingService {
  readonly url: string
  /** The last answer is given again and again. */
  openAccount(...answers: PreparedAnswer[]): EmbeddingAccount
  close(): void
}

export async function startEmbeddingService(): Promise<EmbeddingService> {
  const accounts = new Map<string, { requests: EmbeddingAccount['requests']; answers: PreparedAnswer[] }>()

  const { origin, close } = await serveOnLoopback(async (request, response) => {
    const apiKey = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? ''
    const account = accounts.get(apiKey)
    const body = await text(request)
    if (!account) return response.writeHead(401).end(`Invalid token ${apiKey}`)
    if (request.headers['content-type'] !== 'application/json') return response.writeHead(415).end()
    account.requests.push({ path: request.url, body })
    const answer = (account.answers.length > 1 ? account.answers.shift() : account.answers[0]) ?? 'right'
    if (answer === 'never') return
    if (typeof answer === 'function') return answer(response)
    if (typeof answer === 'number') return response.writeHead(answer).end('busy '.repeat(50))
    if (typeof answer === 'object') return response.end(answer.body)
    const asShuffled = (items: object[]) => (answer === 'short' ? items.slice(0, -1) : items).toReversed()
    const sent = JSON.parse(body)
    if (request.url === '/v1/embeddings') response.end(JSON.stringify({ data: asShuffled(embed(sent)) }))
    else if (request.url === '/v1/rerank') response.end(JSON.stringify({ results: asShuffled(rerank(sent)) }))
    else response.writeHead(404).end()
  })

  return {
    url: origin,
    openAccount(...answers) {
      const apiKey = `sk-${accounts.size + 1}`
      const requests: EmbeddingAccount['requests'] = []
      accounts.set(apiKey, { requests, answers })
      return { apiKey, requests }
    },
    close,
  }
}

function embed({ input }: { input: string[] }): object[] {
  return input.map((text, index) => ({ object: 'embedding', index, embedding: vectorOf(text) }))
}

function rerank({ query, documents }: { query: string; documents: string[] }): object[] {
  const words = query.split(' ')
  return documents.map((document, index) => ({
    index,
    relevance_score: words.filter((word) => document.includes(word)).length / words.length,
  }))
}
