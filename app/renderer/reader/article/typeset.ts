// Loads the TeX typesetter with its styles.

import 'katex/dist/katex.min.css'
import renderMathInElement from 'katex/contrib/auto-render'

const MATH_DELIMITERS = [
  { left: '$$', right: '$$', display: true },
  { left: '\\[', right: '\\]', display: true },
  { left: '\\(', right: '\\)', display: false },
]
/**
 * The largest size in a formula, in multiples of the font size. Without a limit, a formula could cover the text around
 * it.
 */
const MAX_SIZE = 30

export function typeset(element: HTMLElement, ignoredTags: string[]): void {
  try {
    renderMathInElement(element, {
      delimiters: MATH_DELIMITERS,
      ignoredTags,
      ignoredClasses: ['katex'],
      throwOnError: false,
      strict: false,
      maxSize: MAX_SIZE,
      errorColor: 'inherit',
    })
  } catch (error) {
    console.warn('[article] a formula cannot be typeset:', error) // deep nesting overflows the stack
  }
}
