// Formulas between dollar signs. They are kept as written, delimiters included.

/** What the editor inserts as a new formula. */
export const EMPTY_MATH_BLOCK = '$$\n\n$$'

/** The formula at the very start of the text. In "$5 and $6" there is none: no white space may touch it inside. */
export function matchInlineMath(text: string): string | null {
  return /^\$(?!\s)(?:\\.|[^$\n\\])+(?<!\s)\$/.exec(text)?.[0] ?? null
}

/** The formula at the very start of the text, through the next "$$", which must end its line. */
export function matchMathBlock(text: string): string | null {
  if (!text.startsWith('$$')) return null
  const closing = text.indexOf('$$', 2)
  if (closing < 0) return null
  return /^[ \t]*(?:\r?\n|$)/.test(text.slice(closing + 2)) ? text.slice(0, closing + 2) : null
}
