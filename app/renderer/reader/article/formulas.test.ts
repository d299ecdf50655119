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

test('a formula whose macros bring too much text shows its source; the others are typeset', async () => {
  const article = document.createElement('article')
  const source = `\\def\\a{${'x'.repeat(1000)}}${'\\a'.repeat(11)}`
  article.innerHTML = `<p>$x^2$ $${source}$</p>`
  await renderArticleMath(article)
  expect(article.querySelectorAll('.katex')).toHaveLength(1)
  expect(article.querySelector('.katex-error')?.textContent).toBe(source)
})

test('a paragraph of thousands of formulas, which the browser would lay out for minutes, shows their source', async () => {
  const article = document.createElement('div')
  article.innerHTML = `<p>${'$x$ '.repeat(2000)}</p><p>$y$</p>`
  await renderArticleMath(article)
  expect([...article.children].map((paragraph) => paragraph.querySelectorAll('.katex').length)).toEqual([0, 1])
})
