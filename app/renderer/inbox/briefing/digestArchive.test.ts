/*
 * Checks the plain-text lead of a briefing and the split of days into weeks, each through a table
 * of cases that share one assertion.
 */
import { expect, test } from 'vitest'
import { groupByWeek } from './digestDates.ts'
import { digestLead } from './digestLead.ts'

test.each([
  [
    'after a heading, a list and a quotation',
    '## Water\n\n- one\n\n1) two\n \n> said\n\n---\n\nThe lead.\n\nMore.',
    'The lead.',
  ],
  ['or empty without one', '## Water\n\n* one', ''],
  ['without the marks of bold and code', '**Ice** is\n`late`.', 'Ice is late.'],
  [
    'with the words of links',
    '[[Lakes]], [[Reeds|beds]] and [a gauge](https://example.org/a_b)',
    'Lakes, beds and a gauge',
  ],
  ['without citations', 'Ice [[FEED:a1]] is late [[feed:b2]] [[book:c3]]. 湖[[feed:d4]]。', 'Ice is late. 湖。'],
])('the lead of a briefing is its first paragraph as plain text, %s', (_name, body, lead) => {
  expect(digestLead(body)).toBe(lead)
})

// 2025-12-29 is a Monday and 2026-01-04 the Sunday that ends the same week, so both must give the
// same groups, even across the new year. Last week then starts on 2025-12-22, which leaves the
// 21st as earlier.
test.each([
  ['Monday', '2025-12-29'],
  ['Sunday', '2026-01-04'],
])('weeks begin on Monday, seen from a %s', (_day, today) => {
  expect([...groupByWeek(['2025-12-21', '2025-12-22', '2025-12-28', '2025-12-29'], today)]).toEqual([
    ['thisWeek', ['2025-12-29']],
    ['lastWeek', ['2025-12-28', '2025-12-22']],
    ['earlier', ['2025-12-21']],
  ])
})
