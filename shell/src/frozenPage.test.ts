/*
 * Plays slow, starved and frozen pages to `endFreezes` and checks which commands it sends to end a
 * script or a process. The fake timers also replace the clock, so pings, answers and the reported
 * processor time all follow the same seconds. Pings are left out of the recorded commands.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endFreezes } from './frozenPage.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const END_SCRIPT = 'Runtime.terminateExecution'
const END_PROCESS = 'Page.crash'

// Pings start at 5 s, the first miss is noticed at 10 s and the fourth at 25 s. By then a full
// share has used 15 s of processor time, over the limit of 10, and the process ends at 27 s. A
// share of 0.1 uses at most 8 s before the answer at 90 s.
test.each([
  ['that answers is left alone', { share: 1, answersAfterS: 0 }, []],
  ['that answers late is left alone, too', { share: 1, answersAfterS: 22 }, []],
  [
    'that goes on may save its text, then loses its process',
    { share: 1, answersAfterS: 27 },
    [END_SCRIPT, END_PROCESS],
  ],
  ['that a busy machine hardly lets run is left alone', { share: 0.1, answersAfterS: 90 }, []],
])('a page %s', async (_what, { share, answersAfterS }, expected) => {
  const ended: string[] = []
  const startedAt = Date.now()
  const seconds = () => (Date.now() - startedAt) / 1000
  // The browser's own process is by far the busiest here, to show that only renderers count.
  const processInfo = () => [
    { type: 'browser', id: 1, cpuTime: 1000 * seconds() },
    { type: 'renderer', id: 2, cpuTime: share * seconds() },
  ]
  const page = {
    targetId: '',
    sessionId: '',
    closed: new Promise<void>(() => {}),
    async send(method: string) {
      if (method !== 'Runtime.evaluate') ended.push(method)
      await new Promise((resolve) => setTimeout(resolve, 1000 * (answersAfterS - seconds())))
      return {}
    },
  }
  const stop = endFreezes({ on() {}, send: async () => ({ processInfo: processInfo() }) }, page)
  await vi.advanceTimersByTimeAsync(100_000)
  stop()
  expect(ended).toEqual(expected)
})

// The script is ended at 25 s and the process at 27 s. The new page freezes at once, so its script
// is ended at 50 s. At 52 s the last ending is only 25 s old, so the process is ended again only
// if the page still gives no answer or the user has used it.
test.each([
  ['script', 'stays once that has been ended', [END_SCRIPT, END_PROCESS, END_SCRIPT]],
  [
    'script, which the user has started again,',
    'is replaced again',
    [END_SCRIPT, END_PROCESS, END_SCRIPT, END_PROCESS],
  ],
  ['picture', 'is replaced again', [END_SCRIPT, END_PROCESS, END_SCRIPT, END_PROCESS]],
])('a new page that is frozen by the same %s %s', async (reason, _what, expected) => {
  const ended: string[] = []
  let thaw = Promise.withResolvers<void>()
  const page = {
    targetId: '',
    sessionId: '',
    closed: new Promise<void>(() => {}),
    async send(method: string) {
      if (method !== 'Runtime.evaluate') ended.push(method)
      const { promise } = thaw
      // Open calls wait for `thaw`. Ending the script releases them unless a picture holds the
      // page; ending the process releases them and sets up the next freeze.
      if (method === END_PROCESS || (method === END_SCRIPT && reason !== 'picture')) thaw.resolve()
      if (method === END_PROCESS) thaw = Promise.withResolvers()
      await promise
      return { result: { value: reason.includes('user') } }
    },
  }
  const processInfo = () => [{ type: 'renderer', id: 2, cpuTime: Date.now() / 1000 }]
  const stop = endFreezes({ on() {}, send: async () => ({ processInfo: processInfo() }) }, page)
  await vi.advanceTimersByTimeAsync(60_000)
  stop()
  expect(ended).toEqual(expected)
})
