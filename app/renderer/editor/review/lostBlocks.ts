// Finds blocks that a merge has lost. When the user moves, splits or joins paragraphs, a block of the other side can look
// like one that the user deleted or wrote as well. Only the count of all words shows that it is neither.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { wordCountsOf } from '../../wiki/review/blockPartners.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'

type Blocks = readonly EditorNode[]
type Counts = ReadonlyMap<string, number>

/**
 * `merged` is what became of the ranges that both sides changed. Returns the blocks of `theirs` with the words that it
 * lacks, except those that the user deleted.
 */
export function lostBlocks(merged: Blocks, ranges: ReadonlyArray<Versions<Blocks>>): ReadonlySet<EditorNode> {
  const theirs = ranges.flatMap((range) => range.theirs)
  const deleted = missingWords(
    countsIn(ranges.flatMap(({ base }) => base)),
    countsIn(ranges.flatMap(({ ours }) => ours)),
  )
  const wanted = missingWords(countsIn(theirs), deleted)
  const missing = missingWords(wanted, countsIn(merged))
  const lost = new Set<EditorNode>()
  if (missing.size === 0) return lost

  const present = new Set(merged)
  const candidates = theirs
    .filter((block) => !present.has(block))
    .map((block) => ({ block, share: missingShare(block, missing) }))
    .sort((a, b) => b.share - a.share)
  for (const { block } of candidates) {
    if (missingShare(block, missing) === 0) continue
    lost.add(block)
    for (const [word, count] of wordCountsOf(block)) missing.set(word, (missing.get(word) ?? 0) - count)
  }
  return lost
}

/** Returns how many of each wanted word were not found. */
export function missingWords(wanted: Counts, found: Counts): Map<string, number> {
  const missing = new Map<string, number>()
  for (const [word, count] of wanted) {
    const more = count - (found.get(word) ?? 0)
    if (more > 0) missing.set(word, more)
  }
  return missing
}

export function countsIn(blocks: Blocks): Map<string, number> {
  const counts = new Map<string, number>()
  for (const block of blocks) {
    for (const [word, count] of wordCountsOf(block)) counts.set(word, (counts.get(word) ?? 0) + count)
  }
  return counts
}

export function totalOf(counts: Counts): number {
  return counts.values().reduce((sum, count) => sum + count, 0)
}

/** Returns which part of the block's words is missing. */
function missingShare(block: EditorNode, missing: Counts): number {
  const counts = wordCountsOf(block)
  const total = totalOf(counts)
  return total === 0 ? 0 : 1 - totalOf(missingWords(counts, missing)) / total
}
