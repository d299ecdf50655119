// Finds for the blocks of one version of a page what became of them in another.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { counterparts, diffRuns } from '../../wiki/review/sequenceDiff.ts'
import { sharedEnds } from './sharedEnds.ts'

type Blocks = readonly EditorNode[]
type TextOf = (node: EditorNode) => string

/** For each old block the index of the new one. Undefined for a block that was removed or written anew. */
export type Partners = ReadonlyArray<number | undefined>

const LEAST_LIKENESS = 0.5
const MOST_COMPARED = 10_000
const LIST_ITEMS = new Set(['listItem', 'taskItem'])
const OTHER_CONTAINERS = new Set(['blockquote', 'wikiContainer', 'table', 'tableRow', 'tableHeader', 'tableCell'])

export function isContainer({ type }: EditorNode): boolean {
  return isListNodeType(type) || OTHER_CONTAINERS.has(type)
}

export function isListItem({ type }: EditorNode): boolean {
  return LIST_ITEMS.has(type)
}

/** Containers of one kind can be merged. */
export function kindOf(node: EditorNode): string {
  if (!isListNodeType(node.type)) return `${node.type} ${node.attrs?.name ?? ''}`
  return isListItem(node) ? 'item' : 'list'
}

/** The blocks that hold no others, in the order of the page. */
export function leavesOf(blocks: Blocks): EditorNode[] {
  return blocks.flatMap((block) => (isContainer(block) ? leavesOf(block.content ?? []) : [block]))
}

/** An equal leaf is found wherever it has moved, a changed one among those that took its place. */
export function leafPartners(old: Blocks, now: Blocks, textOf: TextOf): Partners {
  const [oldTexts, nowTexts] = [old.map(textOf), now.map(textOf)]
  const partners = counterparts(oldTexts, nowTexts)
  const runs = diffRuns(oldTexts, nowTexts)
  const free = new Set(runs.flatMap(({ bFrom, bTo }) => range(bFrom, bTo)))

  const movable = new Map([...free].flatMap((place) => (now[place]?.content ? [[nowTexts[place], place]] : [])))
  for (const index of runs.flatMap(({ from, to }) => range(from, to))) {
    partners[index] = movable.get(oldTexts[index])
    movable.delete(oldTexts[index])
    free.delete(partners[index] ?? -1)
  }

  for (const { from, to, bFrom, bTo } of runs) {
    // In a long text that was written anew, only the leaf at the same place is compared.
    const isLong = (to - from) * (bTo - bFrom) > MOST_COMPARED
    const pairs = range(from, to).flatMap((index) =>
      (isLong ? [bFrom + index - from] : range(bFrom, bTo)).map((place) => {
        const likeness = partners[index] === undefined && free.has(place) ? likenessOf(old[index], now[place]) : 0
        return { index, place, likeness }
      }),
    )
    const alike = pairs.filter(({ likeness }) => likeness >= LEAST_LIKENESS)
    for (const { index, place } of alike.sort((a, b) => b.likeness - a.likeness)) {
      if (partners[index] === undefined && free.delete(place)) partners[index] = place
    }
  }
  return partners
}

/**
 * An equal container, or else the one of its kind that holds most of its leaves. Where none does, a row goes with the
 * most similar one, and a list, a table or a quote with the one in its place.
 */
export function containerPartners(old: Blocks, now: Blocks, textOf: TextOf): Partners {
  const inPlace = counterparts(old.map(textOf), now.map(textOf))
  const isEqual = (block: EditorNode, other?: EditorNode) => other !== undefined && textOf(block) === textOf(other)
  const partners = old.map((block, index) => (isEqual(block, now[inPlace[index] ?? -1]) ? inPlace[index] : undefined))
  const taken = new Set(partners)

  function pair(choose: (block: EditorNode, isFree: (place: number) => boolean, index: number) => number | undefined) {
    for (const [index, block] of old.entries()) {
      if (partners[index] !== undefined || !isContainer(block)) continue
      const isFree = (place: number) =>
        !taken.has(place) && now[place] !== undefined && kindOf(now[place]) === kindOf(block)
      const place = choose(block, isFree, index)
      if (place === undefined || !isFree(place)) continue
      partners[index] = place
      taken.add(place)
    }
  }

  const wordsIn = (block: EditorNode) =>
    isContainer(block) ? new Set(leavesOf([block]).flatMap((leaf) => (leaf.content ? textOf(leaf) : []))) : []
  const holders = new Map<string, number[]>()
  for (const [place, block] of now.entries()) {
    for (const text of wordsIn(block)) holders.set(text, [...(holders.get(text) ?? []), place])
  }
  pair((block, isFree) => mostFrequent([...wordsIn(block)].flatMap((text) => holders.get(text) ?? []).filter(isFree)))
  pair((block, isFree, index) => {
    if (block.type !== 'tableRow') return isListItem(block) ? undefined : inPlace[index]
    const cells = leavesOf([block])
    const isLike = (other: EditorNode) => cells.some((cell) => areAlike(cell, other))
    return mostFrequent(
      [...now.entries()].flatMap(([place, row]) =>
        isFree(place)
          ? leavesOf([row])
              .filter(isLike)
              .map(() => place)
          : [],
      ),
    )
  })
  return partners
}

/** The first of them when there are several. */
function mostFrequent(numbers: readonly number[]): number | undefined {
  const groups = [...Map.groupBy(numbers, (number) => number).values()]
  return groups.sort((a, b) => b.length - a.length)[0]?.[0]
}

/** Whether one may be the edited version of the other. */
export function areAlike(leaf: EditorNode | undefined, other: EditorNode | undefined): boolean {
  return likenessOf(leaf, other) >= LEAST_LIKENESS
}

/** The share of the shorter text that stands at the two ends of the other: typing leaves these alone. */
function likenessOf(leaf: EditorNode | undefined, other: EditorNode | undefined): number {
  const [a, b] = [wordsOf(leaf), wordsOf(other)]
  const shorter = Math.min(a.length, b.length)
  const { start, end } = sharedEnds(a, b)
  return shorter > 0 ? (start + end) / shorter : 0
}

function wordsOf(leaf: EditorNode | undefined): string {
  return (leaf?.content ?? []).map(({ text, attrs }) => text ?? JSON.stringify(attrs)).join('')
}

function range(from: number, to: number): number[] {
  return Array.from({ length: to - from }, (_, index) => from + index)
}
