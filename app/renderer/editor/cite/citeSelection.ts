// Makes what is selected on a page citable: its paragraphs and headings get block ids, which stay in the page.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { Fragment, type Node, type Slice } from '@tiptap/pm/model'
import { type EditorState, Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import { newBlockId, nodeText } from '../../wiki/format/blockIds.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { delayPageReads, forgetCachedPageText } from '../nodes/pageTextCache.ts'
import { assignBlockId, ensureFileBlockIds, quotesOf } from './citedBlockIds.ts'
import type { PageClipboardRef } from './clipboardRef.ts'
import { pageExcerptContainer } from './excerptContainer.ts'

/** The read-only views whose page got block ids in its file. */
const viewsBehindFile = new WeakSet<EditorView>()
/** The block ids that could not be written to their page. The next citation of the block tries again. */
const unwrittenIds = new Set<string>()

/**
 * Gives the selection's citable blocks ids. Returns the positions of the selection's citable blocks, also of those that
 * had an id before.
 */
export function assignSelectionBlockIds(view: EditorView, rel: string, root: string | null): number[] {
  const { from, to } = selectedRange(view.state)
  const transaction = view.state.tr
  const positions: number[] = []
  const newIds = new Set<string>()
  view.state.doc.nodesBetween(from, to, (node, position) => {
    if (!canHaveBlockId(node.type.name) || node.childCount === 0) return isListNodeType(node.type.name)
    positions.push(position)
    if (!node.attrs.blockId) {
      const blockId = newBlockId()
      newIds.add(blockId)
      assignBlockId(transaction, position, blockId)
    } else if (unwrittenIds.has(node.attrs.blockId)) newIds.add(node.attrs.blockId)
    return false
  })
  if (newIds.size > 0) {
    view.dispatch(transaction)
    forgetCachedPageText(rel)
    if (!view.editable) void writeBack(view, root, rel, newIds)
  }
  return positions
}

/** Returns an excerpt of the selection, or null when it holds no citable block. */
export function buildSelectionExcerpt(view: EditorView, rel: string, root: string | null): EditorNode | null {
  if (view.state.selection.empty) return null
  const positions = assignSelectionBlockIds(view, rel, root)
  forgetCachedPageText(rel)
  if (positions.length === 0) return null
  const content = selectedSlice(view.state).content.content.map((node): EditorNode => asQuoted(node).toJSON())
  return pageExcerptContainer(content, pageRefOf(view.state, rel, positions))
}

/**
 * Reads the page of a view that becomes editable again if it got ids meanwhile: its first save would take them for an
 * outside change. Reading it earlier would have taken away the selection and the cite menu.
 */
export function catchUpWithFile(view: EditorView, rel: string): void {
  if (viewsBehindFile.delete(view)) useWikiStore.getState().noteExternalWrite(rel)
}

export function pageRefOf({ doc }: EditorState, rel: string, positions: readonly number[]): PageClipboardRef {
  const blocks = positions
    .flatMap((position) => doc.nodeAt(position) ?? [])
    .map((node) => ({ blockId: String(node.attrs.blockId), text: nodeText(node.toJSON()) }))
  return { v: 1, rel, title: titleOfRel(rel), blocks }
}

export function selectedSlice(state: EditorState): Slice {
  if (!(state.selection instanceof TextSelection)) return state.selection.content()
  const { from, to } = selectedRange(state)
  return state.doc.slice(from, to, true)
}

/**
 * Returns the range of the selection. A triple click or a drag often reaches into the next block without taking
 * anything of it: that block is left out.
 */
function selectedRange({ doc, selection }: EditorState): { from: number; to: number } {
  const { $from, $to } = selection
  if (!(selection instanceof TextSelection) || $from.sameParent($to)) return selection
  const isAtEnd = $from.parentOffset === $from.parent.content.size
  const from = (isAtEnd ? Selection.findFrom(doc.resolve($from.after()), 1) : null)?.from ?? $from.pos
  const to = ($to.parentOffset === 0 ? Selection.findFrom(doc.resolve($to.before()), -1) : null)?.to ?? $to.pos
  return from < to ? { from, to } : selection
}

/**
 * Returns the quoted copy without block ids, which would be read as text inside an excerpt. What the selection cut off
 * and the schema demands, such as an item's first paragraph, is filled in.
 */
function asQuoted(node: Node): Node {
  if (node.isTextblock) return node.type.create({ ...node.attrs, blockId: null }, node.content)
  if (node.isLeaf) return node
  return node.type.createAndFill(node.attrs, Fragment.fromArray(node.children.map(asQuoted))) ?? node
}

/** Writes the new ids to the page's file. The copy or citation does not wait for this. */
async function writeBack(view: EditorView, root: string | null, rel: string, newIds: Set<string>): Promise<void> {
  const writing = root !== null && ensureFileBlockIds(root, rel, quotesOf(view.state.doc, newIds)).catch(() => false)
  if (writing) delayPageReads(root, rel, writing)
  const isWritten = await writing
  for (const id of newIds) isWritten ? unwrittenIds.delete(id) : unwrittenIds.add(id)
  if (!isWritten) return void toast.error(i18n.t('editor:editor.citationWriteBackFailed'))
  viewsBehindFile.add(view)
  if (view.editable) catchUpWithFile(view, rel)
}
