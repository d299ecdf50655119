// An answer whose body comes piece by piece. The browser's own ways to take such a body whole are slow and turn
// every failure into "Failed to fetch"; these keep the reason.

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
    const pieces: Uint8Array[] = []
    for await (const piece of this.body ?? []) pieces.push(piece)
    const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0))
    let length = 0
    for (const piece of pieces) {
      whole.set(piece, length)
      length += piece.length
    }
    return whole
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
