// Counts how long the user reads each chapter.

import { upsertChapterReadStatus } from '../../library/readingStatusRepo.ts'
import { chapterHrefKey } from '../../library/toc.ts'
import { addReadSeconds, flushDailyReadStats } from './dailyReadStats.ts'

const CHAPTER_READ_SECONDS = 30
/** After this time without a page turn, the user is taken to have stopped reading. */
const READ_IDLE_MS = 300_000
const READ_TICK_MS = 1000

interface Visit {
  bookId: string
  chapterHref: string
  seconds: number
  isRunning: boolean
  lastActiveAt: number
}

export interface ChapterTracker {
  /**
   * Starts to count for a chapter. `href` is null when no entry of the contents names the page: the previous chapter
   * then continues.
   */
  enter(bookId: string, href: string | null): void
  turnPage(): void
  setHidden(hidden: boolean): void
  /** Stores what has been counted, and goes on counting. */
  save(): Promise<void>
  close(): void
}

export function createChapterTracker(): ChapterTracker {
  let visit: Visit | undefined
  let timer: ReturnType<typeof setInterval> | undefined
  let isHidden = document.hidden

  function tick(): void {
    if (!visit?.isRunning || isHidden) return
    if (Date.now() - visit.lastActiveAt > READ_IDLE_MS) {
      visit.isRunning = false
      return
    }
    visit.seconds += 1
    addReadSeconds(1)
    if (visit.seconds === CHAPTER_READ_SECONDS) record(visit)
  }

  async function save(): Promise<void> {
    await Promise.all([visit && record(visit), flushDailyReadStats()])
  }

  return {
    save,
    enter(bookId, href) {
      const chapterHref = chapterHrefKey(href)
      if (!chapterHref || (visit?.chapterHref === chapterHref && visit.bookId === bookId)) return
      if (visit && visit.seconds > 0) record(visit)
      visit = { bookId, chapterHref, seconds: 0, isRunning: true, lastActiveAt: Date.now() }
      // A chapter counts as read when it is shown, until the counted seconds replace that.
      record(visit, true)
      clearInterval(timer)
      timer = setInterval(tick, READ_TICK_MS)
    },
    turnPage() {
      if (!visit) return
      visit.lastActiveAt = Date.now()
      if (!isHidden) visit.isRunning = true
    },
    setHidden(hidden) {
      isHidden = hidden
      if (hidden) void flushDailyReadStats()
      else if (visit) visit.lastActiveAt = Date.now()
    },
    close() {
      clearInterval(timer)
      void save()
      visit = undefined
    },
  }
}

function record(
  { bookId, chapterHref, seconds, lastActiveAt }: Visit,
  isRead = seconds >= CHAPTER_READ_SECONDS,
): Promise<unknown> {
  const status = { bookId, chapterHref, readSeconds: seconds, isRead, lastActiveAt }
  return upsertChapterReadStatus(status).catch(() => {}) // statistics are no reason to disturb the user
}
