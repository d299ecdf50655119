// Finds for each top-level node of an edited document the block of the loaded text that it is, or once was.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { SourceBlock } from './pageSource.ts'

export interface ComparedBlock {
  node: EditorNode
  /** The places of the source blocks that are equal to the node, ascending. */
  equals: readonly number[]
}

export interface PlacedBlock<Block extends ComparedBlock> {
  block: Block
  /** The place of the node's source block. No two nodes have the same; a new one has none. */
  origin?: number
  isUnchanged: boolean
}

export function placeBlocks<Block extends ComparedBlock>(
  blocks: readonly Block[],
  sources: readonly SourceBlock[],
): PlacedBlock<Block>[] {
  const placed = blocks.map((block): PlacedBlock<Block> => ({ block, isUnchanged: false }))
  const isTaken = new Uint8Array(sources.length)

  function takeEqual(entry: PlacedBlock<Block> | undefined, place: number | undefined): boolean {
    if (!entry || place === undefined || isTaken[place]) return false
    if (entry.block.equals[firstFrom(entry.block.equals, place)] !== place) return false
    entry.origin = place
    entry.isUnchanged = true
    isTaken[place] = 1
    return true
  }

  // The equal beginnings and ends of both lists come first: blocks that look alike can be spelled differently.
  let head = 0
  while (takeEqual(placed[head], head)) head++
  let tail = 1
  while (placed.length - tail >= head && takeEqual(placed.at(-tail), sources.length - tail)) tail++
  const middle = placed.slice(head, placed.length - tail + 1)

  let expected = head
  for (const entry of middle) {
    const { node, equals } = entry.block
    const next = firstFrom(equals, expected)
    // An empty paragraph is more likely a new one than one that has moved.
    const candidates = node.type === 'paragraph' && !node.content ? [expected] : [equals[next], equals[next - 1]]
    if (candidates.some((place) => takeEqual(entry, place))) expected = (entry.origin ?? 0) + 1
  }

  // A changed block stems from a source block of its type that is missing at about its place.
  expected = head
  for (const entry of middle) {
    for (let place = expected; entry.origin === undefined && place < sources.length && !isTaken[place]; place++) {
      if (sources[place]?.node.type !== entry.block.node.type) continue
      entry.origin = place
      isTaken[place] = 1
    }
    if (entry.origin !== undefined) expected = entry.origin + 1
  }
  return placed
}

/** Returns the index of the first place that is not before `from`. */
function firstFrom(places: readonly number[], from: number): number {
  let low = 0
  for (let high = places.length; low < high; ) {
    const middle = (low + high) >> 1
    if ((places[middle] ?? 0) < from) low = middle + 1
    else high = middle
  }
  return low
}
