// Merges a list by item, a table by row and a quote by paragraph where both sides changed it. Compared as whole blocks, a
// list in which one side typed and the other changed another item would stand in the page twice.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { textOf } from './blockTexts.ts'
import { hasJoinedCells, withSameColumns } from './tableColumns.ts'

type Blocks = readonly EditorNode[]

/** Merges what the three versions of a container hold. */
export type MergeContent = (content: Versions<Blocks>) => EditorNode[]

const LIST_ITEMS = new Set(['listItem', 'taskItem'])
const OTHER_CONTAINERS = new Set(['blockquote', 'wikiContainer', 'table', 'tableRow', 'tableHeader', 'tableCell'])

export function isContainer({ type }: EditorNode): boolean {
  return isListNodeType(type) || OTHER_CONTAINERS.has(type)
}

export function canMergeContainers({ base, ours, theirs }: Versions<EditorNode>): boolean {
  const versions = [base, ours, theirs]
  return versions.every((node) => isContainer(node) && kindOf(node) === kindOf(base) && !hasJoinedCells(node))
}

function kindOf(node: EditorNode): string {
  if (!isListNodeType(node.type)) return `${node.type} ${node.attrs?.name ?? ''}`
  return isListItem(node) ? 'item' : 'list'
}

function isListItem({ type }: Pick<EditorNode, 'type'>): boolean {
  return LIST_ITEMS.has(type)
}

/**
 * Returns no node when nothing is left in the container, and two items where both versions of an item's words have to
 * stay. Each then keeps the list that was written below it; a list that was there before stays below the first.
 */
export function mergeContainer(versions: Versions<EditorNode>, mergeContent: MergeContent): EditorNode[] {
  const { base, ours, theirs } = versions
  const type = mergedValue(base.type, ours.type, theirs.type)
  const attrs = { ...theirs.attrs, ...ours.attrs }
  for (const name of Object.keys(attrs)) {
    attrs[name] = mergedValue(base.attrs?.[name], ours.attrs?.[name], theirs.attrs?.[name])
  }
  const withContent = (content: EditorNode[]): EditorNode => ({
    type,
    ...(Object.keys(attrs).length > 0 && { attrs }),
    content,
  })

  const content = { base: itemsFor(type, base), ours: itemsFor(type, ours), theirs: itemsFor(type, theirs) }
  if (isListItem({ type })) {
    const words = mergeContent(cut(content, 0, 1))
    const [ourWords] = content.ours
    if (words.length === 2 && content.base.length === 1 && ourWords && words.includes(ourWords)) {
      const listsBelow = (paragraph: EditorNode) => (paragraph === ourWords ? content.ours : content.theirs).slice(1)
      return words.map((paragraph) => withContent([paragraph, ...listsBelow(paragraph)]))
    }
    const lists = mergeContent(cut(content, 1))
    return words.map((paragraph, index) => withContent([paragraph, ...(index === 0 ? lists : [])]))
  }
  const merged = mergeContentOf(type, content, mergeContent)
  return merged.length > 0 ? [withContent(merged)] : []
}

function mergeContentOf(type: string, content: Versions<Blocks>, mergeContent: MergeContent): EditorNode[] {
  if (type === 'tableRow') return mergeEach(content, mergeContent)
  if (type === 'table') {
    const rows = withSameColumns(content)
    return [...mergeEach(cut(rows, 0, 1), mergeContent), ...mergeContent(cut(rows, 1))]
  }
  const merged = mergeContent(content)
  return type === 'tableHeader' || type === 'tableCell' ? asOneParagraph(merged) : merged
}

function cut({ base, ours, theirs }: Versions<Blocks>, from: number, to?: number): Versions<Blocks> {
  return { base: base.slice(from, to), ours: ours.slice(from, to), theirs: theirs.slice(from, to) }
}

/** Merges by place: the cells of a row, and the first row of a table. */
function mergeEach({ base, ours, theirs }: Versions<Blocks>, mergeContent: MergeContent): EditorNode[] {
  const places = Array.from({ length: Math.max(ours.length, theirs.length) }, (_, place) => place)
  return places.flatMap((place) => {
    const [old, our, their] = [base[place], ours[place], theirs[place]]
    if (!old || !our || !their) return our ?? their ?? []
    const [oldText, ourText, theirText] = [old, our, their].map(textOf)
    if (ourText === oldText) return their
    if (theirText === oldText || theirText === ourText) return our
    const merged = mergeContainer({ base: old, ours: our, theirs: their }, mergeContent)
    return merged.length > 0 ? merged : our
  })
}

/** A cell is one line in its file, so both versions of its words share a paragraph. */
function asOneParagraph(blocks: EditorNode[]): EditorNode[] {
  if (blocks.length < 2 || blocks.some(({ type }) => type !== 'paragraph')) return blocks
  const content = blocks.flatMap(({ content = [] }) => (content.length > 0 ? [{ type: 'hardBreak' }, ...content] : []))
  return [{ ...blocks[0], type: 'paragraph', content: content.slice(1) }]
}

/** Returns the content of a list, as items of a list of this type: one side may have made a task list of it. */
function itemsFor(type: string, { content = [] }: EditorNode): Blocks {
  const itemType = type === 'taskList' ? 'taskItem' : 'listItem'
  return content.map((item) => {
    if (!isListItem(item) || item.type === itemType) return item
    const { attrs: _, ...words } = item
    return { ...words, type: itemType, ...(itemType === 'taskItem' && { attrs: { checked: false } }) }
  })
}

/** Returns the user's value where the user changed it. */
export function mergedValue<T>(base: T, ours: T, theirs: T): T {
  return JSON.stringify(ours) === JSON.stringify(base) ? theirs : ours
}
