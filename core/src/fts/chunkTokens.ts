// What the full-text index of passages holds: words, cut the same way for the index and for every query.

import { createRequire } from 'node:module'

interface Segmenter {
  cutForSearch(text: string, guessUnknownWords: boolean): string[]
}

let segmenter: Segmenter | null = null

/** The words of a text with single blanks between them. A long Chinese word is followed by the shorter ones in it. */
export function ftsTokenize(text: string): string {
  if (text.trim() === '') return ''
  segmenter ??= loadSegmenter()
  return segmenter
    .cutForSearch(text, true)
    .map((word) => word.trim().toLowerCase())
    .filter((word) => word !== '')
    .join(' ')
}

/** What the index holds of a passage: it is found by its context as well. */
export function tokenizeSource(text: string, contextText?: string | null): string {
  return ftsTokenize(contextText ? `${stripBookTitlePrefix(contextText)}\n${text}` : text)
}

/** Every passage of a book may say which book it is from: words that would find all of them alike. */
export function stripBookTitlePrefix(context: string): string {
  return context.replace(/^本段出自《[^》]*》/, '')
}

/** Takes a quarter of a second for the dictionary, so it waits until the first text. */
function loadSegmenter(): Segmenter {
  const require = createRequire(import.meta.url)
  const { Jieba } = require('@node-rs/jieba')
  const { dict } = require('@node-rs/jieba/dict')
  return Jieba.withDict(dict)
}
