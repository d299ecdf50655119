// For tests: a relay service on loopback. It remembers the secret with which each device first connected.

import type { IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import { serveOnLoopback } from '@quillmere/core/testing/loopbackServer.ts'
import { type WebSocket, WebSocketServer } from 'ws'

export interface RelayService {
  readonly url: string
  /** The frames that devices have sent, apart from pings and answers to calls. */
  readonly frames: unknown[]
  /** The code and the reason of each closed link. */
  readonly closed: Array<[code: number, reason: string]>
  /** The steps that the service leaves out. */
  readonly omits: Set<'handshake' | 'acknowledgement' | 'pong'>
  /** The answer to requests for a pairing code. If it is null, they wait. */
  pairing: [status: number, body: string] | null
  /** Sends a call to the device that connected last, and waits for its answer. */
  call(method: unknown, params?: unknown): Promise<unknown>
  /** Sends any data to the device that connected last. */
  send(data: string | Uint8Array): void
  /** Closes the link with this code, or breaks it off without one. */
  drop(code?: number): void
  close(): void
}

export async function startRelayService(): Promise<RelayService> {
  const secrets = new Map<string, string>()
  const answers = new Map<unknown, (answer: unknown) => void>()
  const sockets = new WebSocketServer({ noServer: true })
  let device: WebSocket | undefined
  let calls = 0

  const { server, origin, close } = await serveOnLoopback((request, response) => {
    if (!isKnown(request)) response.writeHead(401).end()
    else if (request.method !== 'POST' || !request.url?.startsWith('/pair/code?')) response.writeHead(404).end()
    else if (service.pairing) response.writeHead(service.pairing[0]).end(service.pairing[1])
  })
  server.on('upgrade', (request: IncomingMessage, socket: Socket, head: Buffer) => {
    socket.on('error', () => {})
    if (service.omits.has('handshake')) return
    if (isKnown(request) && request.url?.startsWith('/device?')) sockets.handleUpgrade(request, socket, head, welcome)
    else socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n')
  })

  function isKnown({ url, headers }: IncomingMessage): boolean {
    const id = new URL(url ?? '', service.url).searchParams.get('device_id') ?? ''
    const secret = headers.authorization ?? ''
    if (!secrets.has(id)) secrets.set(id, secret)
    return id !== '' && /^Bearer \S/.test(secret) && secrets.get(id) === secret
  }

  function welcome(socket: WebSocket): void {
    device = socket
    socket.on('close', (code, reason) => service.closed.push([code, String(reason)]))
    socket.on('message', (data) => {
      if (String(data) === 'ping') {
        if (!service.omits.has('pong')) socket.send('pong')
        return
      }
      const { id, ...frame } = JSON.parse(String(data))
      const waiting = answers.get(id)
      if (waiting) return waiting(frame)
      service.frames.push(frame)
      if (frame.type === 'hello' && !service.omits.has('acknowledgement')) socket.send('{"type":"hello_ack"}')
    })
  }

  const service: RelayService = {
    url: origin,
    frames: [],
    closed: [],
    omits: new Set(),
    pairing: [200, '{"code":"7K4M-29QX","expires_at":1,"more":[]}'],
    call(method, params) {
      const id = `call ${++calls}`
      device?.send(JSON.stringify({ type: 'call', id, method, params }))
      return new Promise((resolve) => answers.set(id, resolve))
    },
    send: (data) => device?.send(data),
    drop: (code) => (code ? device?.close(code) : device?.terminate()),
    close() {
      for (const socket of sockets.clients) socket.terminate()
      close()
    },
  }
  return service
}
