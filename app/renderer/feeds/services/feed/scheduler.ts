// Keeps the feeds up to date in the background: every minute a pass fetches those that are due.

import { forEachAtOnce } from '@quillmere/core/forEachAtOnce.ts'
import { singleFlight } from '@quillmere/core/singleFlight.ts'
import type { Feed } from '../../feed.ts'

const PASS_PERIOD_MS = 60_000
const FETCHES_AT_ONCE = 16
/** Items that were neither saved nor deleted for this long are archived. */
const ARCHIVE_AFTER_MS = 14 * 86_400_000

export interface SchedulerRepo {
  listDueFeeds(now: number): Promise<Feed[]>
  archiveOlderThan(cutoff: number): Promise<number>
}

export interface RefreshScheduler {
  /** Runs a pass now, and from then on for as long as the page lives. */
  start(): void
  /** Asked during a pass, it runs a further one and resolves after that. */
  runOnce(): Promise<void>
}

export function createRefreshScheduler(
  repo: SchedulerRepo,
  refresh: (feed: Feed) => Promise<unknown>,
  afterPass: (archivedCount: number) => Promise<void>,
): RefreshScheduler {
  const runOnce = singleFlight(async () => {
    const due = await repo.listDueFeeds(Date.now())
    await forEachAtOnce(due, FETCHES_AT_ONCE, (feed) =>
      refresh(feed).catch((error) => console.error(`[feed] ${feed.title}:`, error)),
    )
    await afterPass(await repo.archiveOlderThan(Date.now() - ARCHIVE_AFTER_MS))
  })

  async function runRepeatedly(): Promise<void> {
    await runOnce().catch((error) => console.error('[feed] the refresh failed:', error))
    setTimeout(runRepeatedly, PASS_PERIOD_MS)
  }

  return { start: () => void runRepeatedly(), runOnce }
}
