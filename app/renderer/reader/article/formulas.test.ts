/*
 * Checks which texts count as having TeX, and that one broken formula does not keep its neighbour
 * from being typeset.
 */
import { expect, test } from 'vitest'
import { hasMathMarkers, renderArticleMath } from './formulas.ts'

test.each([
  ['Let $x$ be the load.', true],
  ['$a < b$, $5$ lakes', true],
  ['\\(x\\) or \\[x\\]', true],
  ['$$\nx\n$$', true],
  ['It costs $5 and then $10.', false],
  ['US$5/$10', false],
  ['花了$5，赚了$9', false],
  ['One $ alone, an escaped \\$x\\$', false],
])('the text "%s" has a formula: %s', (text, isFormula) => {
  expect(hasMathMarkers(text)).toBe(isFormula)
})

test('a formula that cannot be typeset shows its source; the others are typeset', async () => {
  const article = document.createElement('article')
  // The fraction command needs two arguments and gets one, so the typesetter puts out an error
  // element whose text is the source.
  const source = '\\frac{x}'
  article.innerHTML = `<p>$x^2$ $${source}$</p>`
  await renderArticleMath(article)
  expect(article.querySelectorAll('.katex')).toHaveLength(1)
  expect(article.querySelector('.katex-error')?.textContent).toBe(source)
})
