// Keeps the user's own edits out of a review: they are carried into the snapshot, so that only the assistant's changes
// are left as differences. A block is a top-level node of the editor's document.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { type ChangeKind, canonicalNodeJson, differenceOf, groupChanges } from '../../wiki/review/blockChanges.ts'
import { citableBlocksIn } from '../../wiki/review/carryBlockIds.ts'
import type { PageBlock } from '../../wiki/review/pageBlocks.ts'
import { counterparts, type DiffRun, diffRuns } from '../../wiki/review/sequenceDiff.ts'
import { isContainer, kindOf, leavesOf } from './blockPartners.ts'
import { mergeContainers } from './mergeContainers.ts'
import type { Versions } from './tableColumns.ts'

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

/** A block that the assistant removed, and the index of the base block before which it stood. */
interface RemovedBlock {
  block: EditorNode
  gap: number
}

const comparedBlocks = new WeakMap<EditorNode, PageBlock>()
const statelessNodes = new WeakMap<EditorNode, EditorNode>()

export function liveReviewChanges(snapshot: Blocks, current: Blocks): LiveReviewChange[] {
  return groupChanges(snapshot.map(compared), current.map(compared)).map(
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

/** `changes` are in the order of the page. Half of a change, without one of its blocks, can be undone too. */
function withChangesUndone(current: Blocks, changes: readonly LiveReviewChange[]): EditorNode[] {
  const blocks = [...current]
  for (const { curIndex, oldNode, newNode } of changes.toReversed()) {
    blocks.splice(curIndex, newNode ? 1 : 0, ...(oldNode ? [oldNode] : []))
  }
  return blocks
}

/**
 * The snapshot with one change of `current` taken in. It stays a snapshot of the stored page `base`: edits that are
 * not saved yet reach it with their save, which would otherwise take them for blocks that the assistant removed.
 */
export function applyLiveChange(snapshot: Blocks, base: Blocks, current: Blocks, kept: LiveReviewChange): EditorNode[] {
  const keptInBase = kept.newNode && counterparts(current.map(textOf), base.map(textOf))[kept.curIndex]
  const others = liveReviewChanges(snapshot, base).map((change) => ({
    ...change,
    oldNode: change.oldNode === kept.oldNode ? undefined : change.oldNode,
    newNode: change.curIndex === keptInBase ? undefined : change.newNode,
  }))
  return withChangesUndone(base, others)
}

/**
 * `base` is the page as it is stored, `ours` what the user has made of it, and `theirs` the snapshot. The result is
 * `ours` with every change of the assistant undone that the user has not touched.
 *
 * Conflicts are settled change by change: editing one block leaves the changes next to it pending. Blocks that no
 * one changed come from `ours`, with their present block ids.
 *
 * Editing a block that the assistant changed accepts the change. With `offersReplaced`, the block's old version stays
 * on offer, as a block that was removed.
 */
export function mergeReviewBlocks(base: Blocks, ours: Blocks, theirs: Blocks, offersReplaced = false): EditorNode[] {
  const merged = { base: [...base], ours: [...ours], theirs: [...theirs] }
  for (const conflict of containersInConflict(base, ours, theirs).toReversed()) {
    const blocks = {
      base: base.slice(...conflict.base),
      ours: ours.slice(...conflict.ours),
      theirs: theirs.slice(...conflict.theirs),
    }
    const settled = mergeContainers(blocks, {
      textOf,
      mergeContent: (content) => mergeReviewBlocks(content.base, content.ours, content.theirs, offersReplaced),
      into: 'theirs',
    })
    for (const side of ['base', 'ours', 'theirs'] as const) {
      const [from, to] = conflict[side]
      merged[side].splice(from, to - from, ...settled[side])
    }
  }
  return mergeReviewed(merged.base, merged.ours, merged.theirs, offersReplaced)
}

function mergeReviewed(base: Blocks, ours: Blocks, theirs: Blocks, offersReplaced: boolean): EditorNode[] {
  const pending = liveReviewChanges(theirs, base)
  // If the user has only undone changes, the others are simply undone as well. Where blocks are alike or were moved,
  // the texts would not tell the places of several undos.
  const left = liveReviewChanges(theirs, ours)
  if (areAmong(left, pending)) return withChangesUndone(ours, left)

  // By base index: what the snapshot has in place of a block, and what it has before it.
  const oldVersions = new Map<number, EditorNode[]>()
  const removedAt = new Map<number, RemovedBlock[]>()
  for (const { oldNode, newNode, curIndex } of pending) {
    if (newNode) oldVersions.set(curIndex, oldNode ? [oldNode] : [])
    else if (oldNode) removedAt.set(curIndex, [...(removedAt.get(curIndex) ?? []), { block: oldNode, gap: curIndex }])
  }

  const edits = new Map(runsBetween(base, ours).map((edit) => [edit.from, edit]))
  const merged: EditorNode[] = []
  let shift = 0
  for (let index = 0; index <= base.length; index++) {
    const edit = edits.get(index)
    if (edit) {
      const gaps = Array.from({ length: edit.to - edit.from + 1 }, (_, k) => edit.from + k)
      const replacedAt = (gap: number) => (offersReplaced && gap < edit.to && oldVersions.get(gap)) || []
      const removed = gaps.flatMap((gap) => [
        ...(removedAt.get(gap) ?? []),
        ...replacedAt(gap).map((block) => ({ block, gap })),
      ])
      merged.push(...mergeEdit(edit, ours.slice(edit.bFrom, edit.bTo), removed))
      index = edit.to
      shift = edit.bTo - edit.to
    } else {
      for (const { block } of removedAt.get(index) ?? []) merged.push(block)
    }
    const untouched = ours[index + shift]
    if (untouched) merged.push(...(oldVersions.get(index) ?? [untouched]))
  }
  return merged
}

/**
 * `ours` and `theirs` were both made from `base`. The result is `theirs` with the user's edits. Of a block that both
 * changed, both versions stay, the user's first: the user may be in the middle of a sentence there.
 */
export function mergeRewrittenBlocks(base: Blocks, ours: Blocks, theirs: Blocks): EditorNode[] {
  const merged = mergeContainers(
    { base, ours, theirs },
    {
      textOf,
      mergeContent: (content) => mergeRewrittenBlocks(content.base, content.ours, content.theirs),
      into: 'both',
    },
  )
  return mergeRewritten(merged.base, merged.ours, merged.theirs)
}

function mergeRewritten(base: Blocks, ours: Blocks, theirs: Blocks): EditorNode[] {
  const rewrites = runsBetween(base, theirs)
  /** Returns the user's new blocks, without those that `theirs` has in the same place too. */
  function newBlocks({ from, to, bFrom, bTo }: DiffRun): Blocks {
    const beside = rewrites.filter((run) => run.from <= to && from <= run.to)
    const theirTexts = beside.flatMap((run) => theirs.slice(run.bFrom, run.bTo).map(textOf))
    return ours.slice(bFrom, bTo).filter((block) => {
      const index = theirTexts.indexOf(textOf(block))
      return index < 0 || !theirTexts.splice(index, 1)
    })
  }

  function placeInTheirs(index: number): number {
    const run = rewrites.findLast(({ from }) => from <= index)
    if (!run) return index
    return index < run.to ? Math.min(run.bFrom + index - run.from, run.bTo) : run.bTo + index - run.to
  }

  const written: EditorNode[][] = Array.from({ length: theirs.length + 1 }, () => [])
  const replaced = new Set<number>()
  for (const edit of runsBetween(base, ours)) {
    const { from, to } = edit
    written[placeInTheirs(from)]?.push(...newBlocks(edit))
    for (let index = from; index < to; index++) {
      if (!rewrites.some((run) => run.from <= index && index < run.to)) replaced.add(placeInTheirs(index))
    }
  }
  const ourIds = new Set(
    written
      .flat()
      .flatMap(citableBlocksIn)
      .flatMap(({ attrs }) => attrs?.blockId ?? []),
  )
  const current = withOurModuleStates(base, ours, theirs).map((block) => withoutBlockIds(block, ourIds))
  const kept = current.filter((_, place) => !replaced.has(place))
  const known = textsOfBoth(base, kept)
  return written.flatMap((blocks, place) => {
    const newBlocks = blocks.flatMap((block) => withoutItems(block, known))
    return replaced.has(place) ? newBlocks : newBlocks.concat(current[place] ?? [])
  })
}

function textsOfBoth(some: Blocks, others: Blocks): Set<string> {
  const [texts, otherTexts] = [some, others].map((blocks) => new Set(leavesOf(blocks).map(textOf)))
  return texts && otherTexts ? texts.intersection(otherTexts) : new Set()
}

/**
 * Of a list that `theirs` has moved, or made a table of, only the user's new items are left: the others stand there.
 * Returns nothing when all do.
 */
function withoutItems(block: EditorNode, known: ReadonlySet<string>): Blocks {
  if (kindOf(block) !== 'list') return [block]
  const content = block.content?.filter((item) => !leavesOf([item]).every((leaf) => known.has(textOf(leaf)))) ?? []
  return content.length > 0 ? [{ ...block, content }] : []
}

/** Takes these ids off the node: where both versions of a block stay, a citation can lead to only one of them. */
function withoutBlockIds(node: EditorNode, ids: ReadonlySet<unknown>): EditorNode {
  if (ids.size === 0) return node
  if (ids.has(node.attrs?.blockId)) return { ...node, attrs: { ...node.attrs, blockId: null } }
  return isListNodeType(node.type) ? { ...node, content: node.content?.map((c) => withoutBlockIds(c, ids)) } : node
}

/** A state that was set since `base` is no edit, but going back on it would show as a change of the assistant. */
function withOurModuleStates(base: Blocks, ours: Blocks, theirs: Blocks): Blocks {
  const [inOurs, inTheirs] = [ours, theirs].map((side) => counterparts(base.map(textOf), side.map(textOf)))
  const blocks = [...theirs]
  for (const [index, old] of base.entries()) {
    const place = inTheirs?.[index] ?? -1
    const [our, their] = [ours[inOurs?.[index] ?? -1], theirs[place]]
    const hasNewState = our && textOf(our) === textOf(old) && compared(our).text !== compared(old).text
    if (hasNewState && their && compared(their).text === compared(old).text) blocks[place] = our
  }
  return blocks
}

/**
 * What the user wrote in one place, and between it the blocks that the assistant removed there. One that the user has
 * put back is there once. One in whose very place the user wrote a new block gives way to that.
 */
function mergeEdit(edit: DiffRun, written: Blocks, removed: readonly RemovedBlock[]): EditorNode[] {
  const merged: EditorNode[] = []
  let next = 0
  let putBack = 0
  function takeWrittenUpTo(end: number): void {
    merged.push(...written.slice(next, end))
    next = Math.max(next, end)
  }

  const removedBlocks = removed.map(({ block }) => block)
  for (const { from, to, bFrom, bTo } of runsBetween(removedBlocks, written)) {
    putBack += bFrom - next
    takeWrittenUpTo(bFrom)
    // An empty line does not count: the editor leaves one at the caret when it removes the paragraph there.
    const writtenHere = written.slice(bFrom, bTo).filter((block) => block.type !== 'paragraph' || block.content?.length)
    const givingWay = edit.from === edit.to ? writtenHere.length : 0
    for (const { block, gap } of removed.slice(from + givingWay, to)) {
      takeWrittenUpTo(gap === edit.to && writtenHere.length > 0 ? bTo : Math.min(bTo, putBack + gap - edit.from))
      merged.push(block)
    }
    takeWrittenUpTo(bTo)
  }
  takeWrittenUpTo(written.length)
  return merged
}

/**
 * The ranges in which both sides changed the same lists, tables or quotes. The live review asks at every key, and most
 * keys are typed elsewhere.
 */
function containersInConflict(base: Blocks, ours: Blocks, theirs: Blocks): Array<Versions<[number, number]>> {
  const [ourRuns, theirRuns] = [runsBetween(base, ours), runsBetween(base, theirs)]
  const joined: Array<{ from: number; to: number }> = []
  for (const { from, to } of [...ourRuns, ...theirRuns].sort((a, b) => a.from - b.from)) {
    const last = joined.at(-1)
    if (last && from < last.to) last.to = Math.max(last.to, to)
    else joined.push({ from, to })
  }

  return joined.flatMap(({ from, to }) => {
    const isChanged = (runs: DiffRun[]) => runs.some((run) => run.from < to && from < run.to)
    if (!isChanged(ourRuns) || !isChanged(theirRuns) || !base.slice(from, to).some(isContainer)) return []
    const rangeAfter = (runs: DiffRun[]): [number, number] => {
      const [before, last] = [runs.findLast((run) => run.to <= from), runs.findLast((run) => run.from < to)]
      return [from + (before ? before.bTo - before.to : 0), to + (last ? last.bTo - last.to : 0)]
    }
    return [{ base: [from, to], ours: rangeAfter(ourRuns), theirs: rangeAfter(theirRuns) }]
  })
}

function areAmong(some: readonly LiveReviewChange[], all: readonly LiveReviewChange[]): boolean {
  const others = all.map(({ id }) => differenceOf(id))
  return some.every(({ id }) => {
    const index = others.indexOf(differenceOf(id))
    return index >= 0 && others.splice(index, 1)
  })
}

function runsBetween(oldBlocks: Blocks, newBlocks: Blocks): DiffRun[] {
  return diffRuns(oldBlocks.map(textOf), newBlocks.map(textOf))
}

/**
 * The text by which the user's edits are recognised. A module sets its state by itself, and must not pass its own
 * review that way.
 */
function textOf(block: EditorNode): string {
  const stateless = statelessNodes.get(block) ?? withoutModuleState(block)
  statelessNodes.set(block, stateless)
  return compared(stateless).text
}

/** Returns the same node when it holds no module. */
function withoutModuleState(node: EditorNode): EditorNode {
  if (node.type === 'interactiveModule') return { ...node, attrs: { ...node.attrs, state: {} } }
  const content = node.content?.map(withoutModuleState)
  return content?.some((child, index) => child !== node.content?.[index]) ? { ...node, content } : node
}

/** A block that a key left alone is the same object as before, so only the edited one is written out again. */
function compared(node: EditorNode): PageBlock {
  let block = comparedBlocks.get(node)
  if (!block) {
    block = { kind: 'paragraph', text: canonicalNodeJson(node), before: '' }
    comparedBlocks.set(node, block)
  }
  return block
}
