// Converts HTML into readable text. Needs no DOM, since the assistant's process has none.

import { Parser } from 'htmlparser2'
import { inSlices } from '../timeSlices.ts'

const UNREAD = new Set(['script', 'style', 'title', 'template', 'noscript', 'annotation', 'rt', 'rp'])
const PARAGRAPHS = new Set(
  'p h1 h2 h3 h4 h5 h6 pre blockquote ul ol dl table figure hr section article header footer aside nav main'.split(' '),
)
const LINES = new Set('div li dt dd tr br caption figcaption summary details address body'.split(' '))
const CELLS = new Set(['td', 'th'])
/** Matches white space that must be replaced by a blank. Single blanks, which are the most frequent, are left out. */
const WHITE_SPACE = /[ \t\r\n\f]{2,}|[\t\r\n\f]/g
/** Soft hyphens are removed: some books have one in every long word, and no search would find those words. */
const SOFT_HYPHEN = '\u00ad'
const MARKUP = /<(?:\/?[a-z][^<>]*>|!--)/i
/** Elements that XHTML may close with "/>". The parser would take everything after that for their content. */
const EMPTY_RAW_ELEMENT = /<(?:title|script|style|textarea|iframe|noscript|template|annotation|rt|rp)\b[^<>]*\/>/gi
/** These elements contain only text. */
const RAW_TEXT = new Set(['script', 'style', 'title'])
/** The deepest nesting that is kept, as in browsers. */
const MAX_DEPTH = 512
/** A piece of this size is parsed in a few milliseconds. */
const PIECE_CHARS = 2 ** 15

/** The possible gaps between two runs of text. The largest that applies is used. */
const GAPS = ['', ' ', '\n', '\n\n'] as const
const [BLANK, LINE_BREAK, EMPTY_LINE] = [1, 2, 3]

/**
 * Returns the text without markup. Use this for text that may be HTML: an article, or a feed item's content or summary.
 * A text without tags keeps its lines. Do not use it for a book or a transcript, in which `<stdio.h>` is text. The
 * result may be empty.
 */
export function toPlainText(text: string): string {
  const reader = textReader()
  reader.write(asHtml(text))
  return reader.end()
}

/** Does what `toPlainText` does for very long texts: works in slices, between which keys and clicks are handled. */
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

/** The parser's time grows with the square of the nesting. When `isFlat` is set, it opens no further levels. */
class FlatteningParser extends Parser {
  isFlat = false

  protected override isVoidElement(name: string): boolean {
    return super.isVoidElement(name) || (this.isFlat && !RAW_TEXT.has(name))
  }
}

/** Decodes only complete character references, not the "&copy=1" in an address. */
function asPreformatted(text: string): string {
  return `<pre>${text.replace(/&(?!#?\w+;)/g, '&amp;').replaceAll('<', '&lt;')}`
}
