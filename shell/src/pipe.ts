// Speaks the browser's DevTools protocol over two pipes: JSON messages, each ended by a zero byte.
// No port is open for others to reach, and the browser ends by itself when the pipes close.

import type { Readable, Writable } from 'node:stream'

// biome-ignore lint/suspicious/noExplicitAny: the protocol's records are described nowhere in our code
type Params = Record<string, any>
type Listener = (params: Params, sessionId: string | undefined) => void

interface Call {
  resolve(result: Params): void
  reject(error: Error): void
}

export class DevTools {
  readonly #toBrowser: Writable
  readonly #calls = new Map<number, Call>()
  readonly #listeners = new Map<string, Set<Listener>>()
  #lastId = 0
  #open = true

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser
    let pieces: Buffer[] = []
    fromBrowser.on('data', (data: Buffer) => {
      let start = 0
      for (let end = data.indexOf(0); end !== -1; end = data.indexOf(0, start)) {
        pieces.push(data.subarray(start, end))
        this.#receive(Buffer.concat(pieces).toString())
        pieces = []
        start = end + 1
      }
      if (start < data.length) pieces.push(data.subarray(start))
    })
    fromBrowser.on('close', () => this.#end())
    // A browser that dies breaks both pipes; its exit is what the shell acts on.
    fromBrowser.on('error', () => this.#end())
    toBrowser.on('error', () => this.#end())
  }

  send(method: string, params: Params = {}, sessionId?: string): Promise<Params> {
    if (!this.#open) return Promise.reject(new Error(`The browser has ended (${method})`))
    const id = ++this.#lastId
    this.#toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return new Promise((resolve, reject) => this.#calls.set(id, { resolve, reject }))
  }

  on(event: string, listener: Listener): void {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener))
  }

  #receive(text: string): void {
    const { id, result, error, method, params, sessionId } = JSON.parse(text)
    if (id === undefined) {
      for (const listener of this.#listeners.get(method) ?? []) listener(params, sessionId)
      return
    }
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    if (error) call?.reject(new Error(error.message))
    else call?.resolve(result)
  }

  #end(): void {
    this.#open = false
    for (const { reject } of this.#calls.values()) reject(new Error('The browser has ended'))
    this.#calls.clear()
  }
}
