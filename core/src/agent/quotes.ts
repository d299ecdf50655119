// Makes the quote that goes with a message out of what the user has selected.

import type { ChatQuote } from './protocol.ts'

/** In code points. */
export const QUOTE_MAX_CHARS = 4000

/** Nothing for a selection of white space. */
export function makeQuote(selection: string, source: ChatQuote['source']): ChatQuote | undefined {
  const text = selection.replaceAll('\u00a0', ' ').trim()
  if (!text) return undefined
  const characters = Array.from(text)
  if (characters.length <= QUOTE_MAX_CHARS) return { text, source }
  return { text: characters.slice(0, QUOTE_MAX_CHARS).join(''), truncated: true, source }
}
