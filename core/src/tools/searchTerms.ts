// The terms of a search: words, and phrases in quotes.

const TERM = /"([^"]*)"|“([^”]*)”|「([^」]*)」|(\S+)/g

/** A quote without its partner is part of a word. */
export function parseTerms(query: string): string[] {
  return [...query.matchAll(TERM)]
    .map(([, straight, curly, corner, word]) => (straight ?? curly ?? corner ?? word ?? '').trim())
    .filter(Boolean)
}

/** The pattern for `lower(…) LIKE ? ESCAPE '\'` that finds the term anywhere, its "%" and "_" taken literally. */
export function likeParam(term: string): string {
  return `%${term.toLowerCase().replace(/[\\%_]/g, '\\$&')}%`
}
