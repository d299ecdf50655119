/*
 * Checks how a briefing's window is chosen and filtered, with local times in March 2026 and a
 * fixed current time. The cases go from the bare calculation of start and end, through loading
 * with fake feed functions, to how a window is printed and where a local day ends. Expected ends
 * fall on the last millisecond of a minute because windows include both ends.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type DigestEntry, parseDigestFile } from './digest.ts'
import { endOfLocalDay, loadDigestWindow, resolveDigestWindow, type WindowItem, windowPeriod } from './digestWindow.ts'

/** Returns a local time in March 2026, given as "09T12:00". */
const at = (time: string) => new Date(`2026-03-${time}`).getTime()
/**
 * The 20 extra seconds show the rounding: with no items and no earlier briefing, the window starts
 * at 12:00:00 and ends a millisecond before.
 */
const NOW = at('09T12:00:20')

function briefing(date: string, windowEnd: number | null): DigestEntry {
  // Only `windowEnd` is set by hand, as it is the one meta field that the window code reads.
  return { date, meta: { ...parseDigestFile('', date).meta, windowEnd } }
}

// Puts back the time zone that the last test changes.
afterEach(() => vi.unstubAllEnvs())

test.each([
  ['nothing yet', '09', null, null, '09T12:00', '09T11:59:59.999'],
  ['the first briefing', '09', null, '09T09:10:30', '08T09:10', '09T09:10:59.999'],
  ['a later one', '09', '08T08:59:59.999', '09T09:10:30', '08T09:00', '09T09:10:59.999'],
  ['no fetch since the last', '09', '08T08:59:59.999', '08T08:59:30', '08T09:00', '08T08:59:59.999'],
  ['a past day', '08', '07T08:59:59.999', '09T09:10:30', '07T09:00', '08T23:59:59.999'],
])('the window of items is right for %s', (_name, day, previousEnd, latest, start, end) => {
  // The date given here has no effect, since `resolveDigestWindow` reads only the end of the
  // previous window.
  const prev = previousEnd ? briefing('2026-03-01', at(previousEnd)) : null
  expect(resolveDigestWindow(`2026-03-${day}`, prev, latest ? at(latest) : null, NOW)).toEqual({
    start: at(start),
    end: at(end),
  })
})

// The briefing of the 7th is chosen: the 9th is the day itself, the 8th has no window end and the
// 6th is older. The entries are out of order on purpose, to test the sorting.
test("a day's window starts after that of the last briefing, without deleted items and old articles", async () => {
  const entries = [
    briefing('2026-03-09', at('09T10:59:59.999')),
    briefing('2026-03-07', at('07T08:59:59.999')),
    briefing('2026-03-08', null),
    briefing('2026-03-06', at('06T08:59:59.999')),
  ]
  const item = (fields: Partial<WindowItem>) => ({
    publishedAt: null,
    fetchedAt: at('08T10:00'),
    status: 'seen',
    ...fields,
  })
  // Published exactly 48 hours before the window's start at 07T09:00, the second item is just
  // young enough.
  const kept = [item({}), item({ publishedAt: at('05T09:00') })]
  const dropped = [{ status: 'ignored' }, { publishedAt: at('05T08:59') }, { fetchedAt: at('07T08:59') }].map(item)
  const deps = {
    latestFeedItemFetchedAt: async () => at('09T11:30'),
    // This ignores the bounds it is given, so the item fetched at 07T08:59 must be dropped by
    // `windowItems`.
    listFeedItemsFetchedBetween: async () => [...dropped, ...kept],
  }
  const { prev, window, items } = await loadDigestWindow('2026-03-09', entries, deps, NOW)
  expect([prev?.date, windowPeriod(window), items]).toEqual(['2026-03-07', '2026-03-07 09:00..2026-03-09 11:30', kept])
})

test('an empty window is shown as one minute, and a day on which the clocks change ends at its midnight', () => {
  expect(windowPeriod({ start: at('09T09:00'), end: at('09T09:00') - 1 })).toBe('2026-03-09 09:00..2026-03-09 09:00')
  // Berlin skips an hour on this day, so its midnight comes after 23 hours, at 22:00 UTC.
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(new Date(endOfLocalDay('2026-03-29')).toISOString()).toBe('2026-03-29T21:59:59.999Z')
})
