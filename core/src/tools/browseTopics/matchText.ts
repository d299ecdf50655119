// Finds search terms in a text, literally, ignoring case and line breaks. The text is never lower-cased for that: this
// would copy a whole book, and shift all positions after a letter such as "İ", whose lower case is longer.

import { CJK, withoutRadicals } from '../../cjk.ts'
import { inOwnSlice } from '../../timeSlices.ts'

const SNIPPET_MAX = 3
const SNIPPET_PAD = 40
/** A piece of this size is searched in a few milliseconds. */
const PIECE_CHARS = 2 ** 20
/** White space may make a match this much longer than its term. */
const SPARE_CHARS = 1000
/** Places in a term where the text may have extra white space: a line break, or a blank between the fonts of a PDF. */
const BESIDE_CJK = new RegExp(`(?<=${CJK})(?=\\S)|(?<=\\S)(?=${CJK})`, 'gu')
/** A letter followed by its accents, or the parts of a Korean syllable. */
const DECOMPOSED = /.[\p{M}\u1161-\u11c2]+/gsu

export interface TextMatch {
  /** The total number of occurrences of all terms. */
  count: number
  /** Excerpts around the first occurrences. `offset` is the position of the term in the text. */
  snippets: Array<{ text: string; offset?: number }>
}

interface Spot {
  start: number
  end: number
}

/** Returns the occurrences of the terms; undefined unless every term occurs. */
export async function matchText(
  text: string,
  terms: readonly string[],
  withOffset = false,
): Promise<TextMatch | undefined> {
  const spots: Spot[] = []
  let count = 0
  for (const term of terms) {
    const { occurrences, first } = await findTerm(text, term)
    if (occurrences === 0) return undefined
    count += occurrences
    spots.push(...first)
  }
  if (count === 0) return undefined
  const snippets = spots
    .sort((a, b) => a.start - b.start)
    .slice(0, SNIPPET_MAX)
    .map((spot) => ({ text: snippetAt(text, spot), ...(withOffset && { offset: spot.start }) }))
  return { count, snippets }
}

/** Searches a long text in pieces, so that keys and clicks are handled in between. */
async function findTerm(text: string, term: string): Promise<{ occurrences: number; first: Spot[] }> {
  const pattern = termPattern(term)
  const first: Spot[] = []
  let occurrences = 0
  let end = 0

  function searchPiece(start: number): void {
    // The pieces overlap, so that no match is cut in two. A match that was already found is skipped.
    const from = Math.max(start, end)
    const piece = withoutRadicals(text.slice(from, start + PIECE_CHARS + term.length + SPARE_CHARS))
    for (const { index, 0: match } of piece.matchAll(pattern)) {
      end = from + index + match.length
      if (occurrences++ < SNIPPET_MAX) first.push({ start: from + index, end })
    }
  }

  searchPiece(0)
  for (let start = PIECE_CHARS; start < text.length; start += PIECE_CHARS) await inOwnSlice(() => searchPiece(start))
  return { occurrences, first }
}

function termPattern(term: string): RegExp {
  const composed = withoutRadicals(term).replace(DECOMPOSED, (character) => character.normalize('NFC'))
  const literal = composed.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const spaced = literal.replace(BESIDE_CJK, '\\s*').replace(/\s+/g, '\\s+')
  return new RegExp(spaced.replace(/\P{ASCII}/gu, eitherForm), 'giu')
}

/** Returns a pattern for a character such as "é", both as one sign and as a letter with a separate accent. */
function eitherForm(character: string): string {
  const parts = character.normalize('NFD')
  return [...parts].length > 1 ? `(?:${character}|${parts})` : character
}

function snippetAt(text: string, { start, end }: Spot): string {
  const [from, to] = [Math.max(0, start - SNIPPET_PAD), Math.min(text.length, end + SNIPPET_PAD)]
  const marked = `${text.slice(from, start)}【${text.slice(start, end)}】${text.slice(end, to)}`
  // Each end may have cut a character in half.
  const whole = marked.replace(/^\p{Surrogate}|\p{Surrogate}$/gu, '')
  return `${from > 0 ? '…' : ''}${whole}${to < text.length ? '…' : ''}`.replace(/\s+/g, ' ').trim()
}
