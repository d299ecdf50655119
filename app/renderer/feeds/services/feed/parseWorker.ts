// Parses one long feed document away from the interface's thread.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { type AnyFeed, parseFeed } from 'feedsmith'

export type ParseReply = { parsed: AnyFeed } | { error: string }

self.onmessage = ({ data }: MessageEvent<string>) => self.postMessage(replyTo(data))

function replyTo(text: string): ParseReply {
  try {
    return { parsed: parseFeed(text) }
  } catch (error) {
    return { error: messageOf(error) }
  }
}
