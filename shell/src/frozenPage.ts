// Brings back a page that has frozen. While the pipe is attached the browser waits for such a page for ever, so its
// close button would do nothing and we would not hear of it.

import type { BrowserPage } from './firstPage.ts'
import type { DevTools } from './pipe.ts'

const PING_INTERVAL_MS = 5000
/** After so many missed pings the page's process is ended: its script or a picture would hold it for ever. */
const MISSED_PINGS_OF_A_LOST_PAGE = 4
/** Where a new page freezes so soon after the last one was ended, the next would freeze as well. */
const SOON_MS = 60_000
/** Once its script has been ended, the page has this time to save what was typed. */
const LAST_SAVE_MS = 2000
/** On a busy machine a page can miss as many pings without having had the time to do anything. It is left alone. */
const PROCESSOR_SECONDS_OF_A_LOST_PAGE = 10

/** The seconds of processor time that each of the browser's page processes has used, by its id. */
type ProcessorTimes = ReadonlyMap<number, number>

/** Returns the function that stops watching. */
export function endFreezes(tools: Pick<DevTools, 'send' | 'on'>, { send, sessionId }: BrowserPage): () => void {
  // Counts pings instead of time, since a machine that wakes from sleep has missed none.
  let unanswered = 0
  let timesAtFirstMiss: ProcessorTimes = new Map()
  let endedAt = Number.NEGATIVE_INFINITY

  async function wasUsed(): Promise<boolean> {
    const { result } = await send('Runtime.evaluate', { expression: 'navigator.userActivation.hasBeenActive' })
    return result?.value === true
  }

  async function onMissedPing(missed: number): Promise<void> {
    if (missed === 1) timesAtFirstMiss = await processorTimes(tools)
    if (missed < MISSED_PINGS_OF_A_LOST_PAGE) return
    const used = mostUsedSince(timesAtFirstMiss, await processorTimes(tools))
    // The page may have answered meanwhile.
    if (used < PROCESSOR_SECONDS_OF_A_LOST_PAGE || unanswered <= missed) return
    // While a picture is being drawn there is no answer.
    send('Runtime.terminateExecution').catch(() => {})
    await new Promise((resolve) => setTimeout(resolve, LAST_SAVE_MS))
    // Parts of the interface may not work any more after its script was ended. But where each new page freezes by itself,
    // this is the only one in which the user can unfollow the feed or leave the folder that is the reason.
    if (Date.now() - endedAt < SOON_MS && unanswered <= missed && !(await wasUsed())) return
    endedAt = Date.now()
    console.error('[shell] the page did not answer for a long time; its process was ended')
    await send('Page.crash')
  }

  const timer = setInterval(() => {
    const missed = unanswered++
    if (missed > 0) onMissedPing(missed).catch(() => {}) // the page or the window has gone
    const answered = () => {
      unanswered = 0
    }
    send('Runtime.evaluate', { expression: '0' }).then(answered, answered)
  }, PING_INTERVAL_MS).unref()

  // If the user has pressed the close button meanwhile, the browser closes the window instead.
  tools.on('Inspector.targetCrashed', (_params, session) => {
    if (session === sessionId) send('Page.reload').catch(() => {})
  })
  return () => clearInterval(timer)
}

async function processorTimes(tools: Pick<DevTools, 'send'>): Promise<ProcessorTimes> {
  const { processInfo } = await tools.send('SystemInfo.getProcessInfo')
  const pages = (processInfo as { type: string; id: number; cpuTime: number }[]).filter(
    ({ type }) => type === 'renderer',
  )
  return new Map(pages.map(({ id, cpuTime }) => [id, cpuTime]))
}

/** The browser does not tell which process is the page's, so this takes the busiest. */
function mostUsedSince(before: ProcessorTimes, now: ProcessorTimes): number {
  return Math.max(0, ...[...now].map(([id, seconds]) => seconds - (before.get(id) ?? 0)))
}
