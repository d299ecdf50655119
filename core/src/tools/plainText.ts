// HTML as the text that a person reads in it. Works without a DOM, as the assistant's process has none.

import { Parser } from 'htmlparser2'

const UNREAD = new Set(['script', 'style', 'title', 'template', 'noscript', 'annotation', 'rt', 'rp'])
const PARAGRAPHS = new Set(
  'p h1 h2 h3 h4 h5 h6 pre blockquote ul ol dl table figure hr section article header footer aside nav main'.split(' '),
)
const LINES = new Set('div li dt dd tr br caption figcaption summary details address body'.split(' '))
const CELLS = new Set(['td', 'th'])
const WHITE_SPACE = /[ \t\r\n\f]+/g
const MARKUP = /<(?:\/?[a-z][^<>]*>|!--)/i
/** XHTML may close these at once, which the parser takes for one that never ends. */
const EMPTY_RAW_ELEMENT = /<(?:title|script|style|textarea)\b[^<>]*\/>/gi

/** What stands between two runs of text, weakest first. */
const GAPS = ['', ' ', '\n', '\n\n'] as const
const [BLANK, LINE_BREAK, EMPTY_LINE] = [1, 2, 3]

/**
 * For what is HTML or may be: an article, a feed item's content or summary. A text without tags keeps its lines. Never
 * for the text of a book or a transcript, in which `<stdio.h>` is no tag. Empty when nothing is readable.
 */
export function toPlainText(text: string): string {
  const html = MARKUP.test(text) ? text.replace(EMPTY_RAW_ELEMENT, '') : asPreformatted(text)
  const parts: string[] = []
  let gap = 0
  let unreadDepth = 0
  let preDepth = 0

  function passTag(name: string, step: 1 | -1): void {
    if (UNREAD.has(name)) unreadDepth += step
    if (name === 'pre') preDepth += step
    if (PARAGRAPHS.has(name)) gap = EMPTY_LINE
    else if (LINES.has(name)) gap = Math.max(gap, LINE_BREAK)
    else if (CELLS.has(name)) gap = Math.max(gap, BLANK)
  }

  function add(run: string): void {
    if (parts.length > 0) parts.push(GAPS[gap] ?? '')
    parts.push(run)
    gap = 0
  }

  function passText(raw: string): void {
    if (unreadDepth > 0) return
    if (preDepth > 0) {
      add(raw)
      return
    }
    const run = raw.replace(WHITE_SPACE, ' ')
    if (run.startsWith(' ')) gap = Math.max(gap, BLANK)
    const words = run.replace(/^ | $/g, '')
    if (words) add(words)
    if (run.endsWith(' ')) gap = Math.max(gap, BLANK)
  }

  const handlers = {
    onopentagname: (name: string) => passTag(name, 1),
    onclosetag: (name: string) => passTag(name, -1),
    ontext: passText,
  }
  new Parser(handlers).end(html)
  return parts.join('').trim()
}

/** Only whole character references are decoded: the "&copy=1" of an address is none. */
function asPreformatted(text: string): string {
  return `<pre>${text.replace(/&(?!#?\w+;)/g, '&amp;').replaceAll('<', '&lt;')}`
}
