// Merges two lists that were made from the same one: lines of a text, or blocks of a page. Where the two changed
// different items, both changes go in as they are, so that nothing can be lost or doubled, whatever the items are.

import { type DiffRun, diffRuns } from './sequenceDiff.ts'

/** `ours` and `theirs` were both made from `base`. */
export interface Versions<T> {
  base: T
  ours: T
  theirs: T
}

export interface ListMerge<Item> {
  /** Returns the text by which items are compared. */
  textOf(item: Item): string
  /** Returns the version to keep of an item that neither side changed. */
  unchanged(versions: Versions<Item>): Item
  /** Merges a range that both sides changed. Null gives up the whole merge. */
  conflict(versions: Versions<readonly Item[]>): readonly Item[] | null
  /** Changes of neighbouring items count as changes of the same range. */
  joinsNeighbours?: boolean
  /**
   * True for a review, in which `base` was made from `theirs`. Of several equal items, the merge then takes the same
   * ones for changed as the review's cards do.
   */
  isReview?: boolean
}

type Side = 'ours' | 'theirs'
type Change = DiffRun & { side: Side }

export function mergeLists<Item>(
  { base, ours, theirs }: Versions<readonly Item[]>,
  merge: ListMerge<Item>,
): Item[] | null {
  const { textOf, unchanged, conflict, joinsNeighbours = false } = merge
  const texts = { base: base.map(textOf), ours: ours.map(textOf), theirs: theirs.map(textOf) }
  const changes = changesApart(texts, merge)

  const merged: Item[] = []
  const next = { base: 0, ours: 0, theirs: 0 }
  function takeUnchangedUpTo(end: number): void {
    for (; next.base < end; next.base++) {
      const versions = { base: base[next.base], ours: ours[next.ours++], theirs: theirs[next.theirs++] }
      merged.push(unchanged(versions as Versions<Item>))
    }
  }

  while (changes.length > 0) {
    const touching = takeTouching(changes, joinsNeighbours)
    const [from, to] = [touching[0]?.from ?? 0, Math.max(...touching.map((run) => run.to))]
    takeUnchangedUpTo(from)
    function changed(side: Side, items: readonly Item[]): readonly Item[] {
      const added = touching.map((run) => (run.side === side ? run.bTo - run.bFrom - (run.to - run.from) : 0))
      const start = next[side]
      next[side] += to - from + added.reduce((sum, count) => sum + count, 0)
      return items.slice(start, next[side])
    }
    const range = { base: base.slice(from, to), ours: changed('ours', ours), theirs: changed('theirs', theirs) }
    next.base = to
    const sides = new Set(touching.map(({ side }) => side))
    const [side = 'ours'] = sides
    const items = sides.size === 1 ? range[side] : conflict(range)
    if (!items) return null
    merged.push(...items)
  }
  takeUnchangedUpTo(base.length)
  return merged
}

/**
 * Returns the changes of both sides. Those that touch are looked for from the other end too, which may find them apart:
 * of two equal items next to each other, nobody can tell which one was removed.
 */
function changesApart(
  texts: Versions<readonly string[]>,
  { joinsNeighbours = false, isReview = false }: Pick<ListMerge<unknown>, 'joinsNeighbours' | 'isReview'>,
): Change[] {
  const diff = isReview ? diffRunsToOlder : diffRuns
  const [ours, theirs] = [changesOf(texts, 'ours', diff), changesOf(texts, 'theirs', diff)]
  const inOrder = (...changes: Change[][]) => changes.flat().sort((a, b) => a.from - b.from || a.to - b.to)
  const first = inOrder(ours, theirs)
  if (isReview || areApart(first, joinsNeighbours)) return first
  const [ourOthers, theirOthers] = [
    changesOf(texts, 'ours', diffRunsFromEnd),
    changesOf(texts, 'theirs', diffRunsFromEnd),
  ]
  const others = [inOrder(ours, theirOthers), inOrder(ourOthers, theirs)]
  return others.find((changes) => areApart(changes, joinsNeighbours) && !removeTheSame(changes, texts.base)) ?? first
}

function changesOf(texts: Versions<readonly string[]>, side: Side, diff: typeof diffRuns): Change[] {
  return diff(texts.base, texts[side]).map((run) => ({ ...run, side }))
}

function areApart(changes: readonly Change[], joinsNeighbours: boolean): boolean {
  const left = [...changes]
  while (left.length > 0)
    if (new Set(takeTouching(left, joinsNeighbours).map(({ side }) => side)).size > 1) return false
  return true
}

/** Both sides may have removed the very same one of several equal items. Then the others have to stay. */
function removeTheSame(changes: readonly Change[], texts: readonly string[]): boolean {
  const removedBy = (side: Side) =>
    new Set(changes.flatMap((change) => (change.side === side ? texts.slice(change.from, change.to) : [])))
  return !removedBy('ours').isDisjointFrom(removedBy('theirs'))
}

function diffRunsToOlder(items: readonly string[], olderItems: readonly string[]): DiffRun[] {
  return diffRuns(olderItems, items).map(({ from, to, bFrom, bTo }) => ({ from: bFrom, to: bTo, bFrom: from, bTo: to }))
}

function diffRunsFromEnd(oldItems: readonly string[], newItems: readonly string[]): DiffRun[] {
  const [count, newCount] = [oldItems.length, newItems.length]
  return diffRuns(oldItems.toReversed(), newItems.toReversed())
    .map(({ from, to, bFrom, bTo }) => ({
      from: count - to,
      to: count - from,
      bFrom: newCount - bTo,
      bTo: newCount - bFrom,
    }))
    .reverse()
}

/** Takes the first change off the list, with all that reach into it. */
function takeTouching<Run extends DiffRun>(runs: Run[], joinsNeighbours: boolean): Run[] {
  const from = runs[0]?.from ?? 0
  let end = from
  const index = runs.findIndex((run) => {
    const isInSamePlace = run.to === from
    const isApart = joinsNeighbours ? run.from > end : run.from >= end && run !== runs[0] && !isInSamePlace
    end = Math.max(end, run.to)
    return isApart
  })
  return runs.splice(0, index < 0 ? runs.length : index)
}
