// HTML as the text that a person reads in it. Works without a DOM, as the assistant's process has none.

import { Parser } from 'htmlparser2'
import { inSlices } from '../timeSlices.ts'

const UNREAD = new Set(['script', 'style', 'title', 'template', 'noscript', 'annotation', 'rt', 'rp'])
const PARAGRAPHS = new Set(
  'p h1 h2 h3 h4 h5 h6 pre blockquote ul ol dl table figure hr section article header footer aside nav main'.split(' '),
)
const LINES = new Set('div li dt dd tr br caption figcaption summary details address body'.split(' '))
const CELLS = new Set(['td', 'th'])
/** Leaves out the single blank, which is nearly all of it and needs no replacing. */
const WHITE_SPACE = /[ \t\r\n\f]{2,}|[\t\r\n\f]/g
/** Some books have one in every long word, where no search would find that word. */
const SOFT_HYPHEN = '\u00ad'
const MARKUP = /<(?:\/?[a-z][^<>]*>|!--)/i
/** XHTML may close these at once, which the parser takes for one that never ends. */
const EMPTY_RAW_ELEMENT = /<(?:title|script|style|textarea|iframe|noscript|template|annotation|rt|rp)\b[^<>]*\/>/gi
/** These hold no further elements. */
const RAW_TEXT = new Set(['script', 'style', 'title'])
/** A browser nests no deeper either. */
const MAX_DEPTH = 512
/** Parsed in a few milliseconds. */
const PIECE_CHARS = 2 ** 15

/** What stands between two runs of text, weakest first. */
const GAPS = ['', ' ', '\n', '\n\n'] as const
const [BLANK, LINE_BREAK, EMPTY_LINE] = [1, 2, 3]

/**
 * For what is HTML or may be: an article, a feed item's content or summary. A text without tags keeps its lines. Never
 * for the text of a book or a transcript, in which `<stdio.h>` is no tag. Empty when nothing is readable.
 */
export function toPlainText(text: string): string {
  const reader = textReader()
  reader.write(asHtml(text))
  return reader.end()
}

/** The same text, for what may be as long as a book: keys and clicks are answered meanwhile. */
export async function toPlainTextInSlices(text: string): Promise<string> {
  const html = asHtml(text)
  const reader = textReader()
  const starts = Array.from({ length: Math.ceil(html.length / PIECE_CHARS) }, (_, index) => index * PIECE_CHARS)
  await inSlices(starts, (start) => reader.write(html.slice(start, start + PIECE_CHARS)))
  return reader.end()
}

function asHtml(text: string): string {
  return MARKUP.test(text) ? text.replace(EMPTY_RAW_ELEMENT, '') : asPreformatted(text)
}

function textReader(): { write(html: string): void; end(): string } {
  const parts: string[] = []
  let gap = 0
  let unreadDepth = 0
  let preDepth = 0
  let depth = 0

  function passTag(name: string, step: 1 | -1): void {
    depth += step
    if (depth > MAX_DEPTH) parser.isFlat = true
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
    const run = raw.replaceAll(SOFT_HYPHEN, '').replace(WHITE_SPACE, ' ')
    if (run.startsWith(' ')) gap = Math.max(gap, BLANK)
    const words = run.replace(/^ | $/g, '')
    if (words) add(words)
    if (run.endsWith(' ')) gap = Math.max(gap, BLANK)
  }

  const parser = new FlatteningParser({
    onopentagname: (name) => passTag(name, 1),
    onclosetag: (name) => passTag(name, -1),
    ontext: passText,
  })
  return {
    write: (html) => parser.write(html),
    end() {
      parser.end()
      return parts.join('').trim()
    },
  }
}

/** The parser's time grows with the square of the nesting. Once flat, it takes every element for an empty one. */
class FlatteningParser extends Parser {
  isFlat = false

  protected override isVoidElement(name: string): boolean {
    return super.isVoidElement(name) || (this.isFlat && !RAW_TEXT.has(name))
  }
}

/** Only whole character references are decoded: the "&copy=1" of an address is none. */
function asPreformatted(text: string): string {
  return `<pre>${text.replace(/&(?!#?\w+;)/g, '&amp;').replaceAll('<', '&lt;')}`
}
