// Counts how many seconds the user reads on each day, over all books. Every open reader adds to one count, which goes
// to the database now and then rather than every second.

import { execute } from '../../db/query.ts'
import { isDesktop } from '../../platform/index.ts'
import { formatDay } from '../../wiki/pages/pageDates.ts'

const DAILY_FLUSH_MS = 15_000

let pendingReadSeconds = 0
let timer: ReturnType<typeof setInterval> | undefined

export function addReadSeconds(seconds: number): void {
  if (!isDesktop() || seconds <= 0) return
  pendingReadSeconds += seconds
  if (timer === undefined) timer = setInterval(flushDailyReadStats, DAILY_FLUSH_MS)
}

/** Writes the counted seconds. Never rejects: those that could not be written wait for the next time. */
export async function flushDailyReadStats(): Promise<void> {
  if (!isDesktop() || pendingReadSeconds === 0) return
  const seconds = pendingReadSeconds
  pendingReadSeconds = 0
  const now = new Date()
  try {
    await execute(
      `INSERT INTO daily_reading_stats (day, active_seconds, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (day) DO UPDATE SET
         active_seconds = active_seconds + excluded.active_seconds, updated_at = excluded.updated_at`,
      [formatDay(now), seconds, now.getTime()],
    )
  } catch {
    pendingReadSeconds += seconds
  }
}
