// Writes the content of a paragraph or heading. The framework's own way closes every mark before an atom, which loses
// the address of a linked picture and the emphasis of a wiki link. Text is written as it was typed, unescaped.

import { longestBacktickRun } from '@quillmere/core/wikiModuleFence.ts'
import type { JSONContent, MarkdownRendererHelpers } from '@tiptap/core'
import { EMPHASIS_SPELLINGS, type EmphasisName, isEmphasisName, needsTag } from './emphasis.ts'
import { plainInlineTokens } from './lexer.ts'

type Mark = NonNullable<JSONContent['marks']>[number]

/** A piece of markdown text, and the marks that are still to be written around it. */
interface Piece {
  text: string
  marks: Mark[]
}

/** A stretch under one mark, with everything inside it written. */
interface Span {
  inner: string
  mark?: Mark
}

/** The order in which marks that cover the same stretch are written, from the outside in. */
const NESTING_ORDER = ['underline', 'strike', 'italic', 'bold', 'link']

export function writeInline(nodes: readonly JSONContent[] = [], helpers: MarkdownRendererHelpers): string {
  return writePieces(nodes.map((node, index) => pieceOf(node, helpers, nodes[index + 1])))
}

/** Writes what stands in the parentheses of a link or picture. */
export function writeDestination(address: string, title: string | null | undefined): string {
  const escaped = address.replace(/\\(?=[\p{P}\p{S}]|$)/gu, '\\\\').replaceAll('\n', '%0A')
  const isPlain = !/[\s<>]/.test(escaped) && isBalanced(escaped, /\([^()]*\)/g, /[()]/) && (escaped !== '' || !title)
  const destination = isPlain ? escaped : `<${escaped.replace(/[<>]/g, '\\$&')}>`
  return title ? `${destination} "${title.replace(/["\\]/g, '\\$&')}"` : destination
}

export function writeAltText(alt: string): string {
  return isBalanced(alt, /\[[^[\]]*\]/g, /[[\]]/) ? alt : escapeBrackets(alt)
}

function pieceOf(node: JSONContent, helpers: MarkdownRendererHelpers, next: JSONContent | undefined): Piece {
  const has = (type: string) => node.marks?.some((mark) => mark.type === type)
  const marks = NESTING_ORDER.flatMap((type) => node.marks?.find((mark) => mark.type === type) ?? [])
  if (node.type !== 'text') {
    // A wiki link cannot be the words of another link.
    const possible = marks.filter(({ type }) => type !== 'link' || node.type !== 'wikiLink')
    return { text: helpers.renderChild?.(node, 0) ?? '', marks: possible }
  }
  const text = node.text ?? ''
  if (has('code')) return { text: codeSpan(text), marks }
  const words = has('link') ? escapeBrackets(text) : text
  const touchesSyntax = marks.length > 0 || (next !== undefined && next.type !== 'hardBreak')
  return { text: touchesSyntax ? closeEscape(words) : words, marks }
}

/** Adds a second backslash to one at the end, which would otherwise make text of the delimiter or tag behind it. */
export function closeEscape(text: string): string {
  return /(?<!\\)(?:\\\\)*\\$/.test(text) ? `${text}\\` : text
}

function writePieces(pieces: readonly Piece[]): string {
  const spans = spansOf(pieces)
  let written = ''
  for (const [index, { inner, mark }] of spans.entries()) {
    const after = beginningOf(spans[index + 1])
    if (!mark) written += inner
    else if (isEmphasisName(mark.type)) written += emphasis(mark.type, written, inner, after)
    else if (mark.type === 'underline') written += `<u>${inner}</u>`
    else written = withLink(written, inner, mark, after)
  }
  return written
}

/** Returns enough of a span's text to tell how the one before it may end. Emphasis directly after emphasis is a tag. */
function beginningOf(span: Span | undefined): string {
  if (!span?.mark) return span?.inner ?? ''
  return span.mark.type === 'link' && String(span.mark.attrs?.href).endsWith(span.inner) ? span.inner : '<'
}

/**
 * Groups the pieces in spans under one mark. The mark that reaches furthest goes outside, so that as few as possible
 * are closed and opened again.
 */
function spansOf(pieces: readonly Piece[]): Span[] {
  const spans: Span[] = []
  const add = (inner: string, mark?: Mark) => {
    const last = spans.at(-1)
    if (!mark && last && !last.mark) last.inner += inner
    else if (inner !== '') spans.push({ inner, mark })
  }
  for (let start = 0; start < pieces.length; ) {
    const { text, marks } = pieces[start] as Piece
    const reaches = marks.map((mark) => ({ mark, end: endOfMark(pieces, start, mark) }))
    const [widest] = reaches.sort((a, b) => b.end - a.end)
    if (!widest) {
      add(text)
      start++
      continue
    }
    const { mark, end } = widest
    const inner = writePieces(
      pieces
        .slice(start, end)
        .map((piece) => ({ ...piece, marks: piece.marks.filter(({ type }) => type !== mark.type) })),
    )
    if (isEmphasisName(mark.type)) {
      // Markdown ignores a delimiter with white space on its inner side.
      const words = inner.trim()
      const wordsStart = inner.indexOf(words)
      add(inner.slice(0, wordsStart))
      add(words, mark)
      add(inner.slice(wordsStart + words.length))
    } else add(inner, mark)
    start = end
  }
  return spans
}

function endOfMark(pieces: readonly Piece[], start: number, { type, attrs }: Mark): number {
  const isSame = (mark: Mark) =>
    mark.type === type && mark.attrs?.href === attrs?.href && mark.attrs?.title === attrs?.title
  let end = start + 1
  while (pieces[end]?.marks.some(isSame)) end++
  return end
}

function emphasis(name: EmphasisName, before: string, inner: string, after: string): string {
  const { delimiter, tag } = EMPHASIS_SPELLINGS[name]
  return needsTag(name, before, inner, after) ? `<${tag}>${inner}</${tag}>` : delimiter + inner + delimiter
}

/** Writes a link. An address that is its own text stays bare wherever the parser finds exactly that link again. */
function withLink(before: string, inner: string, { attrs }: Mark, after: string): string {
  const href = String(attrs?.href ?? '')
  if (!attrs?.title && href.endsWith(inner)) {
    // A delimiter that follows would be taken for more of the address.
    const [bare] = /[\w.+<-]/.test(before.slice(-1)) || after === '<' ? [] : plainInlineTokens(inner + after)
    if (bare?.type === 'link' && bare.raw === inner && bare.href === href) return before + inner
    if (href === inner && /^[a-z][a-z\d+.-]{1,31}:[^\s<>]*$/i.test(href)) return `${before}<${href}>`
  }
  // The link would be a picture after "!", which therefore gets a backslash.
  const lead = before.endsWith('!') && !before.endsWith('\\!') ? `${before.slice(0, -1)}\\!` : before
  return `${lead}[${inner}](${writeDestination(href, attrs?.title)})`
}

export function codeSpan(text: string): string {
  const code = text.replaceAll('\n', ' ')
  const fence = '`'.repeat(longestBacktickRun(code) + 1)
  // A space is added at both ends beside a backtick, and where the parser would take one off each end.
  const isPadded = /^`|`$/.test(code) || (code.startsWith(' ') && code.endsWith(' ') && code.trim() !== '')
  return isPadded ? `${fence} ${code} ${fence}` : fence + code + fence
}

function escapeBrackets(text: string): string {
  return text.replace(/[[\]]/g, '\\$&')
}

/** Returns whether the brackets are paired, on one level only: more are not safe with every parser. */
function isBalanced(text: string, pair: RegExp, bracket: RegExp): boolean {
  return !bracket.test(text.replace(pair, ''))
}
