// Saves an open page: a short pause after the last edit, and at once when it is left, when the window loses the focus
// or the application ends. The commit follows later, so that typing never waits for git. What is written, and what a
// refusal means, is the page's own business (`AutosavedPage`).

import { finishBeforeEnding } from '../platform/ending.ts'
import { inQueueOfOpenPage } from './changePage.ts'
import { isPageHeld, pageReleased, registerPageWriter } from './pageWriteHolds.ts'
import { commitWiki } from './wikiService.ts'

export const AUTOSAVE_DEBOUNCE_MS = 800
export const AUTOSAVE_COMMIT_IDLE_MS = 6000
/** The longest time for which typing without a pause puts off a save, so that a kill costs seconds at most. */
const LONGEST_DELAY_MS = 12_000
/** The time after which a failed save is tried again without an edit: another program may have had the file open. */
const RETRY_MS = 10_000

export type SaveState = 'saved' | 'pending' | 'saving' | 'error'

export const SAVE_STATE_LABELS = {
  saved: 'editor:common.saved',
  pending: 'editor:common.unsaved',
  saving: 'editor:common.saving',
  error: 'editor:common.saveFailed',
} as const satisfies Record<SaveState, string>

export interface AutosavedPage {
  readonly root: string
  /** The page's path, which changes when the page is renamed. */
  readonly rel: string
  /** The quiet time before a commit, by default `AUTOSAVE_COMMIT_IDLE_MS`. */
  commitIdleMs?: number | undefined
  isUnsaved(): boolean
  /**
   * Returns true if the unsaved change is none of the user's: a module's state, or an older topic read into its native
   * form.
   */
  givesWay?(): boolean
  /**
   * Writes the text as it is now, without a commit; runs in the page's queue. Resolves to false when the file was left
   * alone.
   */
  write(): Promise<boolean>
  /** Puts the unsaved text somewhere safe, because it has not reached its file. */
  keep(): Promise<void>
  onStateChange(state: SaveState): void
}

export interface PageAutosave {
  /** The user changed the text: the wait starts again. */
  noteEdit(): void
  /** Something else changed, such as a module's state: a save that is already waiting is not put off. */
  noteChange(): void
  /** Pauses the timers; a flush still writes. */
  setPaused(isPaused: boolean): void
  /** Saves and commits now. Returns whether the file holds the text. */
  flush(): Promise<boolean>
  /** Starts following holds and the ending. Returns the function that stops this, which flushes a last time. */
  start(): () => Promise<boolean>
}

export function createPageAutosave(page: AutosavedPage, commitPage = commitWiki): PageAutosave {
  const { root, commitIdleMs = AUTOSAVE_COMMIT_IDLE_MS } = page
  let saveTimer: ReturnType<typeof setTimeout> | undefined
  /** The time of the first edit since the last save began. */
  let firstEditAt: number | undefined
  let commitTimer: ReturnType<typeof setTimeout> | undefined
  /** The number of starts without their stop: a page can open again while it still waits for the end of a hold. */
  let running = 0
  let isPaused = false
  let isWriting = false
  let hasFailed = false
  let wasEdited = false

  function showState(): void {
    if (isWriting) page.onStateChange('saving')
    else if (page.isUnsaved()) page.onStateChange(hasFailed ? 'error' : 'pending')
    else page.onStateChange('saved')
  }

  function stopSaveTimer(): void {
    clearTimeout(saveTimer)
    saveTimer = undefined
  }

  function stopCommitTimer(): void {
    clearTimeout(commitTimer)
    commitTimer = undefined
  }

  function schedule(): void {
    if (!page.isUnsaved()) [hasFailed, firstEditAt] = [false, undefined]
    const delayMs = hasFailed ? RETRY_MS : AUTOSAVE_DEBOUNCE_MS
    if (running > 0 && !isPaused && page.isUnsaved()) saveTimer ??= setTimeout(save, delayMs)
    else stopSaveTimer()
    showState()
  }

  async function save(): Promise<boolean> {
    stopSaveTimer()
    firstEditAt = undefined
    // While a write is running, the file is about to hold another text, even if the page is back at the old one.
    if (!isWriting && !page.isUnsaved()) return true
    return inQueueOfOpenPage(page, async () => {
      const isHeld = isPageHeld(root, page.rel)
      if (!page.isUnsaved() || (isHeld && page.givesWay?.())) return true
      const isWritten = !isHeld && (await write())
      if (isWritten || !page.isUnsaved()) return true
      await page.keep()
      return false
    })
  }

  async function write(): Promise<boolean> {
    const putsOffCommit = wasEdited
    wasEdited = false
    isWriting = true
    showState()
    const isWritten = await page.write().catch((error: unknown) => {
      console.error(`[wiki] could not save ${page.rel}:`, error)
      return null
    })
    isWriting = false
    hasFailed = isWritten === null
    if (!isWritten) {
      if (hasFailed) schedule()
      else showState()
      return false
    }
    if (putsOffCommit) stopCommitTimer()
    commitTimer ??= setTimeout(commit, commitIdleMs)
    schedule()
    return true
  }

  async function commit(): Promise<void> {
    if (commitTimer === undefined) return
    stopCommitTimer()
    // The file is written; the next commit of the folder takes it along.
    await commitPage(root, page.rel).catch(() => {})
  }

  async function flush(): Promise<boolean> {
    const isSaved = await save()
    await commit()
    return isSaved
  }

  async function keepUnsaved(): Promise<void> {
    if (page.isUnsaved() && !page.givesWay?.()) await page.keep()
  }

  async function finish(): Promise<void> {
    // The ending does not wait long, and the page's queue may be stuck behind a slow commit.
    await keepUnsaved()
    await pageReleased(page)
    await flush()
  }

  function onHoldChange(): void {
    // Whoever holds the page commits the folder, perhaps with the page under another name.
    if (isPageHeld(root, page.rel)) stopCommitTimer()
    else schedule()
  }

  return {
    noteEdit() {
      wasEdited = true
      hasFailed = false
      firstEditAt ??= Date.now()
      if (Date.now() - firstEditAt < LONGEST_DELAY_MS) stopSaveTimer()
      schedule()
    },
    noteChange: schedule,
    setPaused(paused) {
      isPaused = paused
      schedule()
    },
    flush,
    start() {
      running++
      const writer = {
        root,
        save,
        onHoldChange,
        get rel() {
          return page.rel
        },
      }
      const unregister = registerPageWriter(writer)
      const stopFinishing = finishBeforeEnding(finish)
      return async () => {
        if (isPageHeld(root, page.rel)) {
          await keepUnsaved()
          await pageReleased(page)
        }
        running--
        unregister()
        // The application may end while the last save is still under way.
        return flush().finally(stopFinishing)
      }
    },
  }
}
