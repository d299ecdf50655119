// Keeps the feeds up to date in the background: every minute a pass fetches those that are due.

import { forEachAtOnce } from '@quillmere/core/forEachAtOnce.ts'
import { singleFlight } from '@quillmere/core/singleFlight.ts'
import type { Feed } from '../../feed.ts'

const PASS_PERIOD_MS = 60_000
const FETCHES_AT_ONCE = 16
/** Items that were neither saved nor deleted for this long are archived. */
const ARCHIVE_AFTER_MS = 14 * 86_400_000

export interface SchedulerRepo {
  listDueFeeds(now: number, also: { byHand: boolean }): Promise<Feed[]>
  archiveOlderThan(cutoff: number): Promise<number>
}

export interface RefreshScheduler {
  /** Runs a pass now, and from then on for as long as the page lives. */
  start(): void
  /**
   * Runs a pass now. If one is running already, another follows it, and the promise resolves after that. With `byHand`,
   * the pass also takes feeds whose interval has not passed.
   */
  runOnce(options?: { byHand?: boolean }): Promise<void>
}

export function createRefreshScheduler(
  repo: SchedulerRepo,
  refresh: (feed: Feed) => Promise<unknown>,
  afterPass: (archivedCount: number) => Promise<void>,
): RefreshScheduler {
  let isAskedByHand = false
  const runPass = singleFlight(async () => {
    const also = { byHand: isAskedByHand }
    isAskedByHand = false
    const due = await repo.listDueFeeds(Date.now(), also)
    await forEachAtOnce(due, FETCHES_AT_ONCE, (feed) =>
      refresh(feed).catch((error) => console.error(`[feed] ${feed.title}:`, error)),
    )
    await afterPass(await repo.archiveOlderThan(Date.now() - ARCHIVE_AFTER_MS))
  })

  async function runRepeatedly(): Promise<void> {
    await runPass().catch((error) => console.error('[feed] the refresh failed:', error))
    setTimeout(runRepeatedly, PASS_PERIOD_MS)
  }

  return {
    start: () => void runRepeatedly(),
    runOnce(options) {
      isAskedByHand ||= options?.byHand ?? false
      return runPass()
    },
  }
}
