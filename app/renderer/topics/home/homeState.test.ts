/*
 * Checks the selection rules and the search of the home as pure functions, without rendering
 * anything. Clicks are written as strings of letters, each of which is both a topic and a kind of
 * click.
 */
import { expect, test } from 'vitest'
import { testEntry, testIndex } from '../../wiki/testing/testIndex.ts'
import { NO_SELECTION, selectTopic, shownTopics } from './homeState.ts'

// A capital is a click with Shift; "x" is not in the layout.
test.each([
  ['a click toggles', 'bdb', 'd'],
  ["a range is added in the layout's order", 'dB', 'dbc'],
  ['a shorter range deselects nothing', 'aDC', 'abcd'],
  ['a range reaches from a topic that was just deselected', 'aaC', 'abc'],
  ['when the anchor is not shown, Shift only selects', 'xCC', 'xc'],
])('%s', (_name, clicks, expected) => {
  // Capitals sort before "a", so `click < 'a'` is true just for a click with Shift. In "aDC", D
  // adds a to d and becomes the anchor, and C then adds c to d, which are selected already.
  const { selected } = [...clicks].reduce(
    (selection, click) => selectTopic(selection, click.toLowerCase(), click < 'a', [...'abcde']),
    NO_SELECTION,
  )
  expect([...selected].join('')).toBe(expected)
})

test.each([
  ['', 'recent', ['Rivers', 'Birds', 'Tides', 'Algae']],
  ['', 'name', ['Algae', 'Birds', 'Rivers', 'Tides']],
  [' R ', 'recent', ['Rivers', 'Birds']],
] as const)('a search for "%s", sorted by %s, lists the topics %j', (query, sort, expected) => {
  // Birds and Tides share a time, so they must keep their order by name. Algae has no time and
  // comes last.
  const times = { Tides: 5, Algae: null, Rivers: 9, Birds: 5 }
  const index = testIndex(
    ...Object.entries(times).map(([title, mtimeMs]) => testEntry(`questions/${title}.md`, { mtimeMs })),
  )
  expect(shownTopics(index.byType.question, query, sort).map(({ title }) => title)).toEqual(expected)
})
