/*
 * Renders formulas with KaTeX itself, on which the bare import of `limitFormulas.ts` has set its
 * limit of 10,000 tokens.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import './limitFormulas.ts'

/**
 * Three macros each repeat their argument ten times: 10 letters become 100, 1000 and then 10,000,
 * past the limit after very few macro calls.
 */
const TENFOLD = '#1'.repeat(10)

test.each([
  ['a long macro that is used often', `\\def\\a{${'x'.repeat(1000)}}${'\\a'.repeat(11)}`],
  [
    'macros that hand each other ever longer arguments',
    `\\def\\a#1{\\b{${TENFOLD}}}\\def\\b#1{\\c{${TENFOLD}}}\\def\\c#1{\\d{${TENFOLD}}}\\def\\d#1{#1}\\a{${'x'.repeat(10)}}`,
  ],
])('a formula with %s shows its source as an error', (_name, formula) => {
  const element = document.createElement('p')
  katex.render(formula, element, { throwOnError: false })
  expect(element.querySelector('.katex-error')?.textContent).toBe(formula)
})

// Totals are kept for each expander, so the formulas rejected above use up nothing here.
test('a long formula with macros of its own is typeset, also after one that was too long', () => {
  const line = '\\abs{f(x)}\\,\\mathrm{d}x &= \\sum_{i=1}^{n}\\frac{1}{i^2} + \\dots \\implies x \\ne 0\\\\'
  const formula = `\\newcommand{\\abs}[1]{\\left|#1\\right|}\\begin{aligned}${line.repeat(40)}\\end{aligned}`
  expect(katex.renderToString(formula)).toContain('mtable')
})
