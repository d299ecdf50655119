// Stores the review snapshot of an open page. Nothing here needs the page's view, which may be gone by the time its
// last save is written. All of it takes turns with the page's saves, in the page's queue.

import { rebaseReviewSnapshot } from '../../editor/review/pageTextBlocks.ts'
import { inPageQueue, pageWriteKey } from '../../wiki/changePage.ts'
import { markUserEdited, readReviewState, saveReviewSnapshot } from '../../wiki/review/pageState.ts'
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

/** The user made `text` out of `base`. */
export interface UserEdit {
  base: string
  text: string
}

/** The latest text that somebody else's work was merged into, and what the user had edited before each merge. */
export interface MergedEdits {
  text: string
  edits: readonly UserEdit[]
}

/**
 * The page that was saved last, with the texts that the user has edited away, the newest first. Editing a changed block
 * accepts the change, but when Undo leads back to an earlier text, that has the same changes to review again. The trail
 * ends where somebody else has written the page, or the user has accepted a change.
 */
let trail: { key: string; text: string; left: readonly ReviewedText[] } | null = null
const LONGEST_TRAIL = 20

const saveListeners = new Set<{ key: string; listener(saved: ReviewedText): void }>()

/** Returns whether the user has edited this text away, so that Undo may have led back to it. */
export function wasEditedAway(root: string, rel: string, text: string): boolean {
  return trail?.key === pageWriteKey(root, rel) && trail.left.some((page) => page.text === text)
}

/**
 * Records that the user's `text` was written over `content`, in place of `markUserEdited`: the assistant's changes that
 * the user did not touch stay pending. Call it inside the save's job of the page's queue, and before the view takes
 * `text` as its content. `merged` holds edits that were never written as they stood. `returnedTo` is the last earlier
 * text to which the user has gone back since the save before, and may have typed on from there.
 */
export async function recordUserSave(
  root: string,
  rel: string,
  content: string,
  text: string,
  { merged, returnedTo }: { merged: MergedEdits | null; returnedTo: string | null },
): Promise<void> {
  const key = pageWriteKey(root, rel)
  let snapshot = await readSnapshot(root, rel)
  const left = trail?.key === key && trail.text === content ? trail.left : []
  trail = { key, text, left: [{ text: content, snapshot }, ...left].slice(0, LONGEST_TRAIL) }
  for (const edit of merged?.edits ?? [])
    snapshot = afterUserEdit({ text: edit.base, snapshot }, edit.text, rel).snapshot
  const known = left.find((page) => page.text === returnedTo)
  const saved = afterUserEdit(known ?? { text: merged?.text ?? content, snapshot }, text, rel)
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
    trail = null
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
