// Opens the assistant with a passage to ask about.

import type { ChatQuote } from '@quillmere/core/agent/protocol.ts'
import { makeQuote } from '@quillmere/core/agent/quotes.ts'
import { askAbout } from './useAgentStore.ts'

/** Returns false when the text holds nothing to quote. For a source's `short_id` see `shortIds.ts`. */
export function askAiAbout(text: string, source: ChatQuote['source']): boolean {
  const quote = makeQuote(text, source)
  if (quote) askAbout(quote)
  return Boolean(quote)
}
