// Finds search terms in a text, literally and in any case. The text is never lower-cased: that would copy a whole
// book, and shift every position behind a letter such as "İ", which grows by it.

import { inOwnSlice } from '../../timeSlices.ts'

const SNIPPET_MAX = 3
const SNIPPET_PAD = 40
/** Searched in a few milliseconds. */
const PIECE_CHARS = 2 ** 20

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
  const pattern = new RegExp(term.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu')
  const first: Spot[] = []
  let occurrences = 0
  let end = 0

  // A letter and its other case have the same length, so a match is as long as its term.
  function searchPiece(start: number): void {
    // It holds the matches that begin in this piece, and nothing of the match before.
    const from = Math.max(start, end)
    const piece = text.slice(from, start + PIECE_CHARS + term.length - 1)
    while (term && pattern.test(piece)) {
      end = from + pattern.lastIndex
      if (occurrences++ < SNIPPET_MAX) first.push({ start: end - term.length, end })
    }
  }

  searchPiece(0)
  for (let start = PIECE_CHARS; start < text.length; start += PIECE_CHARS) await inOwnSlice(() => searchPiece(start))
  return { occurrences, first }
}

function snippetAt(text: string, { start, end }: Spot): string {
  const [from, to] = [Math.max(0, start - SNIPPET_PAD), Math.min(text.length, end + SNIPPET_PAD)]
  const marked = `${text.slice(from, start)}【${text.slice(start, end)}】${text.slice(end, to)}`
  // Either cut may fall inside a character.
  const whole = marked.replace(/^\p{Surrogate}|\p{Surrogate}$/gu, '')
  return `${from > 0 ? '…' : ''}${whole}${to < text.length ? '…' : ''}`.replace(/\s+/g, ' ').trim()
}
