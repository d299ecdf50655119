// A page's text as tools show it: without its header, and without what only a citation needs.

import { BLOCK_ID_TAIL } from '../../wikiMarkup.ts'
import { stripCode } from '../pageFacts.ts'

const HEADER = /^\uFEFF?---[ \t]*\r?\n(?:[\s\S]*?\n)??---[ \t]*(?:\r?\n|$)/
const BLOCK_ID_TAILS = new RegExp(BLOCK_ID_TAIL.source, 'gm')
const BOOK_LINK = /\[\[book:([^\]|#?\s]+)/gi

export function wikiBody(markdown: string): string {
  return markdown.replace(HEADER, '').trim()
}

export function stripBlockIds(body: string): string {
  return body.replace(BLOCK_ID_TAILS, '')
}

/** The ids of the sources that a body cites, each once. */
export function bookLinkIds(body: string): string[] {
  return [...new Set([...stripCode(body).matchAll(BOOK_LINK)].map(([, id = '']) => id))]
}
