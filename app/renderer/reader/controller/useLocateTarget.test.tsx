/*
 * Runs useLocateTarget in a bare component and records jumps, shown passages, notices and the
 * final callback in one shared log. Fake timers let the retries of a loading reader pass at once.
 * Each test compares the whole log, so the order of steps counts, and so does a step that should
 * not have happened.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type LocateTarget, useLocateTarget } from './useLocateTarget.ts'

let root: Root
let log: string[]

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  log = []
  vi.spyOn(toast, 'error').mockImplementation(() => log.push('not found'))
  root = createRoot(document.createElement('div'))
})

afterEach(() => {
  act(() => root.unmount())
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** A PDF reader that finds pages once it has been asked `loadingTries` times. */
function Reader({ loadingTries = 0, ...changes }: Partial<LocateTarget> & { loadingTries?: number }) {
  // Each call uses up one try, and push returns the new length, so a jump yields true. With 24
  // loading tries the 25th call jumps; with 25 the hook gives up after that call.
  const jumpTo = async (position: string) => loadingTries-- <= 0 && log.push(`jump to ${position}`) > 0
  useLocateTarget({
    isEpub: false,
    ready: false,
    active: true,
    nonEpubReaderRef: { current: { jumpTo } },
    displayToCfi: async (cfi) => {
      log.push(`show ${cfi}`)
      // The hook has to swallow this rejection: the row for a lost passage expects done without a
      // notice.
      throw new Error('not in this book')
    },
    onLocated: () => log.push('done'),
    locate: undefined,
    ...changes,
  })
  return null
}

const CFI = 'epubcfi(/6/4!/4/2)'

test.each<[what: string, reader: Parameters<typeof Reader>[0], outcome: string[]]>([
  ['a page', { locate: 'page:3' }, ['jump to page:3', 'done']],
  ['a page of a PDF that still loads', { locate: 'page:3', loadingTries: 24 }, ['jump to page:3', 'done']],
  ['a page that never comes', { locate: 'page:3', loadingTries: 25 }, ['not found', 'done']],
  ['a passage that the book no longer has', { locate: CFI, isEpub: true, ready: true }, [`show ${CFI}`, 'done']],
  ['a passage of a book that still loads', { locate: CFI, isEpub: true }, []],
  ['a passage of a book, in a PDF', { locate: CFI }, ['not found', 'done']],
  ['a page, in a book', { locate: 'page:3', isEpub: true, ready: true }, ['not found', 'done']],
  ['no position at all', { locate: 'chapter 3' }, ['not found', 'done']],
  ['a page, in another pane', { locate: 'page:3', active: false }, []],
])('a request to show %s is carried out, waits or is refused with a notice', async (_what, reader, outcome) => {
  act(() => root.render(<Reader {...reader} />))
  // 25 tries have 24 waits of 120 ms between them, 2880 ms in all, so ten seconds outlast them.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(log).toEqual(outcome)
})

test('a newer request takes over', async () => {
  act(() => root.render(<Reader locate="page:3" loadingTries={3} />))
  // By now the first request was tried at 0 and 120 ms. It would succeed at 360 ms, but the new
  // position ends it before that.
  await vi.advanceTimersByTimeAsync(200)
  act(() => root.render(<Reader locate="page:9" />))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(log).toEqual(['jump to page:9', 'done'])
})
