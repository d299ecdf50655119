// A standard fetch whose requests the main process sends: the page itself may open no remote connection.

import type { HttpRequest, WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import type { Fetch } from './adapter.ts'
import { type ByteStream, StreamedResponse } from './streamedResponse.ts'

const STATUSES_WITHOUT_BODY = [101, 204, 205, 304]

/** A failure queues up behind the bytes that came before it, so that those can still be read. */
type Piece = Uint8Array<ArrayBuffer> | TypeError

interface Transfer {
  pieces: ReadableStreamDefaultController<Piece>
  signal: AbortSignal
  stop: () => void
}

export function createIpcFetch({ http }: Pick<WindowBridge, 'http'>): Fetch {
  const transfers = new Map<string, Transfer>()
  let requestCount = 0

  /** Ends the transfer: whatever still arrives for the id is ignored. */
  function finish(id: string): Transfer['pieces'] | undefined {
    const transfer = transfers.get(id)
    transfers.delete(id)
    transfer?.signal.removeEventListener('abort', transfer.stop)
    return transfer?.pieces
  }

  http.onChunk((id, bytes) => transfers.get(id)?.pieces.enqueue(bytes as Uint8Array<ArrayBuffer>))
  http.onEnd((id) => finish(id)?.close())
  http.onError((id, message) => finish(id)?.enqueue(new TypeError(message)))

  return async function ipcFetch(input, init) {
    const request = new Request(input, init)
    const signal = init?.signal ?? request.signal
    const message = await toMessage(request, init?.headers)
    signal.throwIfAborted()

    const id = `${Date.now().toString(36)}-${++requestCount}`
    function stop(): void {
      const pieces = finish(id)
      if (!pieces) return
      http.abort(id)
      pieces.error(signal.reason)
    }
    // The stream is open before the request leaves, since the first bytes may overtake the head of the response.
    const arriving = new ReadableStream<Piece>({
      start: (pieces) => void transfers.set(id, { pieces, signal, stop }),
    })
    signal.addEventListener('abort', stop)

    try {
      const head = await http.start(id, message)
      signal.throwIfAborted()
      const hasBody = request.method !== 'HEAD' && !STATUSES_WITHOUT_BODY.includes(head.status)
      if (!hasBody) finish(id)
      return new StreamedResponse(head, hasBody ? toBody(arriving, signal, stop) : null)
    } catch (error) {
      stop()
      signal.throwIfAborted()
      throw new TypeError(messageOf(error), { cause: error })
    }
  }
}

async function toMessage(request: Request, listed: HeadersInit | undefined): Promise<HttpRequest> {
  // A request drops headers that a page may not set, such as Referer; the main process may.
  const headers = new Headers(request.headers)
  for (const [name, value] of new Headers(listed)) headers.set(name, value)
  const hasBody = request.method !== 'GET' && request.method !== 'HEAD'
  return {
    url: request.url,
    method: request.method,
    headers: [...headers],
    body: hasBody ? new Uint8Array(await request.arrayBuffer()) : null,
  }
}

function toBody(arriving: ReadableStream<Piece>, signal: AbortSignal, stop: () => void): ByteStream {
  const reader = arriving.getReader()
  return new ReadableStream({
    async pull(controller) {
      signal.throwIfAborted()
      const { done, value } = await reader.read()
      if (done) controller.close()
      else if (value instanceof TypeError) throw value
      else controller.enqueue(value)
    },
    cancel: stop,
  })
}
