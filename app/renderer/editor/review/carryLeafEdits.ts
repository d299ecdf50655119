// Lets an edit follow its paragraph when the other side has moved that paragraph: into another list, into a table, or
// elsewhere in the page.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import { blockPartners, haveCommonWords, wordsOfNode } from '../../wiki/review/blockPartners.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { textOf } from './blockTexts.ts'
import { isContainer } from './mergeContainers.ts'
import { mergeWords } from './mergeWords.ts'

type Blocks = readonly EditorNode[]

/**
 * Puts the edits of a paragraph into all three versions, unless both sides changed the same words of it. What is left
 * to merge are the places of the blocks, and the paragraphs in which both did.
 */
export function carryLeafEdits(versions: Versions<Blocks>): Versions<Blocks> {
  const leaves = { base: leavesOf(versions.base), ours: leavesOf(versions.ours), theirs: leavesOf(versions.theirs) }
  const reader = { textOf, wordsOf: wordsOfNode, canBecome: haveCommonWords, findsMoved: true }
  const [inOurs, inTheirs] = [leaves.ours, leaves.theirs].map((side) => blockPartners(leaves.base, side, reader))
  // Cells are left to the merge of their table, which tells them by row and column.
  const cells = new Set(cellLeavesOf(versions.base))
  for (const [index, old] of leaves.base.entries()) {
    const [ourIndex = -1, theirIndex = -1] = [inOurs?.[index], inTheirs?.[index]]
    const [our, their] = [leaves.ours[ourIndex], leaves.theirs[theirIndex]]
    if (!our || !their || cells.has(old)) continue
    const [isOurEdit, isTheirEdit] = [our, their].map((leaf) => textOf(leaf) !== textOf(old))
    if (!isOurEdit && !isTheirEdit) continue
    const edited =
      isOurEdit && isTheirEdit ? withBothEdits({ base: old, ours: our, theirs: their }) : isOurEdit ? our : their
    if (edited?.type !== old.type) continue
    const blockId = our.attrs?.blockId ?? their.attrs?.blockId
    const carried = blockId === edited.attrs?.blockId ? edited : { ...edited, attrs: { ...edited.attrs, blockId } }
    leaves.base[index] = leaves.ours[ourIndex] = leaves.theirs[theirIndex] = carried
  }
  return {
    base: withLeaves(versions.base, leaves.base),
    ours: withLeaves(versions.ours, leaves.ours),
    theirs: withLeaves(versions.theirs, leaves.theirs),
  }
}

/** Returns the paragraph with the edits of both; null when words would be lost unless both versions stay. */
export function withBothEdits(versions: Versions<EditorNode>): EditorNode | null {
  const { base, ours, theirs } = versions
  const [form, ourForm, theirForm] = [base, ours, theirs].map(formOf)
  if (ourForm === theirForm) {
    const content = mergeWords(versions)
    return content && { ...ours, content }
  }
  // Where one side has only made a heading of the paragraph, or the other way round, the words are those of the other.
  const [shaped, worded] = ourForm === form ? [theirs, ours] : [ours, theirs]
  const isOnlyShaped = JSON.stringify(shaped.content) === JSON.stringify(base.content) && formOf(worded) === form
  const isText = [shaped, worded].every(({ type, content }) => canHaveBlockId(type) && content?.length)
  return isOnlyShaped && isText
    ? { ...shaped, attrs: { ...shaped.attrs, blockId: ours.attrs?.blockId }, content: worded.content ?? [] }
    : null
}

function formOf({ type, attrs }: EditorNode): string {
  return JSON.stringify([type, { ...attrs, blockId: null }])
}

/** Returns the blocks that hold no others, in the order of the page. */
function leavesOf(blocks: Blocks): EditorNode[] {
  return blocks.flatMap((block) => (isContainer(block) ? leavesOf(block.content ?? []) : [block]))
}

function cellLeavesOf(blocks: Blocks): EditorNode[] {
  return blocks.flatMap((block) => {
    if (block.type.startsWith('table')) return leavesOf([block])
    return isContainer(block) ? cellLeavesOf(block.content ?? []) : []
  })
}

/** Returns the blocks with these leaves in place of their own. A block whose leaves all stay is the same object. */
function withLeaves(blocks: Blocks, leaves: Blocks): Blocks {
  let next = 0
  function rebuilt(node: EditorNode): EditorNode {
    if (!isContainer(node)) return leaves[next++] ?? node
    const content = node.content?.map(rebuilt)
    return content?.some((child, index) => child !== node.content?.[index]) ? { ...node, content } : node
  }
  return blocks.map(rebuilt)
}
