// Turns the user's selection into the quote that is sent with a message.

import type { ChatQuote } from './protocol.ts'

/** The most characters of a quote, counted as code points. */
export const QUOTE_MAX_CHARS = 4000

/** Returns undefined for a selection that is only white space. */
export function makeQuote(selection: string, source: ChatQuote['source']): ChatQuote | undefined {
  const text = selection.replaceAll('\u00a0', ' ').trim()
  if (!text) return undefined
  const characters = Array.from(text)
  if (characters.length <= QUOTE_MAX_CHARS) return { text, source }
  return { text: characters.slice(0, QUOTE_MAX_CHARS).join(''), truncated: true, source }
}
