// A response whose body arrives in pieces. The browser's own methods that read such a body as a whole are slow and turn
// every failure into "Failed to fetch"; the methods here keep the reason.

import type { HttpResponseHead } from '@quillmere/core/bridge/windowBridge.ts'

export type ByteStream = ReadableStream<Uint8Array<ArrayBuffer>>

export class StreamedResponse extends Response {
  override readonly url: string

  constructor({ status, statusText, headers, url }: HttpResponseHead, body: ByteStream | null) {
    super(body, { status, statusText, headers })
    this.url = url
  }

  override async bytes(): Promise<Uint8Array<ArrayBuffer>> {
    if (this.bodyUsed) throw new TypeError('The body has already been read')
    return readBody(this)
  }

  override async arrayBuffer(): Promise<ArrayBuffer> {
    return (await this.bytes()).buffer
  }

  override async blob(): Promise<Blob> {
    return new Blob([await this.bytes()], { type: this.headers.get('content-type') ?? '' })
  }

  override async text(): Promise<string> {
    return new TextDecoder().decode(await this.bytes())
  }

  // biome-ignore lint/suspicious/noExplicitAny: as the standard types it
  override async json(): Promise<any> {
    return JSON.parse(await this.text())
  }
}

/** Rejects as soon as the body is larger than `maxBytes`, which also ends the download. */
export async function readBody(response: Response, maxBytes = Infinity): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of response.body ?? []) {
    length += piece.length
    if (length > maxBytes) throw new Error(`PARSE_FAILED: ${response.url} is too large`)
    pieces.push(piece)
  }
  const whole = new Uint8Array(length)
  let offset = 0
  for (const piece of pieces) {
    whole.set(piece, offset)
    offset += piece.length
  }
  return whole
}
