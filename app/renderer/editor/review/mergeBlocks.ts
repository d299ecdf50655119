// Merges two versions of a page that were made from the same one, block by block: the user's, and the one that somebody
// else wrote meanwhile. A block is a top-level node of the editor's document, or what a list, a table or a quote holds.
//
// The review is such a merge too. The assistant made the stored page out of the snapshot, so the snapshot is the version
// in which all of that is undone; merged with what the user has typed since, it is the page without the assistant's work.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { type ChangeKind, groupChanges } from '../../wiki/review/blockChanges.ts'
import { mergeLists, type Versions } from '../../wiki/review/mergeLists.ts'
import { comparedBlock, textOf } from './blockTexts.ts'
import { lostBlocks } from './lostBlocks.ts'
import { type MergeKind, mergeConflict } from './mergeConflict.ts'

export type Blocks = readonly EditorNode[]

export interface LiveReviewChange {
  id: string
  kind: ChangeKind
  /** The index in the snapshot's blocks. */
  snapIndex: number
  /** The index in the current blocks; for a removed block, the one before which it would go back. */
  curIndex: number
  /** Absent for an added block. */
  oldNode?: EditorNode
  /** Absent for a removed block. */
  newNode?: EditorNode
}

export function liveReviewChanges(snapshot: Blocks, current: Blocks): LiveReviewChange[] {
  return groupChanges(snapshot.map(comparedBlock), current.map(comparedBlock)).map(
    ({ id, kind, snapshotIndex, anchorIndex }) => ({
      id,
      kind,
      snapIndex: snapshotIndex,
      curIndex: anchorIndex,
      ...(kind !== 'added' && { oldNode: snapshot[snapshotIndex] }),
      ...(kind !== 'removed' && { newNode: current[anchorIndex] }),
    }),
  )
}

/**
 * Returns the snapshot with one change taken in. It stays a snapshot of the stored page `base`: edits that are
 * not saved yet reach it with their save, which would otherwise take them for blocks that the assistant removed.
 */
export function applyLiveChange(snapshot: Blocks, base: Blocks, current: Blocks, kept: LiveReviewChange): EditorNode[] {
  const merged = mergeReviewBlocks(base, current, snapshot)
  merged.splice(kept.snapIndex, kept.oldNode ? 1 : 0, ...(kept.newNode ? [kept.newNode] : []))
  return mergeReviewBlocks(current, base, merged)
}

/**
 * `base` is the page as it is stored, `ours` what the user has made of it, and `theirs` the snapshot. The result is
 * `ours` without the assistant's changes.
 *
 * Editing a block that the assistant changed accepts the change, unless the user's words would be lost with it.
 */
export function mergeReviewBlocks(base: Blocks, ours: Blocks, theirs: Blocks): EditorNode[] {
  return mergeBlocks({ base, ours, theirs }, 'review')
}

/** `mustStay` holds blocks of `theirs` that stand in the result whatever the user has written. */
function mergeBlocks(
  versions: Versions<Blocks>,
  kind: MergeKind,
  mustStay: ReadonlySet<EditorNode> = new Set(),
): EditorNode[] {
  const isReview = kind === 'review'
  const conflicts: Array<Versions<Blocks>> = []
  const settled: EditorNode[] = []
  const merged = mergeLists(versions, {
    textOf,
    // A module's new state is no edit, but going back on it would show as a change of the assistant.
    unchanged: ({ base, ours, theirs }) =>
      isReview || JSON.stringify(theirs) === JSON.stringify(base) ? ours : theirs,
    conflict(range) {
      const blocks = mergeConflict(range, kind, (content) => mergeBlocks(content, kind), mustStay)
      conflicts.push(range)
      settled.push(...blocks)
      return blocks
    },
    // Otherwise, what the user puts back beside another edit would appear twice.
    joinsNeighbours: isReview,
    isReview,
  })
  const lost = mustStay.size === 0 ? lostBlocks(settled, conflicts) : new Set<EditorNode>()
  return lost.size === 0 ? (merged ?? []) : mergeBlocks(versions, kind, lost)
}
