// Keeps the autosaves of open pages out of the way while the program rewrites, moves or deletes their files.
// A hold belongs to the page, not to a view: a view that opens during it is held too.
//
// Saves take their turn in the page's queue (`inPageQueue`), so nothing here may be awaited inside a job of that queue.

import { inPageQueue, pageWriteKey } from './changePage.ts'
import { useWikiStore } from './useWikiStore.ts'

/** The autosave of one view, as the rest of the program sees it. */
export interface PageWriter {
  readonly root: string
  /** The page's path, which changes when the page is renamed. */
  readonly rel: string
  /** Writes what is unsaved, without a commit. Returns whether the file now holds all of it. */
  save(): Promise<boolean>
  /** Called when the page's first hold has begun, or its last one has ended. */
  onHoldChange(): void
}

const writers = new Set<PageWriter>()
const holdCounts = new Map<string, number>()
/** The functions that are called when the last hold of some page ends. */
const releaseListeners = new Set<() => void>()

/**
 * Runs `work`, which may rewrite, move or delete pages that are open: what is typed in them is saved, their autosaves
 * wait while `work` runs, and their views read the files again afterwards, also when `work` failed halfway.
 *
 * A failed save does not stop `work`: the view keeps its text and asks the user which version is to stay. A caller that
 * must stop instead asks `saveOpenPages` first.
 */
export async function withPagesHeld<T>(root: string, rels: readonly string[], work: () => T | Promise<T>): Promise<T> {
  await saveOpenPages(root, rels)
  try {
    await Promise.all(rels.map((rel) => holdPageWrites(root, rel)))
    return await work()
  } finally {
    for (const rel of rels) {
      const store = useWikiStore.getState()
      if (store.root === root && isPageOpen(root, rel)) store.noteExternalWrite(rel)
      releasePageWrites(root, rel)
    }
  }
}

/** Saves what is typed in the views of these pages. Resolves to false when one of them is left with unsaved text. */
export function saveOpenPages(root: string, rels: readonly string[]): Promise<boolean> {
  return saveAll(writersOf(root, rels))
}

export function saveEveryOpenPage(): Promise<boolean> {
  return saveAll([...writers])
}

/**
 * Saves pages that the user leaves, all of them unless `rels` are given. While a page is held, for example by its
 * renaming, nothing can be saved: this waits for the end of the hold, and then saves under the new name. Whoever holds
 * a page must not call it.
 */
export async function saveReleasedPages(root?: string, rels: readonly string[] = []): Promise<boolean> {
  const leaving = root === undefined ? [...writers] : writersOf(root, rels)
  await Promise.all(leaving.map(pageReleased))
  return saveAll(leaving)
}

/** Resolves when nobody holds the page, at once if so already. */
export async function pageReleased(page: Pick<PageWriter, 'root' | 'rel'>): Promise<void> {
  while (isPageHeld(page.root, page.rel)) {
    const { promise, resolve } = Promise.withResolvers<void>()
    releaseListeners.add(resolve)
    await promise
    releaseListeners.delete(resolve)
  }
}

/**
 * Begins a hold, and resolves when no save of the page is running. Holds are counted: each needs its
 * `releasePageWrites`.
 */
export async function holdPageWrites(root: string, rel: string): Promise<void> {
  countHold(root, rel, 1)
  await inPageQueue(root, rel, () => {})
}

/** Ends a hold. Text that was typed during it is saved after the usual pause. */
export function releasePageWrites(root: string, rel: string): void {
  if (isPageHeld(root, rel)) countHold(root, rel, -1)
}

export function isPageHeld(root: string, rel: string): boolean {
  return holdCounts.has(pageWriteKey(root, rel))
}

export function isPageOpen(root: string, rel: string): boolean {
  return writersOf(root, [rel]).length > 0
}

/** Registers the autosave of a view. Returns the function that removes it. */
export function registerPageWriter(writer: PageWriter): () => void {
  writers.add(writer)
  return () => void writers.delete(writer)
}

function countHold(root: string, rel: string, step: 1 | -1): void {
  const key = pageWriteKey(root, rel)
  const before = holdCounts.get(key) ?? 0
  const after = before + step
  if (after > 0) holdCounts.set(key, after)
  else holdCounts.delete(key)
  if (before === 0 || after === 0) for (const writer of writersOf(root, [rel])) writer.onHoldChange()
  if (after === 0) for (const listener of releaseListeners) listener()
}

function writersOf(root: string, rels: readonly string[]): PageWriter[] {
  return [...writers].filter((writer) => writer.root === root && rels.includes(writer.rel))
}

async function saveAll(some: readonly PageWriter[]): Promise<boolean> {
  return (await Promise.all(some.map((writer) => writer.save()))).every(Boolean)
}
