// Splits a search into its terms: words, and phrases in quotes.

import { CJK } from '../cjk.ts'

const CJK_CHARACTER = new RegExp(CJK, 'u')
const TERM = /"([^"]*)"|“([^”]*)”|「([^」]*)」|(\S+)/g
/** A single letter occurs in nearly every text. */
const MIN_QUERY_CHARS = 2

/** Returns the terms. A quote without its partner is part of a word. */
export function parseTerms(query: string): string[] {
  return [...query.matchAll(TERM)]
    .map(([, straight, curly, corner, word]) => (straight ?? curly ?? corner ?? word ?? '').trim())
    .filter(Boolean)
}

/** Returns false for a single letter. A single Chinese character is a word. */
export function saysEnough(terms: readonly string[]): boolean {
  const text = terms.join('')
  return text.length >= MIN_QUERY_CHARS || CJK_CHARACTER.test(text)
}

/** Returns the SQL test and its parameter, for `<column> <test>`. It finds the term anywhere and in any case. */
export function termCondition(term: string): { test: string; pattern: string } {
  const letters = [...term].map(casesOf)
  // LIKE is several times faster than GLOB, but ignores the case only of ASCII letters.
  if (letters.every((cases) => cases.length === 1 || /^[a-z]+$/i.test(cases.join(''))))
    return { test: "LIKE ? ESCAPE '\\'", pattern: `%${term.replace(/[\\%_]/g, '\\$&')}%` }
  const sets = letters.map((cases) => cases.join('')).map((set) => (/^[^*?[]$/u.test(set) ? set : `[${set}]`))
  return { test: 'GLOB ?', pattern: `*${sets.join('')}*` }
}

/** Returns the letter in both cases, without a capital that consists of several letters, such as "SS" for "ß". */
function casesOf(letter: string): string[] {
  const upper = letter.toUpperCase()
  const cases = [letter, upper, letter.toLowerCase(), upper.toLowerCase(), ...(upper === 'Σ' ? ['ς'] : [])]
  return [...new Set(cases)].filter((other) => [...other].length === 1)
}
