import { expect, test } from 'vitest'
import { hasMathMarkers } from './formulas.ts'

test.each([
  ['Let $x$ be the load.', true],
  ['$a < b$, $5$ lakes', true],
  ['\\(x\\) or \\[x\\]', true],
  ['$$\nx\n$$', true],
  ['It costs $5 and then $10.', false],
  ['US$5/$10', false],
  ['花了$5，赚了$9', false],
  ['One $ alone, an escaped \\$x\\$', false],
])('%s: a formula? %s', (text, isFormula) => {
  expect(hasMathMarkers(text)).toBe(isFormula)
})
