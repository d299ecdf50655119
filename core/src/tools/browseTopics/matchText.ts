// Finds search terms in a text, literally, in any case and across the ends of its lines. The text itself is never
// changed for it: that would copy a whole book, and shift every position behind the change.

import { CJK, withoutRadicals } from '../../cjk.ts'
import { inOwnSlice } from '../../timeSlices.ts'

const SNIPPET_MAX = 3
const SNIPPET_PAD = 40
/** Searched in a few milliseconds. */
const PIECE_CHARS = 2 ** 20
/** A match may be this much longer than its term, by the white space in it. */
const SPARE_CHARS = 1000
/** Where a text may have white space that the term lacks: a new line, or the blanks between the fonts of a PDF. */
const BESIDE_CJK = new RegExp(`(?<=${CJK})(?=\\S)|(?<=\\S)(?=${CJK})`, 'gu')
/** A letter with its marks, or a Korean syllable in its parts. */
const DECOMPOSED = /.[\p{M}\u1161-\u11c2]+/gsu

export interface TextMatch {
  /** The occurrences of all terms together. */
  count: number
  /** Of the first occurrences. `offset` is where the term begins in the text. */
  snippets: Array<{ text: string; offset?: number }>
}

interface Spot {
  start: number
  end: number
}

/** Nothing unless every term occurs. */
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

/** A long text is searched piece by piece, between which keys and clicks are answered. */
async function findTerm(text: string, term: string): Promise<{ occurrences: number; first: Spot[] }> {
  const pattern = termPattern(term)
  const first: Spot[] = []
  let occurrences = 0
  let end = 0

  function searchPiece(start: number): void {
    // A match that the end of the piece before cut off begins in this one, and a match that it held is passed over.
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

/** "é" may stand in a text as one character or as two. */
function eitherForm(character: string): string {
  const parts = character.normalize('NFD')
  return [...parts].length > 1 ? `(?:${character}|${parts})` : character
}

function snippetAt(text: string, { start, end }: Spot): string {
  const [from, to] = [Math.max(0, start - SNIPPET_PAD), Math.min(text.length, end + SNIPPET_PAD)]
  const marked = `${text.slice(from, start)}【${text.slice(start, end)}】${text.slice(end, to)}`
  // Either cut may fall inside a character.
  const whole = marked.replace(/^\p{Surrogate}|\p{Surrogate}$/gu, '')
  return `${from > 0 ? '…' : ''}${whole}${to < text.length ? '…' : ''}`.replace(/\s+/g, ' ').trim()
}
