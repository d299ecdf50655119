// For tests: the chat model's service on loopback. Each account has a key of its own and gets the answers that the test
// has prepared for it, whole or as a stream, in the service's own form.

import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

/** What the model writes, an answer's status and body, or whatever the function does with the connection. */
export type PreparedAnswer =
  | string
  | { content: unknown; finishReason?: string }
  | [status: number, body: string]
  | ((response: ServerResponse) => void)

export interface ChatAccount {
  readonly apiKey: string
  /** The requests so far, as they were sent. */
  readonly requests: Array<Record<string, unknown>>
}

export interface ChatService {
  readonly url: string
  /** The last answer is given again and again. */
  openAccount(...answers: PreparedAnswer[]): ChatAccount
  close(): void
}

export async function startChatService(): Promise<ChatService> {
  const accounts = new Map<string, { requests: ChatAccount['requests']; answers: PreparedAnswer[] }>()

  const server = createServer(async (request, response) => {
    const apiKey = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? ''
    const account = accounts.get(apiKey)
    if (`${request.method} ${request.url}` !== 'POST /chat/completions') return response.writeHead(404).end()
    const body = JSON.parse(await text(request))
    if (!account) return refuse(response, 401, `Authentication Fails, Your api key: ${apiKey} is invalid`)
    account.requests.push(body)
    const problem = problemOf(body)
    if (problem) return refuse(response, 400, problem)
    const answer = (account.answers.length > 1 ? account.answers.shift() : account.answers[0]) ?? ''
    if (typeof answer === 'function') return answer(response)
    if (Array.isArray(answer)) return response.writeHead(answer[0]).end(answer[1])
    const { content, finishReason = 'stop' } = typeof answer === 'string' ? { content: answer } : answer
    if (body.stream) stream(response, body.model, String(content), finishReason)
    else response.end(whole(body.model, content, finishReason))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    openAccount(...answers) {
      const apiKey = `sk-${accounts.size + 1}`
      const requests: ChatAccount['requests'] = []
      accounts.set(apiKey, { requests, answers })
      return { apiKey, requests }
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

function problemOf({ model, messages, response_format }: Record<string, unknown>): string | null {
  if (model !== 'deepseek-v4-flash' && model !== 'deepseek-v4-pro') return 'Model Not Exist'
  const asksForJson = /json/i.test(JSON.stringify(messages))
  return response_format && !asksForJson ? "Prompt must contain the word 'json' in some form" : null
}

function refuse(response: ServerResponse, status: number, message: string): void {
  response.writeHead(status).end(JSON.stringify({ error: { message, type: 'invalid_request_error' } }))
}

function whole(model: unknown, content: unknown, finishReason: string): string {
  const message = { role: 'assistant', content }
  const usage = { prompt_tokens: 40, completion_tokens: 2, total_tokens: 42 }
  return JSON.stringify({
    ...{ id: 'c1', object: 'chat.completion', created: 1, model, usage },
    choices: [{ index: 0, message, logprobs: null, finish_reason: finishReason }],
  })
}

function stream(response: ServerResponse, model: unknown, content: string, finishReason: string): void {
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const send = (delta: object, finish_reason: string | null = null) => {
    const choices = [{ index: 0, delta, finish_reason }]
    response.write(
      `data: ${JSON.stringify({ id: 'c1', object: 'chat.completion.chunk', created: 1, model, choices })}\n\n`,
    )
  }
  send({ role: 'assistant', content: '' })
  for (const piece of content.match(/.{1,8}/gsu) ?? []) send({ content: piece })
  send({ content: '' }, finishReason)
  response.end('data: [DONE]\n\n')
}
