// Arranges the regions of the map in rows ("shelves"), with gaps above, between and below them.

import type { Point, Size } from '../mapBoxes.ts'

export const LAYOUT_NODE_GAP = 8
const SHELF_CARD_GAP = 48
const SHELF_GAP = 72
const SHELF_MIN_WIDTH = 1100
/** Gives the whole map about the proportions of a window. */
const SHELF_AREA_FACTOR = 1.8

export interface Card extends Point, Size {}

export interface Shelf {
  top: number
  bottom: number
  right: number
}

/** The free band between two shelves. The first gap has an infinite `top`, the last an infinite `bottom`. */
export interface Gap extends Shelf {
  /** The centre line. */
  y: number
}

/** The topics that each topic is linked with, and the number of links to each. */
export type LinkWeights = ReadonlyMap<string, ReadonlyMap<string, number>>

export const compareIds = (a: string, b: string) => Number(a > b) - Number(a < b)

/**
 * Puts the largest topic that has links first, then always the one with most links to those before it, and last the
 * topics without links, by size.
 */
export function orderClustersByAffinity(
  topics: readonly string[],
  memberCount: (topic: string) => number,
  weights: LinkWeights,
): string[] {
  const bySize = topics.toSorted((a, b) => memberCount(b) - memberCount(a) || compareIds(a, b))
  const scores = new Map(bySize.filter((topic) => weights.has(topic)).map((topic) => [topic, 0]))
  const taken: string[] = []
  while (scores.size > 0) {
    const [next] = scores.entries().reduce((best, entry) => (entry[1] > best[1] ? entry : best))
    taken.push(next)
    scores.delete(next)
    for (const [other, weight] of weights.get(next) ?? []) {
      const score = scores.get(other)
      if (score !== undefined) scores.set(other, score + weight)
    }
  }
  return [...taken, ...bySize.filter((topic) => !weights.has(topic))]
}

/** Sets each card's `x` and `y`. */
export function packShelves(cards: readonly Card[]): Shelf[] {
  const area = cards.reduce((sum, { width, height }) => sum + width * height, 0)
  const shelfWidth = Math.max(SHELF_MIN_WIDTH, Math.sqrt(area * SHELF_AREA_FACTOR))
  const shelves: Shelf[] = []
  let cursor = 0
  for (const card of cards) {
    let shelf = shelves.at(-1)
    if (!shelf || cursor + card.width > shelfWidth) {
      const top = shelf ? shelf.bottom + SHELF_GAP : 0
      shelf = { top, bottom: top, right: 0 }
      shelves.push(shelf)
      cursor = 0
    }
    card.x = cursor
    card.y = shelf.top
    shelf.bottom = Math.max(shelf.bottom, shelf.top + card.height)
    shelf.right = cursor + card.width
    cursor += card.width + SHELF_CARD_GAP
  }
  return shelves
}

/** Returns the gaps from the top down. The gap above shelf k has the index k. */
export function shelfGaps(shelves: readonly Shelf[]): Gap[] {
  const [first] = shelves
  if (!first) return [{ y: 0, top: -Infinity, bottom: Infinity, right: SHELF_MIN_WIDTH }]
  const below = shelves.map(({ bottom, right }, at) => {
    const next = shelves[at + 1]
    const y = bottom + SHELF_GAP / 2
    return { y, top: bottom, bottom: next?.top ?? Infinity, right: Math.max(right, next?.right ?? 0) }
  })
  return [{ y: first.top - SHELF_GAP / 2, top: -Infinity, bottom: first.top, right: first.right }, ...below]
}

/** Returns the y at which a node of this height lies in the gap; null when it does not fit. */
export function gapLine(gap: Gap, height: number): number | null {
  if (liesInGap(gap, gap.y, height)) return gap.y
  if (gap.top === -Infinity) return gap.bottom - height / 2 - LAYOUT_NODE_GAP
  return gap.bottom === Infinity ? gap.top + height / 2 + LAYOUT_NODE_GAP : null
}

export function liesInGap({ top, bottom }: Gap, y: number, height: number): boolean {
  return y - height / 2 >= top && y + height / 2 <= bottom
}
