/*
 * Checks how a passage is cut down for the model: which terms a question yields, which sentence
 * they select, how the excerpt grows around it, and how the budget falls with the rank.
 */
import { expect, test } from 'vitest'
import { excerptForRank, excerptWithBudget, queryTerms } from './excerpts.ts'

// The five characters of the first row give two pieces of four, three of three and four of two. A
// run of four stays whole, as does one that mixes scripts.
test.each([
  ['光合作用吗', '光合作用 合作用吗 光合作 合作用 作用吗 光合 合作 作用 用吗'],
  ['光合作用，光', '光合作用'],
  ['What does the author say of a Light, light GPT模型训练?', 'gpt模型训练 light say of'],
])('the terms of "%s" are found, the longest first', (question, terms) => {
  expect(queryTerms(question).join(' ')).toBe(terms)
})

// In the second row both sentences score 25: 3² + 4² for "sun" and "rain", 5² for "light". In the
// third, "lightning" brings 81 and wins.
test.each([
  ['a passage within its budget stays whole', 'Aa. Bb.', 7, 'bb', 'Aa. Bb.'],
  [
    'of equally good sentences the first wins, cut to the budget',
    'Sun and rain. Lightning. More.',
    12,
    'sun rain light',
    'Sun and rain',
  ],
  ['the longest term wins', 'Sun and rain. Lightning. Nothing more.', 12, 'sun rain lightning', ' Lightning.'],
  ['the next sentence is taken before the previous', 'Aa. Bb. Cc. Dd. Ee.', 8, 'cc', ' Cc. Dd.'],
  ['then the previous one is taken', 'Aa. Bb. Cc. Dd. Ee.', 12, 'cc', ' Bb. Cc. Dd.'],
  ['at the end it grows backwards', 'Aa. Bb. Cc. Dd. Ee', 12, 'ee', ' Cc. Dd. Ee'],
  ['quotes and line breaks end sentences', '他说：“很好。”\n\n光线很强！天气不错呀', 5, '光线', '光线很强！'],
  ['a letter that grows when lower-cased shifts nothing', 'İİİİİİİİ. Sun. Far away from it.', 5, 'sun', ' Sun.'],
  ['without a term, a late sentence end cuts', `${'x'.repeat(17)}.) more text`, 20, 'zz', `${'x'.repeat(17)}.)`],
  ['without a term, an early sentence end does not', 'Short. And then no end at all', 20, '', 'Short. And then no e'],
  ['no emoji is cut in half', '😀😀😀😀', 3, '', '😀😀😀'],
])('%s', (_name, text, budget, question, excerpt) => {
  expect(excerptWithBudget(text, budget, question)).toBe(excerpt)
})

test('later results get shorter excerpts', () => {
  // The text has no sentence end, so each length is exactly the budget. Rank 40 lies past the list
  // and gets its last entry.
  const lengths = [0, 1, 2, 3, 40].map((rank) => excerptForRank('x'.repeat(2000), rank).length)
  expect(lengths).toEqual([1400, 1000, 1000, 900, 900])
})
