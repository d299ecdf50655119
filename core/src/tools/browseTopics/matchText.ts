// Finds search terms in a text, literally and in any case. The text is never lower-cased: that would copy a whole
// book, and shift every position behind a letter such as "İ", which grows by it.

const SNIPPET_MAX = 3
const SNIPPET_PAD = 40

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
export function matchText(text: string, terms: readonly string[], withOffset = false): TextMatch | undefined {
  const spots: Spot[] = []
  let count = 0
  for (const term of terms) {
    const pattern = new RegExp(term.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu')
    let occurrences = 0
    // A letter and its other case have the same length, so a match is as long as its term.
    while (term && pattern.test(text)) {
      if (occurrences++ < SNIPPET_MAX) spots.push({ start: pattern.lastIndex - term.length, end: pattern.lastIndex })
    }
    if (occurrences === 0) return undefined
    count += occurrences
  }
  if (count === 0) return undefined
  const snippets = spots
    .sort((a, b) => a.start - b.start)
    .slice(0, SNIPPET_MAX)
    .map((spot) => ({ text: snippetAt(text, spot), ...(withOffset && { offset: spot.start }) }))
  return { count, snippets }
}

function snippetAt(text: string, { start, end }: Spot): string {
  const [from, to] = [Math.max(0, start - SNIPPET_PAD), Math.min(text.length, end + SNIPPET_PAD)]
  const marked = `${text.slice(from, start)}【${text.slice(start, end)}】${text.slice(end, to)}`
  // Either cut may fall inside a character.
  const whole = marked.replace(/^\p{Surrogate}|\p{Surrogate}$/gu, '')
  return `${from > 0 ? '…' : ''}${whole}${to < text.length ? '…' : ''}`.replace(/\s+/g, ' ').trim()
}
