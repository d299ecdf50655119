// Formulas between dollar signs. They are kept as written, delimiters included.

/** The text that the editor inserts for a new formula. */
export const EMPTY_MATH_BLOCK = '$$\n\n$$'

/** A formula has no white space directly inside its dollar signs: "$5 and $6" is none. */
export const INLINE_MATH = /\$(?!\s)(?:\\.|[^$\n\\])+(?<!\s)\$/

const LEADING_INLINE_MATH = new RegExp(`^${INLINE_MATH.source}`)

/** Returns the formula at the very start of the text. */
export function matchInlineMath(text: string): string | null {
  return LEADING_INLINE_MATH.exec(text)?.[0] ?? null
}

/** Returns the formula at the very start of the text, through the next "$$", which must end its line. */
export function matchMathBlock(text: string): string | null {
  if (!text.startsWith('$$')) return null
  const closing = text.indexOf('$$', 2)
  if (closing < 0) return null
  return /^[ \t]*(?:\r?\n|$)/.test(text.slice(closing + 2)) ? text.slice(0, closing + 2) : null
}
