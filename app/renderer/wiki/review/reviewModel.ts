// The assistant rewrites whole files; the user reviews them block by block. Keeping a change takes it into the
// snapshot, undoing it takes it out of the page. Block ids and the style of line breaks never count as changes.

import { BLOCK_ID_TAIL } from '@quillmere/core/wikiMarkup.ts'
import { blockIdTexts, isParagraphLine, stripBlockId } from '../format/blockIds.ts'
import { toNativeTopicDoc } from '../format/topicDocSchema.ts'
import { canonicalNodeJson, groupChanges, type ReviewChange } from './blockChanges.ts'
import { nodeWithCarriedIds, textWithCarriedIds } from './carryBlockIds.ts'
import { joinBlocks, nodeOfBlock, type PageBlock, type PageBlocks, splitBlocks, splitNative } from './pageBlocks.ts'

export type { ReviewChange }

interface ReviewPair {
  snapshot: PageBlocks
  current: PageBlocks
  changes: ReviewChange[]
}

/** Includes changes of the frontmatter. `oldText` and `newText` are the texts by which the blocks are compared. */
export function reviewChangesBetween(snapshot: string, current: string): ReviewChange[] {
  return splitReviewPair(snapshot, current).changes
}

/** Returns the new snapshot; the old one when there is no such change. */
export function acceptReviewChange(snapshot: string, current: string, changeId: string): string {
  const pair = splitReviewPair(snapshot, current)
  const change = pair.changes.find(({ id }) => id === changeId)
  if (!change) return snapshot
  const kept = change.kind === 'removed' ? undefined : pair.current.blocks[change.anchorIndex]
  const page = editBlocks(pair.snapshot, [
    { index: change.snapshotIndex, takesOut: change.kind !== 'added', block: kept },
  ])
  if (!sameTexts(normalizeReviewBlocks(page.blocks), normalizeReviewBlocks(pair.current.blocks)))
    return joinBlocks(page)
  return pair.current.native && !splitBlocks(current).native ? joinBlocks(pair.current) : current
}

/** Returns the new text of the page; the same text when there is no such change. */
export function revertReviewChange(current: string, snapshot: string, changeId: string): string {
  return revertChanges(current, snapshot, ({ id }) => id === changeId)
}

/** Undoes every change of the body. The page keeps its present header, block ids and materials. */
export function revertAllReviewChanges(current: string, snapshot: string): string {
  return revertChanges(current, snapshot, ({ isFrontmatter }) => !isFrontmatter)
}

function revertChanges(current: string, snapshot: string, isChosen: (change: ReviewChange) => boolean): string {
  const pair = splitReviewPair(snapshot, current)
  const edits = pair.changes.filter(isChosen).map(({ kind, anchorIndex, snapshotIndex }): BlockEdit => {
    const oldBlock = kind === 'added' ? undefined : pair.snapshot.blocks[snapshotIndex]
    const present = kind === 'removed' ? undefined : pair.current.blocks[anchorIndex]
    const block = oldBlock && present ? withCarriedIds(oldBlock, present, snapshot) : oldBlock
    return { index: anchorIndex, takesOut: present !== undefined, block }
  })
  if (edits.length === 0) return current
  const page = editBlocks(pair.current, edits)
  // A native document is more than its blocks: the snapshot's text would bring the old materials back.
  return !page.native && sameTexts(page.blocks, pair.snapshot.blocks) ? snapshot : joinBlocks(page)
}

function withCarriedIds(oldBlock: PageBlock, present: PageBlock, snapshot: string): PageBlock {
  const isKnown = (id: string) => snapshot.includes(`^${id}`) || snapshot.includes(`"blockId": "${id}"`)
  if (oldBlock.kind === 'node' && present.kind === 'node') {
    const node = nodeWithCarriedIds(nodeOfBlock(oldBlock), nodeOfBlock(present), isKnown)
    return { ...oldBlock, text: JSON.stringify(node) }
  }
  if (oldBlock.kind !== 'paragraph' || present.kind !== 'paragraph') return oldBlock
  return { ...oldBlock, text: textWithCarriedIds(oldBlock.text, present.text, isKnown) }
}

/** When one side is a native document, both are compared as such. */
function splitReviewPair(snapshotText: string, currentText: string): ReviewPair {
  let [snapshot, current] = [splitBlocks(snapshotText), splitBlocks(currentText)]
  if (current.native && !snapshot.native) snapshot = splitNative(toNativeTopicDoc(snapshotText))
  if (snapshot.native && !current.native) current = splitNative(toNativeTopicDoc(currentText))
  const changes = groupChanges(normalizeReviewBlocks(snapshot.blocks), normalizeReviewBlocks(current.blocks))
  return { snapshot, current, changes }
}

/** Returns the same blocks with the texts by which they are compared. */
function normalizeReviewBlocks(blocks: readonly PageBlock[]): PageBlock[] {
  let listIds: ReadonlyMap<string, string> | undefined
  function comparedLine(line: string): string {
    const id = BLOCK_ID_TAIL.exec(line)?.[1]
    if (!id || isParagraphLine(line)) return stripBlockId(line)
    listIds ??= blockIdTexts(joinBlocks({ blocks: blocks.filter(({ kind }) => kind !== 'node'), trailing: '' }))
    return listIds.has(id) ? stripBlockId(line) : line
  }
  return blocks.map((block) => ({
    ...block,
    text:
      block.kind === 'node'
        ? canonicalNodeJson(nodeOfBlock(block))
        : block.text.split(/\r?\n/).map(comparedLine).join('\n'),
  }))
}

function sameTexts(a: readonly PageBlock[], b: readonly PageBlock[]): boolean {
  return a.length === b.length && a.every((block, index) => block.text === b[index]?.text)
}

/** Takes out the block at `index`, puts `block` in there, or both. */
interface BlockEdit {
  index: number
  takesOut: boolean
  block: PageBlock | undefined
}

/** `edits` must be in the order of the page. Their indices are those of `page`, before any edit. */
function editBlocks(page: PageBlocks, edits: readonly BlockEdit[]): PageBlocks {
  const blocks = [...page.blocks]
  const usesCrLf = page.trailing.includes('\r\n') || blocks.some(({ before }) => before.includes('\r\n'))
  const blankLine = usesCrLf ? '\r\n\r\n' : '\n\n'
  for (const { index, takesOut, block } of edits.toReversed()) {
    const before = blocks[index]?.before ?? (index === 0 ? '' : blankLine)
    blocks.splice(index, takesOut ? 1 : 0, ...(block ? [{ ...block, before }] : []))
    // What stands before the first block belongs to the start of the page.
    const [first, second] = blocks
    if (index === 0 && takesOut && first) blocks[0] = { ...first, before }
    if (index === 0 && !takesOut && second) blocks[1] = { ...second, before: blankLine }
  }
  // One line break parts a paragraph from a code block, but not from another paragraph.
  const parted = blocks.map((block, index) => {
    const wouldJoin =
      block.kind === 'paragraph' && blocks[index - 1]?.kind === 'paragraph' && !/\n.*\n/s.test(block.before)
    return wouldJoin ? { ...block, before: blankLine } : block
  })
  return { ...page, blocks: parted }
}
