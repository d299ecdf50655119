// Reading progress and statistics, checked in the database.

import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseReaderPosition } from '../../library/position.ts'
import { database, resetLibrary } from '../../library/testing/testLibrary.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { finishWork } from '../../platform/ending.ts'
import type { EpubLocation } from '../types.ts'
import { createChapterTracker } from './chapterTracker.ts'
import { addReadSeconds, flushDailyReadStats } from './dailyReadStats.ts'
import { useEpubProgressSaver } from './useEpubProgressSaver.ts'
import { type NonEpubProgress, useNonEpubProgress } from './useNonEpubProgress.ts'

/**
 * Months count from 0, so 11 is December. Noon in local time keeps the roughly 18 minutes that the
 * tracker test plays through within one day.
 */
const NOON = new Date(2026, 11, 26, 12).getTime()
let root: Root

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The clock is faked before a tracker or component starts an interval, and Date.now() then moves
  // together with the timers.
  vi.useFakeTimers({ now: NOON })
  await resetLibrary([
    { id: 'book', format: 'epub' },
    { id: 'paper', format: 'pdf' },
  ])
  // Writes to this table add to the row of the same day, so seconds left from an earlier test
  // would spoil the sums.
  await database.connection.execute('DELETE FROM daily_reading_stats')
  await useBookStore.getState().loadBooks()
  root = createRoot(document.createElement('div'))
})

afterEach(() => {
  // Unmounting runs the hooks' clean-up, which has to happen while the fake timers are still in
  // place.
  act(() => root.unmount())
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * The async variant also lets promises settle between the timers, which the database writes need.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)
async function rows(table: string, ...columns: string[]): Promise<unknown[][]> {
  await seconds(0) // the reader does not wait for these writes
  return (await database.rows(table)).map((row) => columns.map((column) => row[column]))
}
const chapters = () => rows('chapter_read_status', 'chapter_href', 'read_seconds', 'is_read')
const days = () => rows('daily_reading_stats', 'day', 'active_seconds')
const progress = () => rows('reading_progress', 'book_id', 'cfi_position', 'progress_percent')

// Only the start of the text decides the kind, so the "page:" inside a CFI does not count. The
// number may be followed by other characters: "12.4321" gives 12.
test.each([
  ['page:12', { type: 'page', page: 12 }],
  ['page: 3rd', { type: 'page', page: 3 }],
  ['para:0', { type: 'para', para: 0 }],
  ['para:12.4321', { type: 'para', para: 12 }],
  ['epubcfi(page:1)', { type: 'cfi', cfi: 'epubcfi(page:1)' }],
  ['page:', { type: 'unknown' }],
  ['para:x', { type: 'unknown' }],
  ['line:7', { type: 'unknown' }],
])('the stored position %j is read', (text, position) => {
  expect(parseReaderPosition(text)).toEqual(position)
})

test('a chapter is read after half a minute, and only time spent reading counts', async () => {
  const tracker = createChapterTracker()
  tracker.enter('book', 'Text/one.xhtml#start')
  await seconds(10)
  // Leaving the first chapter stores its 10 seconds. They are fewer than 30, so the 1 written on
  // entering falls back to 0, while the new chapter starts with 0 seconds and a 1.
  tracker.enter('book', 'Text/two.xhtml')
  const one = ['one.xhtml', 10, 0]
  expect(await chapters()).toEqual([one, ['two.xhtml', 0, 1]])

  // One second short of the limit nothing is stored, and the hidden minute adds nothing, so the
  // row still shows 0.
  await seconds(29)
  tracker.setHidden(true)
  await seconds(60)
  tracker.setHidden(false)
  expect(await chapters()).toEqual([one, ['two.xhtml', 0, 1]])
  // This is the 30th counted second, the one at which the tracker stores the visit by itself.
  await seconds(1)
  expect(await chapters()).toEqual([one, ['two.xhtml', 30, 1]])

  // No page is turned for more than five minutes.
  await seconds(1000)
  // The idle time runs from the moment the window was shown again. One second of it was counted
  // above, and the limit of 300 s is itself still counted, which leaves 299. The page turn then
  // starts the count again.
  tracker.turnPage()
  await seconds(5)
  tracker.enter('book', null)
  tracker.close()
  const counted = 30 + 299 + 5
  expect(await chapters()).toEqual([one, ['two.xhtml', counted, 1]])
  expect(await days()).toEqual([['2026-12-26', 10 + counted]])
})

test('seconds that could not be written are written later, and count for that later day', async () => {
  // Without its table the insert fails, and the flush puts the 7 seconds back into the count.
  await database.connection.execute('ALTER TABLE daily_reading_stats RENAME TO away')
  addReadSeconds(7)
  await flushDailyReadStats()
  await database.connection.execute('ALTER TABLE away RENAME TO daily_reading_stats')
  // The day is taken when the seconds are written, so 7 from the day before and 1 new one make 8
  // on the 27th.
  vi.setSystemTime(NOON + 24 * 3600 * 1000)
  addReadSeconds(1)
  await flushDailyReadStats()
  expect(await days()).toEqual([['2026-12-27', 8]])
})

function Epub({ location }: { location: EpubLocation | null }) {
  const { saveProgress } = useBookStore.getState()
  useEpubProgressSaver({ location, bookId: 'book', chapterLabel: 'One', saveProgress })
  return null
}

test('the page of a book is saved a moment after the last turn, and at once when the window closes', async () => {
  const turnTo = (cfi: string, percentage = 96) =>
    act(() => root.render(<Epub location={{ cfi, percentage, href: '', atStart: false, atEnd: false }} />))
  turnTo('epubcfi(1)')
  // Each turn starts the delay of 2 s anew. After 3 s in all, the second position has waited only
  // 1.5 s, and the first is never written.
  await seconds(1.5)
  turnTo('epubcfi(2)')
  await seconds(1.5)
  expect(await progress()).toEqual([])
  await seconds(0.5)
  expect(await progress()).toEqual([['book', 'epubcfi(2)', 96]])

  turnTo('epubcfi(3)')
  // The clock stands still here, so the save cannot come from the delay.
  await finishWork()
  expect(await progress()).toEqual([['book', 'epubcfi(3)', 96]])

  // A location without a CFI must not replace one that can be found again.
  turnTo('')
  // Longer than the delay, so that a wrongly scheduled save would show.
  await seconds(3)
  expect(await progress()).toEqual([['book', 'epubcfi(3)', 96]])

  turnTo('epubcfi(4)')
  act(() => root.render(null))
  await seconds(0)
  expect(await progress()).toEqual([['book', 'epubcfi(4)', 96]])
})

function Paper({ onReady }: { onReady: (handleProgress: NonEpubProgress['handleProgress']) => void }) {
  const paper = useBookStore(({ books }) => books.find(({ id }) => id === 'paper'))
  // Handing the function over in each render keeps the test's copy current.
  onReady(useNonEpubProgress(paper).handleProgress)
  return null
}

test('an opened paper shows at least 1 %, and from 95 % on it counts as finished', async () => {
  const { saveProgress } = useBookStore.getState()
  // The position must survive the first save on opening, which raises only the percentage.
  await saveProgress('paper', { progressPercent: 0, cfiPosition: 'page:2' })
  let report: NonEpubProgress['handleProgress'] = () => {}
  await act(() => root.render(<Paper onReady={(handleProgress) => (report = handleProgress)} />))
  expect(await progress()).toEqual([['paper', 'page:2', 1]])
  // 0.4 is raised to 1, 94 stays as it is, and 96 passes the limit of 95 and becomes 100.
  for (const [percent, saved] of [
    [0.4, 1],
    [94, 94],
    [96, 100],
  ] as const) {
    report('page:5', percent)
    // The save changes the store that Paper listens to, so the wait belongs inside act.
    await act(() => seconds(2))
    expect(await progress()).toEqual([['paper', 'page:5', saved]])
  }
})
