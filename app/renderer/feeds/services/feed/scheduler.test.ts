/*
 * Drives the refresh scheduler on a fake clock that starts at 0, with a repository and fetches
 * that exist only in memory. Each test gets them from `scheduled`, starts the passes and moves the
 * clock on by hand. What was fetched, and in which order, is read from `started`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Feed } from '../../feed.ts'
import { testFeed } from '../../testing/testFeeds.ts'
import { createRefreshScheduler } from './scheduler.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Each fetch takes a second; that of the feed "0" then fails. */
function scheduled(count: number) {
  const due = Array.from({ length: count }, (_, index) => testFeed({ id: `${index}` }))
  const started: string[] = []
  // Taking the feeds out of `due` makes each due only once; one pushed later is found by the next
  // pass.
  const repo = { listDueFeeds: vi.fn(async () => due.splice(0)), archiveOlderThan: vi.fn(async () => 0) }
  async function refresh({ id }: Feed): Promise<void> {
    started.push(id)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    if (id === '0') throw new Error('disk is full')
  }
  return { due, started, repo, ...createRefreshScheduler(repo, refresh, async () => {}) }
}

test('sixteen feeds are fetched at a time, a failure stops no other, and old items are archived', async () => {
  const { started, repo, start } = scheduled(40)
  start()
  await vi.advanceTimersByTimeAsync(999)
  expect(started).toHaveLength(16)
  // Forty feeds take three rounds of 16, 16 and 8, so the pass ends at 3000, the time in the
  // cutoff below.
  await vi.advanceTimersByTimeAsync(2001)
  expect(new Set(started).size).toBe(40)
  expect(repo.archiveOlderThan.mock.calls).toEqual([[3000 - 14 * 86_400_000]])
})

test('a feed that is added during a pass is fetched before `runOnce` resolves', async () => {
  const { due, started, start, runOnce } = scheduled(2)
  start()
  await vi.advanceTimersByTimeAsync(500)
  due.push(testFeed({ id: 'late' }))
  // The list is copied the moment `runOnce` resolves, so a later fetch of `late` could not slip
  // in.
  const startedByThen = runOnce().then(() => [...started])
  await vi.advanceTimersByTimeAsync(2000)
  expect(await startedByThen).toEqual(['0', '1', 'late'])
})

test('the background refresh goes on after it has failed once', async () => {
  const { started, repo, start } = scheduled(1)
  repo.listDueFeeds.mockRejectedValueOnce(new Error('locked'))
  start()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(started).toEqual(['0'])
})
