// The assistant's changes to a page that is open in the editor. They are merged with the user's edits like this:
//
// The stored page is compared with the snapshot, the text that the user last reviewed: each block that differs is a change.
// The page in the editor is compared with the stored page, which tells what the user has edited since.
// A changed block that the user has edited or deleted stays as it is now, and its change counts as reviewed.
// A removed block stays on offer, whatever is written in its place, until the user puts it back or keeps its removal.
// The page in the editor without the changes that are left is the new snapshot.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { type ChangeKind, groupChanges } from './blockChanges.ts'
import { comparedBlock, textOf } from './blockTexts.ts'
import { type DiffRun, diffRuns, equalItems } from './sequenceDiff.ts'

/** The top-level nodes of a page's document. */
export type Blocks = readonly EditorNode[]

export interface LiveReviewChange {
  id: string
  kind: ChangeKind
  /** The index in the snapshot's blocks. */
  snapIndex: number
  /** The index in the current blocks; for a removed block, the one before which it would go back. */
  curIndex: number
  /** Absent for an added block. */
  oldNode?: EditorNode | undefined
  /** Absent for a removed block. */
  newNode?: EditorNode | undefined
}

type Changes = readonly LiveReviewChange[]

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

/** Returns those changes of the stored page `base` that the user's edits leave pending, with their places in `current`. */
export function pendingLiveChanges(changes: Changes, base: Blocks, current: Blocks): LiveReviewChange[] {
  const undone = undoneChanges(changes, base, current)
  const edits = editsBetween(withoutChanges(base, undone), current)
  const places = new Map(equalItems(edits, current.length).map((index, place) => [index, place]))
  let restored = 0
  return changes.flatMap((change) => {
    const index = change.curIndex + restored
    if (undone.includes(change)) {
      if (!change.newNode) restored++
      return []
    }
    const place = places.get(index)
    if (change.newNode) return place === undefined ? [] : { ...change, curIndex: place, newNode: current[place] }
    const edit = edits.find(({ bFrom, bTo }) => bFrom === index || (bFrom < index && index < bTo))
    const placeInEdit = edit && Math.min(edit.from + index - edit.bFrom, edit.to)
    return { ...change, curIndex: placeInEdit ?? place ?? current.length }
  })
}

/** Returns the snapshot `theirs` with the edits by which the user has made `ours` out of the stored page `base`. */
export function mergeReviewBlocks(base: Blocks, ours: Blocks, theirs: Blocks): EditorNode[] {
  return withoutChanges(ours, pendingLiveChanges(liveReviewChanges(theirs, base), base, ours))
}

/** `changes` must be in the order of the page. */
export function withoutChanges(blocks: Blocks, changes: Changes): EditorNode[] {
  const old = [...blocks]
  for (const { curIndex, oldNode, newNode } of changes.toReversed()) {
    old.splice(curIndex, newNode ? 1 : 0, ...(oldNode ? [oldNode] : []))
  }
  return old
}

/**
 * Returns the changes whose old block the user has put back. Another block may read the same, so the stored page must
 * have more in common with the user's once the change is undone there too.
 */
function undoneChanges(changes: Changes, base: Blocks, current: Blocks): Changes {
  function commonWithout(some: Changes): number {
    const edits = editsBetween(withoutChanges(base, some), current)
    return edits.reduce((common, { from, to }) => common - (to - from), current.length)
  }
  /** Tries all at once, then each half: everything may have been rejected. */
  function withUndone(known: Changes, tried: Changes): Changes {
    const all = changes.filter((change) => known.includes(change) || tried.includes(change))
    if (tried.length === 0 || commonWithout(all) === commonWithout(known) + tried.length) return all
    const half = Math.floor(tried.length / 2)
    return half === 0 ? known : withUndone(withUndone(known, tried.slice(0, half)), tried.slice(half))
  }
  const edited = editsBetween(base, current).flatMap(({ from, to }) => current.slice(from, to).map(textOf))
  const texts = new Set(edited)
  return withUndone(
    [],
    changes.filter(({ oldNode }) => oldNode && texts.has(textOf(oldNode))),
  )
}

/** Leads from the user's page to the stored one, as the changes lead there: both take the same one of equal blocks. */
function editsBetween(base: Blocks, current: Blocks): DiffRun[] {
  return diffRuns(current.map(textOf), base.map(textOf))
}
