// Merges lists by item, tables by row and quotes by paragraph where both sides changed them. Compared as whole blocks,
// a list in which one side typed and the other changed another item would stand in the page twice.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { containerPartners, isContainer, isListItem, leafPartners, leavesOf } from './blockPartners.ts'
import { mergeWords } from './mergeWords.ts'
import { hasJoinedCells, type Versions, withSameColumns } from './tableColumns.ts'

type Blocks = readonly EditorNode[]

export interface ContainerMerge {
  /** The text by which nodes are compared. */
  textOf(node: EditorNode): string
  /** Merges what the three versions of a container hold. */
  mergeContent(content: Versions<Blocks>): EditorNode[]
  /**
   * With `both`, the merged container takes the place of all three versions. With `theirs`, only of that one, and the
   * user's edits go into `base` as if they had always been there.
   */
  into: 'both' | 'theirs'
}

/** Returns the versions with those containers merged that both sides changed. */
export function mergeContainers(versions: Versions<Blocks>, merge: ContainerMerge): Versions<Blocks> {
  return mergePairs(carryLeafEdits(versions, merge), merge)
}

/**
 * Where one side changed a paragraph and the other did not, or changed other words of it, the edits go into all
 * versions, wherever the other side has put that paragraph. What is left to merge are the places of the blocks, and
 * paragraphs in which both changed the same words.
 */
function carryLeafEdits(versions: Versions<Blocks>, { textOf, into }: ContainerMerge): Versions<Blocks> {
  const leaves = { base: leavesOf(versions.base), ours: leavesOf(versions.ours), theirs: leavesOf(versions.theirs) }
  const [inOurs, inTheirs] = [leaves.ours, leaves.theirs].map((side) => leafPartners(leaves.base, side, textOf))
  // Cells are left to the merge of their table, which tells them by row and column.
  const left = new Set([...cellLeavesOf(versions.base), ...(into === 'theirs' ? versions.base : [])])
  for (const [index, old] of leaves.base.entries()) {
    const [ourIndex = -1, theirIndex = -1] = [inOurs?.[index], inTheirs?.[index]]
    const [our, their] = [leaves.ours[ourIndex], leaves.theirs[theirIndex]]
    if (!our || !their || left.has(old)) continue
    const [isOurEdit, isTheirEdit] = [our, their].map((leaf) => textOf(leaf) !== textOf(old))
    if (!(isOurEdit || isTheirEdit) || (isTheirEdit && into === 'theirs')) continue
    const edited = isOurEdit && isTheirEdit ? withBothEdits(old, our, their) : isOurEdit ? our : their
    if (edited?.type !== old.type) continue
    const blockId = our.attrs?.blockId ?? their.attrs?.blockId
    const carried = blockId === edited.attrs?.blockId ? edited : { ...edited, attrs: { ...edited.attrs, blockId } }
    leaves.base[index] = leaves.theirs[theirIndex] = carried
    if (into === 'both') leaves.ours[ourIndex] = carried
  }
  return {
    base: withLeaves(versions.base, leaves.base),
    ours: withLeaves(versions.ours, leaves.ours),
    theirs: withLeaves(versions.theirs, leaves.theirs),
  }
}

/** Returns the paragraph with the edits of both; null when words would be lost unless both versions stay. */
function withBothEdits(old: EditorNode, our: EditorNode, their: EditorNode): EditorNode | null {
  const [ourForm, theirForm] = [our, their].map(({ type, attrs }) =>
    JSON.stringify([type, { ...attrs, blockId: null }]),
  )
  const content = ourForm === theirForm ? mergeWords({ base: old, ours: our, theirs: their }) : null
  return content && { ...our, content }
}

function mergePairs(versions: Versions<Blocks>, merge: ContainerMerge): Versions<Blocks> {
  const { base, ours, theirs } = versions
  const [inOurs, inTheirs] = [ours, theirs].map((side) => containerPartners(base, side, merge.textOf))
  const merged: Versions<Array<EditorNode | null>> = { base: [...base], ours: [...ours], theirs: [...theirs] }
  for (const [index, old] of base.entries()) {
    const [ourIndex = -1, theirIndex = -1] = [inOurs?.[index], inTheirs?.[index]]
    const [our, their] = [ours[ourIndex], theirs[theirIndex]]
    if (!isContainer(old) || !our || !their) continue
    const [isOurEdit, isTheirEdit] = [our, their].map((side) => merge.textOf(side) !== merge.textOf(old))
    // What only the assistant has changed is left to the review.
    if (!isOurEdit && merge.into === 'theirs') continue
    if (isOurEdit && isTheirEdit && [old, our, their].some(hasJoinedCells)) continue
    const changed = isOurEdit ? our : their
    const isBoth = isOurEdit && isTheirEdit && merge.textOf(our) !== merge.textOf(their)
    const container = isBoth ? mergeContainer({ base: old, ours: our, theirs: their }, merge) : changed
    if (merge.into === 'both') merged.ours[ourIndex] = container
    merged.base[index] = merge.into === 'both' ? container : our
    merged.theirs[theirIndex] = container
  }
  const filled = (blocks: Array<EditorNode | null>) => blocks.filter((block) => block !== null)
  return { base: filled(merged.base), ours: filled(merged.ours), theirs: filled(merged.theirs) }
}

/** Null when nothing is left in it. */
function mergeContainer(versions: Versions<EditorNode>, merge: ContainerMerge): EditorNode | null {
  const { base, ours, theirs } = versions
  const type = mergedValue(base.type, ours.type, theirs.type)
  const content = mergeContentOf(type, versions, merge)
  if (content.length === 0) return null
  const attrs = { ...theirs.attrs, ...ours.attrs }
  for (const name of Object.keys(attrs)) {
    attrs[name] = mergedValue(base.attrs?.[name], ours.attrs?.[name], theirs.attrs?.[name])
  }
  return { type, ...(Object.keys(attrs).length > 0 && { attrs }), content }
}

function mergeContentOf(
  type: string,
  { base, ours, theirs }: Versions<EditorNode>,
  merge: ContainerMerge,
): EditorNode[] {
  const content = { base: itemsFor(type, base), ours: itemsFor(type, ours), theirs: itemsFor(type, theirs) }
  if (type === 'tableRow') return mergeEach(content, merge)
  if (type === 'table') {
    const rows = withSameColumns(content, merge.textOf)
    const cut = (from: number, to?: number) => ({
      base: rows.base.slice(from, to),
      ours: rows.ours.slice(from, to),
      theirs: rows.theirs.slice(from, to),
    })
    return [...mergeEach(cut(0, 1), merge), ...merge.mergeContent(cut(1))]
  }
  const merged = merge.mergeContent(content)
  if (type === 'tableHeader' || type === 'tableCell') return asOneParagraph(merged)
  // An item begins with its own words, and its lists follow.
  const lacksWords = isListItem({ type }) && merged.length > 0 && merged[0]?.type !== 'paragraph'
  return lacksWords ? [{ type: 'paragraph', attrs: { blockId: null } }, ...merged] : merged
}

/** Merges by place: the cells of a row, and the first row of a table. */
function mergeEach({ base, ours, theirs }: Versions<Blocks>, merge: ContainerMerge): EditorNode[] {
  const places = Array.from({ length: Math.max(ours.length, theirs.length) }, (_, place) => place)
  return places.flatMap((place) => {
    const [old, our, their] = [base[place], ours[place], theirs[place]]
    if (!old || !our || !their) return our ?? their ?? []
    const [oldText, ourText, theirText] = [old, our, their].map(merge.textOf)
    if (ourText === oldText) return their
    if (theirText === oldText || theirText === ourText) return our
    return mergeContainer({ base: old, ours: our, theirs: their }, merge) ?? our
  })
}

/** A cell is one line in its file, so both versions of its words share a paragraph. */
function asOneParagraph(blocks: EditorNode[]): EditorNode[] {
  if (blocks.length < 2 || blocks.some(({ type }) => type !== 'paragraph')) return blocks
  const content = blocks.flatMap(({ content = [] }) => (content.length > 0 ? [{ type: 'hardBreak' }, ...content] : []))
  return [{ ...blocks[0], type: 'paragraph', content: content.slice(1) }]
}

/** The content of a list, as items of a list of this type: one side may have made a task list of it. */
function itemsFor(type: string, { content = [] }: EditorNode): Blocks {
  const itemType = type === 'taskList' ? 'taskItem' : 'listItem'
  return content.map((item) => {
    if (!isListItem(item) || item.type === itemType) return item
    const { attrs: _, ...words } = item
    return { ...words, type: itemType, ...(itemType === 'taskItem' && { attrs: { checked: false } }) }
  })
}

function mergedValue<T>(base: T, ours: T, theirs: T): T {
  return JSON.stringify(ours) === JSON.stringify(base) ? theirs : ours
}

function cellLeavesOf(blocks: Blocks): EditorNode[] {
  return blocks.flatMap((block) => {
    if (block.type.startsWith('table')) return leavesOf([block])
    return isContainer(block) ? cellLeavesOf(block.content ?? []) : []
  })
}

/** The blocks with these leaves in place of their own. A block that keeps all of its own is the same object. */
function withLeaves(blocks: Blocks, leaves: Blocks): Blocks {
  let next = 0
  function rebuilt(node: EditorNode): EditorNode {
    if (!isContainer(node)) return leaves[next++] ?? node
    const content = node.content?.map(rebuilt)
    return content?.some((child, index) => child !== node.content?.[index]) ? { ...node, content } : node
  }
  return blocks.map(rebuilt)
}
