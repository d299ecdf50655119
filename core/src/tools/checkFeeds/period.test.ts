/*
 * Checks `parsePeriod` in a time zone where two days of the year are not 24 hours long, so bounds
 * made by adding fixed lengths of time would fail. The first table passes the current time in and
 * compares both bounds and the label; the second expects an error that repeats the input as given.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parsePeriod } from './period.ts'

// The clocks change in this time zone: 29 March 2026 has 23 hours, and 25 October has 25.
beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => void vi.unstubAllEnvs())

/**
 * Reads the text in the stubbed time zone, so it is called inside the test: the table is built
 * before beforeEach runs.
 */
const local = (text: string) => new Date(text).getTime()

test.each([
  ['today', '2026-10-25T12:00', '2026-10-25T00:00', '2026-10-26T00:00', 'Today'],
  ['yesterday', '2026-03-30T00:30', '2026-03-29T00:00', '2026-03-30T00:00', 'Yesterday'],
  [' Week ', '2026-03-30T00:30', '2026-03-24T00:00', '2026-03-31T00:00', 'Last 7 days'],
  ['month', '2026-10-30T23:30', '2026-10-01T00:00', '2026-10-31T00:00', 'Last 30 days'],
  ['1D', '2026-10-30T23:30', '2026-10-30T00:00', '2026-10-31T00:00', 'Last 1 days'],
  ['2026-03-29', '2027-01-01T00:00', '2026-03-29T00:00', '2026-03-30T00:00', '2026-03-29'],
  ['2026-10-25 .. 2026-09-01', '2027-01-01T00:00', '2026-09-01T00:00', '2026-10-26T00:00', '2026-10-25 to 2026-09-01'],
  [
    '2026-03-29T08:30..2026-03-29 1:05',
    '2027-01-01T00:00',
    '2026-03-29T01:05',
    '2026-03-29T08:31',
    '2026-03-29t08:30 to 2026-03-29 1:05',
  ],
])('the period %j, at %s, runs from %s until just before %s', (period, now, since, end, label) => {
  expect(parsePeriod(period, local(now), 'en')).toEqual({ since: local(since), until: local(end) - 1, label })
})

// "constructor" guards against finding names that each plain object inherits. The ranges fail for
// an empty end, for mixing a day with a minute, and for the hour 24.
test.each([
  '0d',
  '1000d',
  'constructor',
  '2026-02-29',
  '2026-10-16 08:30',
  '2026-10-16..',
  '2026-10-16..2026-10-17 08:30',
  '2026-10-16 9:05..2026-10-16 24:00',
])('the period %j is refused with the accepted forms', (period) => {
  expect(() => parsePeriod(period, 0, 'en')).toThrow(`Unrecognized period "${period}". Accepted forms: today, `)
})
