// The one way in which the program changes a page. Changes of one page take turns; each reads the page afresh and
// writes only if the file still holds what it read, so neither another change nor another program loses a word.

import { awaitedByEnding, finishBeforeEnding } from '../platform/ending.ts'
import { commitWiki, createFile, isStaleWrite, readFile, readFileIfPresent, writeFile } from './wikiService.ts'

/** The number of attempts after which the caller is told that another program writes the page without a pause. */
const MAX_ATTEMPTS = 5

export interface PageChange<Before = string> {
  before: Before
  /** The page's text after the change. It equals `before` when there was nothing to change, and nothing was written. */
  after: string | Before
}

export interface ChangeOptions<Before = string> {
  /** False to leave the commit to the caller. */
  commit?: boolean | undefined
  /** Runs after a write and before the page's next change begins: the place to record the page's review state. */
  onWritten?(change: { before: Before; after: string }): unknown
}

const lastJobs = new Map<string, Promise<unknown>>()
finishBeforeEnding(() => Promise.all(lastJobs.values()))

/** Returns the key of a page, the same in all views. */
export function pageWriteKey(root: string, rel: string): string {
  return `${root}\0${rel}`
}

/**
 * Runs `job` when every earlier job of this page has settled. A job must not wait for another job of its own page,
 * `changePage` included: that one would wait for it in turn.
 */
export function inPageQueue<T>(root: string, rel: string, job: () => T | Promise<T>): Promise<T> {
  const key = pageWriteKey(root, rel)
  const result = (lastJobs.get(key) ?? Promise.resolve()).then(job)
  function forget(): void {
    if (lastJobs.get(key) === settled) lastJobs.delete(key)
  }
  const settled = result.then(forget, forget)
  lastJobs.set(key, settled)
  return result
}

/**
 * Runs `job` in the queue of an open page, which may be renamed before its turn comes: the job then runs in its new
 * queue.
 */
export function inQueueOfOpenPage<T>(
  page: { readonly root: string; readonly rel: string },
  job: () => T | Promise<T>,
): Promise<T> {
  const { root, rel } = page
  return inPageQueue(root, rel, () => (page.rel === rel ? job() : inQueueOfOpenPage(page, job)))
}

/** Changes a page. Fails if it is missing. `change` runs again, on the newer text, if the file changed meanwhile. */
export function changePage(
  root: string,
  rel: string,
  change: (text: string) => string | Promise<string>,
  options: ChangeOptions = {},
): Promise<PageChange> {
  return applyChange(root, rel, readFile, change, options)
}

/**
 * Changes a file that is made on first use: `change` gets null while it is missing, and may return null to leave it so.
 */
export function changeOrCreatePage(
  root: string,
  rel: string,
  change: (text: string | null) => string | null | Promise<string | null>,
  options: ChangeOptions<string | null> = {},
): Promise<PageChange<string | null>> {
  return applyChange(root, rel, readFileIfPresent, change, options)
}

/** Commits apart from the write and outside the page's queue, so that the page's next save need not wait for git. */
export async function commitChange(root: string, rel: string, change: PageChange<string | null>): Promise<void> {
  // A new page was committed when it was created. After a failure the folder's next commit carries the change.
  if (change.before !== null && change.after !== change.before) await commitWiki(root, rel).catch(() => {})
}

/**
 * Commits a change that the user is waiting to see. The file is on the disk already; only the ending waits for the
 * commit.
 */
export function commitInBackground(root: string, rel: string): void {
  // After a failure the folder's next commit carries the change.
  awaitedByEnding(commitWiki(root, rel)).catch(() => {})
}

async function applyChange<Before extends string | null>(
  root: string,
  rel: string,
  read: (root: string, rel: string) => Promise<Before>,
  change: (text: Before) => string | Before | Promise<string | Before>,
  { commit = true, onWritten }: ChangeOptions<Before>,
): Promise<PageChange<Before>> {
  const result = await inPageQueue(root, rel, async (): Promise<PageChange<Before>> => {
    for (let attempt = 1; ; attempt++) {
      const before = await read(root, rel)
      const after: string | null = await change(before)
      if (after === null || after === before) return { before, after: before }
      try {
        if (before === null) await createFile(root, rel, after)
        else await writeFile(root, rel, after, { commit: false, base: before })
      } catch (error) {
        const wasOvertaken = before === null ? (await read(root, rel)) !== null : isStaleWrite(error)
        if (wasOvertaken && attempt < MAX_ATTEMPTS) continue
        throw error
      }
      await onWritten?.({ before, after })
      return { before, after }
    }
  })
  if (commit) await commitChange(root, rel, result)
  return result
}
