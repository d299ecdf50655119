// Splits text into the words of the full-text index, in the same way for passages and queries.

import { createRequire } from 'node:module'

interface Segmenter {
  cutForSearch(text: string, guessUnknownWords: boolean): string[]
}

let segmenter: Segmenter | null = null

/**
 * Returns the words of a text with single blanks between them. A long Chinese word is followed by the shorter ones in
 * it.
 */
export function ftsTokenize(text: string): string {
  if (text.trim() === '') return ''
  segmenter ??= loadSegmenter()
  return segmenter
    .cutForSearch(text, true)
    .map((word) => word.trim().toLowerCase())
    .filter((word) => word !== '')
    .join(' ')
}

/** Returns the text that the index stores for a passage, which includes its context. */
export function tokenizeSource(text: string, contextText?: string | null): string {
  return ftsTokenize(contextText ? `${stripBookTitlePrefix(contextText)}\n${text}` : text)
}

/** Removes the book's title from a context: all passages of the book may have it, and would all be found by it. */
export function stripBookTitlePrefix(context: string): string {
  return context.replace(/^本段出自《[^》]*》/, '')
}

/** The dictionary is loaded for the first text only, since that takes a quarter of a second. */
function loadSegmenter(): Segmenter {
  const require = createRequire(import.meta.url)
  const { Jieba } = require('@node-rs/jieba')
  const { dict } = require('@node-rs/jieba/dict')
  return Jieba.withDict(dict)
}
