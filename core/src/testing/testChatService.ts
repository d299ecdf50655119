// For tests: the chat model's service on loopback. Each account has its own key and gets the answers that the test has
// prepared, complete or as a stream, in the service's format.

import { randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { serveOnLoopback } from './loopbackServer.ts'

/** One message of the model. Everything but `content` and `finishReason` shows only in a stream. */
export interface ModelMessage {
  content?: unknown
  reasoning?: string
  toolCalls?: Array<[tool: string, args: Record<string, unknown>]>
  finishReason?: string
  /** The pause after each piece of eight characters. */
  pauseMs?: number
  /** The stream waits for this promise after the text. */
  answerAfter?: Promise<unknown>
  /** The connection breaks off after the text. */
  isCut?: boolean
  /** The stream ends normally after the text, but without a finish reason. */
  endsWithoutReason?: boolean
  /** The size of the request, as the service reports it. */
  promptTokens?: number
}

/** What the model writes, a status and a body, or a function that writes the response itself. */
export type PreparedAnswer =
  string | ModelMessage | [status: number, body: string] | ((response: ServerResponse) => void)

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

/** Errors of the service, and of a gateway when the service is down. The last three are worth another try. */
export const REFUSALS = {
  invalidKey: refusal(401, 'Authentication Fails, Your api key is invalid'),
  noBalance: refusal(402, 'Insufficient Balance'),
  overloaded: refusal(503, 'Service is too busy'),
  tooMany: refusal(429, 'You are sending requests too quickly'),
  badGateway: [502, webPage('502 Bad Gateway')],
} satisfies Record<string, PreparedAnswer>

const MODELS: unknown[] = ['deepseek-flash', 'deepseek-v4-flash', 'deepseek-v4-pro']

export async function startChatService(): Promise<ChatService> {
  const accounts = new Map<string, { requests: ChatAccount['requests']; answers: PreparedAnswer[] }>()

  const { origin, close } = await serveOnLoopback(async (request, response) => {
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
    const message = typeof answer === 'string' ? { content: answer } : answer
    if (body.stream) await stream(response, body.model, message)
    else response.end(whole(body.model, message.content, message.finishReason ?? 'stop'))
  })

  return {
    url: origin,
    openAccount(...answers) {
      const apiKey = `sk-${accounts.size + 1}`
      const requests: ChatAccount['requests'] = []
      accounts.set(apiKey, { requests, answers })
      return { apiKey, requests }
    },
    close,
  }
}

function problemOf({ model, messages, response_format }: Record<string, unknown>): string | null {
  if (!MODELS.includes(model)) return 'Model Not Exist'
  const asksForJson = /json/i.test(JSON.stringify(messages))
  return response_format && !asksForJson ? "Prompt must contain the word 'json' in some form" : null
}

function refusal(status: number, message: string): [status: number, body: string] {
  return [status, JSON.stringify({ error: { message, type: 'invalid_request_error' } })]
}

function webPage(title: string): string {
  const padding = '<!-- a padding to disable MSIE and Chrome friendly error page -->\r\n'.repeat(6)
  const body = `<center><h1>${title}</h1></center>\r\n<hr><center>nginx</center>`
  return `<html>\r\n<head><title>${title}</title></head>\r\n<body>\r\n${body}\r\n</body>\r\n</html>\r\n${padding}`
}

function refuse(response: ServerResponse, status: number, message: string): void {
  response.writeHead(status).end(refusal(status, message)[1])
}

function whole(model: unknown, content: unknown, finishReason: string): string {
  const message = { role: 'assistant', content }
  const usage = { prompt_tokens: 40, completion_tokens: 2, total_tokens: 42 }
  return JSON.stringify({
    id: 'c1',
    object: 'chat.completion',
    created: 1,
    model,
    usage,
    choices: [{ index: 0, message, logprobs: null, finish_reason: finishReason }],
  })
}

async function stream(response: ServerResponse, model: unknown, message: ModelMessage): Promise<void> {
  const { content = '', reasoning = '', toolCalls = [], pauseMs, promptTokens = 40 } = message
  const send = (delta: object, finish_reason: string | null = null, usage?: object) => {
    const choices = [{ index: 0, delta, finish_reason }]
    const chunk = { id: 'c1', object: 'chat.completion.chunk', created: 1, model, choices, usage }
    response.write(`data: ${JSON.stringify(chunk)}\n\n`)
  }
  async function sendInPieces(whole: string, deltaOf: (piece: string) => object): Promise<void> {
    for (const piece of whole.match(/.{1,8}/gsu) ?? []) {
      if (response.destroyed) return
      send(deltaOf(piece))
      if (pauseMs) await sleep(pauseMs)
    }
  }

  response.writeHead(200, { 'content-type': 'text/event-stream' })
  send({ role: 'assistant', content: '' })
  await sendInPieces(reasoning, (piece) => ({ reasoning_content: piece }))
  await sendInPieces(String(content), (piece) => ({ content: piece }))
  await message.answerAfter
  if (message.isCut) {
    response.write('\n', () => response.destroy())
    return
  }
  if (message.endsWithoutReason) return void response.end()
  for (const [index, [name, args]] of toolCalls.entries()) {
    send({ tool_calls: [{ index, id: `call_${randomUUID()}`, type: 'function', function: { name, arguments: '' } }] })
    await sendInPieces(JSON.stringify(args), (piece) => ({ tool_calls: [{ index, function: { arguments: piece } }] }))
  }
  const usage = { prompt_tokens: promptTokens, completion_tokens: 2, total_tokens: promptTokens + 2 }
  send({ content: '' }, message.finishReason ?? (toolCalls.length > 0 ? 'tool_calls' : 'stop'), usage)
  response.end('data: [DONE]\n\n')
}
