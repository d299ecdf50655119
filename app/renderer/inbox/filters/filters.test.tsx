/*
 * Renders single filter chips into a real DOM root, clicks through them as a user would, and
 * compares the values they report. A fresh root and English labels are set up before each test and
 * torn down after it. The last test skips rendering and checks the badge texts for chosen feeds
 * directly.
 */
import { act, type ReactElement } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testFeed } from '../../feeds/testing/testFeeds.ts'
import { i18n } from '../../i18n/index.ts'
import { HealthFilter, StatusFilter } from './choiceFilters.tsx'
import { feedFilterBadges } from './FeedFilter.tsx'
import { TimeFilter } from './TimeFilter.tsx'

let root: Root

beforeEach(async () => {
  // React warns about act() in an environment that has not set this flag.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await i18n.changeLanguage('en')
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
  vi.useRealTimers()
})

/** Opens the chip and clicks the selected elements in it. Returns the values that it passed to `onChange`. */
async function choose(chip: (onChange: (value: unknown) => void) => ReactElement, ...selectors: string[]) {
  const changes: unknown[] = []
  await act(async () => root.render(chip((value) => changes.push(value))))
  for (const selector of ['button', ...selectors]) {
    // Each click has its own act(), so what it opens is rendered before the next selector is
    // looked up. A selector that matches nothing is skipped silently.
    await act(async () => document.querySelector<HTMLElement>(selector)?.click())
  }
  return changes
}

test('choosing the ticked health clears that filter', async () => {
  expect(await choose((onChange) => <HealthFilter health="paused" onChange={onChange} />, ':checked')).toEqual([null])
})

test('choosing the ticked status keeps it', async () => {
  expect(await choose((onChange) => <StatusFilter status="seen" onChange={onChange} />, ':checked')).toEqual(['seen'])
})

test('the first click on a day filters at once, a second makes a range, and future days do nothing', async () => {
  vi.setSystemTime(new Date(2026, 2, 20, 9))
  const [third, ninth] = [3, 9].map((day) => new Date(2026, 2, day).getTime())
  // Months count from 0 in Date, so today is 20 March 2026. The click on the 21st reports nothing,
  // the 9th gives a range of one day, and the 3rd extends it backwards with the ends in order.
  const days = ['21', '09', '03'].map((day) => `[data-day="2026-03-${day}"] button`)
  expect(
    await choose((onChange) => <TimeFilter time="all" itemDays={new Set()} onChange={onChange} />, ...days),
  ).toEqual([
    { from: ninth, to: ninth },
    { from: third, to: ninth },
  ])
})

test.each([
  [['b', 'a'], ['Nature']],
  [
    ['d', 'a', 'gone'],
    ['d', 'a'],
  ],
  [
    ['d', 'c'],
    ['Print', 'd'],
  ],
  [['a', 'b', 'c', 'd'], ['Multiple feeds']],
])('the badges for the chosen feeds %j are %j', (selected, badges) => {
  // Other holds d and e, so choosing d alone does not cover that folder and its own badge is
  // expected.
  const groups = Object.entries({ Nature: 'ab', Print: 'c', Other: 'de' }).map(([name, ids]) => ({
    folderId: name,
    name,
    feeds: [...ids].map((id) => testFeed({ id })),
  }))
  expect(feedFilterBadges(selected, groups)).toEqual(badges)
})
