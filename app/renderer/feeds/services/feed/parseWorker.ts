// Decodes and parses one long feed document away from the interface's thread.

import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { type AnyFeed, parseFeed } from 'feedsmith'

export type ParseRequest = { bytes: Uint8Array; type: string }
export type ParseReply = { parsed: AnyFeed } | { error: string }

// One request gets one reply, after which `parseInWorker` ends this worker.
self.onmessage = ({ data }: MessageEvent<ParseRequest>) => self.postMessage(replyTo(data))

function replyTo({ bytes, type }: ParseRequest): ParseReply {
  try {
    return { parsed: parseFeed(decodeText(bytes, namedEncoding(type, bytes))) }
  } catch (error) {
    // A failure travels as a plain message: `parseInWorker` looks for the key `error` and rejects
    // with a new Error made from it.
    return { error: messageOf(error) }
  }
}
