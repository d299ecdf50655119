// Stores the review snapshot of an open page. Nothing here needs the page's view, which may be gone by the time its
// last save is written. All of it takes turns with the page's saves, in the page's queue.

import { inPageQueue, pageWriteKey } from '../../wiki/changePage.ts'
import { markUserEdited, readReviewState, saveReviewSnapshot } from '../../wiki/review/pageState.ts'
import { rebaseReviewSnapshot } from '../../wiki/review/pageTextBlocks.ts'
import { pendingChanges } from '../../wiki/review/pendingChanges.ts'
import type { ReviewChange } from '../../wiki/review/reviewModel.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { writeFile } from '../../wiki/wikiService.ts'

/** A snapshot means something only beside the text of the page that it belongs to. */
export interface ReviewedText {
  text: string
  /** Null while the user has never edited the page: it is not reviewed then. */
  snapshot: string | null
}

const saveListeners = new Set<{ key: string; listener(saved: ReviewedText): void }>()

/**
 * Records that the user's `text` was written over `content`, in place of `markUserEdited`: the assistant's changes that
 * the user did not touch stay pending. Call it inside the save's job of the page's queue, and before the view takes
 * `text` as its content.
 */
export async function recordUserSave(root: string, rel: string, content: string, text: string): Promise<void> {
  const key = pageWriteKey(root, rel)
  const saved = afterUserEdit({ text: content, snapshot: await readSnapshot(root, rel) }, text, rel)
  await markUserEdited(root, rel, text, saved.snapshot)
  showMarker(root, rel, saved)
  for (const follower of saveListeners) if (follower.key === key) follower.listener(saved)
}

/** Returns the way to stop listening. */
export function onUserSave(root: string, rel: string, listener: (saved: ReviewedText) => void): () => void {
  const entry = { key: pageWriteKey(root, rel), listener }
  saveListeners.add(entry)
  return () => void saveListeners.delete(entry)
}

/** Waits for whoever is writing the page, since they may be about to carry the snapshot along. */
export function loadSnapshot(root: string, rel: string): Promise<string | null> {
  return inPageQueue(root, rel, () => readSnapshot(root, rel))
}

/** Returns what was stored: if a save of the page came first, the snapshot has taken that in. */
export function storeSnapshot(root: string, rel: string, text: string, snapshot: string): Promise<ReviewedText> {
  let latest = { text, snapshot }
  const stopFollowing = onUserSave(root, rel, (saved) => {
    latest = afterUserEdit(latest, saved.text, rel)
  })
  return inPageQueue(root, rel, async () => {
    stopFollowing()
    await saveReviewSnapshot(root, rel, latest.snapshot)
    showMarker(root, rel, latest)
    return latest
  })
}

/** Writes and commits a text in which changes were undone. Fails when the file no longer holds `base`. */
export function writeReverted(root: string, rel: string, base: string, text: string, snapshot: string): Promise<void> {
  return inPageQueue(root, rel, async () => {
    await writeFile(root, rel, text, { base })
    // The file is written; the old snapshot, if it stays, gives the same changes.
    await markUserEdited(root, rel, text, snapshot).catch(() => {})
    showMarker(root, rel, { text, snapshot })
  })
}

function afterUserEdit(before: ReviewedText, text: string, rel: string): { text: string; snapshot: string } {
  if (before.snapshot === null || changesOf(before, rel).length === 0) return { text, snapshot: text }
  try {
    return { text, snapshot: rebaseReviewSnapshot(before.snapshot, before.text, text, rel) }
  } catch {
    // Texts that the editor cannot read cannot be merged.
    return { text, snapshot: text }
  }
}

/** The page's text takes the snapshot's place once nothing is left to review. */
export function collapseCleanSnapshot(snapshot: string, text: string, rel: string): string {
  return changesOf({ text, snapshot }, rel).length === 0 ? text : snapshot
}

export function changesOf({ text, snapshot }: ReviewedText, rel: string): ReviewChange[] {
  if (snapshot === text) return []
  try {
    return pendingChanges({ rel, reviewSnapshot: snapshot, reviewedAt: null, editedByUser: true }, text)
  } catch {
    // A native document that cannot be read has no blocks to review; the page's view reports it.
    return []
  }
}

async function readSnapshot(root: string, rel: string): Promise<string | null> {
  const state = await readReviewState(root, rel)
  return state?.editedByUser ? state.reviewSnapshot : null
}

function showMarker(root: string, rel: string, page: ReviewedText): void {
  if (useWikiStore.getState().root !== root) return
  useWikiIndexStore.getState().setReviewState(rel, changesOf(page, rel).length > 0 ? 'dirty' : 'clean')
}
