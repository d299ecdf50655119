/*
 * Checks the ages and short dates of page lists, in English because the texts are compared
 * literally.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { formatRelativeEdited, formatShortDateText } from './pageDates.ts'

beforeAll(() => i18n.changeLanguage('en'))

test.each([
  [-3, 'Today'],
  [1, '1 day ago'],
  [6, '6 days ago'],
  [7, '1 week ago'],
  [34, '4 weeks ago'],
  [35, 'Mar 6'],
  [Number.NaN, null],
])('an edit late in the evening, %d days back, shows as "%s" just after midnight', (days, text) => {
  // At 00:01 on 10 April, an edit at 23:59 on the 9th is two minutes old, yet a day back.
  const now = new Date(2026, 3, 10, 0, 1).getTime()
  expect(formatRelativeEdited(new Date(2026, 3, 10 - days, 23, 59).getTime(), now)).toBe(text)
})

// The year is ignored: 29 February passes even for 2023.
test.each([
  [' 2024/2/9 at noon', 'Feb 9'],
  ['2023-02-29', 'Feb 29'],
  ['2024-02-30', null],
  ['2024-13-01', null],
  ['02-09', null],
])('the date "%s" is shown as %s', (text, shown) => {
  expect(formatShortDateText(text)).toBe(shown)
})
