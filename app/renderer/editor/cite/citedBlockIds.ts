// Gives block ids to paragraphs that were copied or cited from a read-only view of a page: in the page's open editors
// when it has any, and only otherwise in its file.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { splitPage } from '@quillmere/core/wiki/headerLines.ts'
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { changePage } from '../../wiki/changePage.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import { nodeText } from '../../wiki/format/blockIds.ts'
import { docToMarkdown, markdownToDoc } from '../../wiki/format/markdown.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { citableBlocksIn } from '../../wiki/review/carryBlockIds.ts'
import { markUserRewrite } from '../../wiki/review/pageState.ts'
import { openEditorsOf } from './openEditors.ts'

/** A paragraph, heading or list item to cite. It is found by its text. */
export interface Quote {
  /** The id that the block is to get. */
  blockId: string
  text: string
  /**
   * The number of blocks with the same text below it. Those above do not count, since the view may lack one: a heading
   * that repeats the title.
   */
  copiesBelow: number
}

interface Paragraph {
  node: Node
  position: number
}

/**
 * Returns the quotes for the blocks that got new ids. `doc` is the document of the view, in which the blocks have these
 * ids already.
 */
export function quotesOf(doc: Node, newIds: ReadonlySet<string>): Quote[] {
  const blocks = listParagraphs(doc).map(({ node }) => ({ blockId: node.attrs.blockId, text: nodeText(node.toJSON()) }))
  return blocks.flatMap(({ blockId, text }, index) => {
    if (!newIds.has(blockId)) return []
    const copiesBelow = blocks.slice(index + 1).filter((block) => isSameText(block.text, text)).length
    return { blockId, text, copiesBelow }
  })
}

/** Gives the blocks their ids. Resolves to false when one was not found; the file then stays as it is. */
export async function ensureFileBlockIds(root: string, rel: string, quotes: readonly Quote[]): Promise<boolean> {
  if (quotes.length === 0) return true
  const editors = openEditorsOf(rel)
  if (editors.length > 0) {
    return quotes.every((quote) => editors.map((editor) => ensureEditorBlockIdFor(editor, quote)).every(Boolean))
  }
  const { before, after } = await changePage(root, rel, (text) => withQuoteIds(text, quotes) ?? text, {
    commit: false,
    // The ids are in the file either way, and the next scan puts the page's state right.
    onWritten: (texts) => markUserRewrite(root, rel, texts).catch(() => {}),
  })
  return after !== before
}

/** Gives a block its id. Undo does not take the id back: other pages may already cite it. */
export function assignBlockId(transaction: Transaction, position: number, blockId: string): Transaction {
  return transaction.setNodeAttribute(position, 'blockId', blockId).setMeta('addToHistory', false)
}

/** Returns the id that the quoted block has then, or null if it is not found. */
function ensureEditorBlockIdFor(editor: Editor, quote: Quote): string | null {
  const found = copyOf(quote, listParagraphs(editor.state.doc), ({ node }) => node.toJSON())
  return found ? ensureEditorBlockId(editor, found, quote.blockId) : null
}

/** Gives the block this id, unless it has one. Returns the id that it has then; null if the editor is read-only. */
function ensureEditorBlockId({ state, view, isEditable }: Editor, block: Paragraph, blockId: string): string | null {
  if (block.node.attrs.blockId) return block.node.attrs.blockId
  if (!isEditable) return null
  view.dispatch(assignBlockId(state.tr, block.position, blockId))
  return blockId
}

function withQuoteIds(page: string, quotes: readonly Quote[]): string | null {
  const native = parseNativeTopicDoc(page)
  const { head, body } = splitPage(page)
  const doc = native?.doc ?? markdownToDoc(body)
  const blocks = (doc.content ?? []).flatMap(citableBlocksIn)
  for (const quote of quotes) {
    const block = copyOf(quote, blocks, (block) => block)
    if (!block || block.attrs?.blockId) return null
    block.attrs = { ...block.attrs, blockId: quote.blockId }
  }
  return native ? serializeNativeTopicDoc(native) : head + docToMarkdown(doc, body)
}

/** Returns the page's copy of the quoted block. The page may have fewer equal blocks by now than the view had. */
function copyOf<Block>(quote: Quote, blocks: readonly Block[], jsonOf: (block: Block) => EditorNode) {
  const copies = blocks.filter((block) => isSameText(nodeText(jsonOf(block)), quote.text))
  return copies.at(-1 - quote.copiesBelow) ?? copies[0]
}

/** Returns the blocks that can be cited, those in lists included. */
function listParagraphs(doc: Node): Paragraph[] {
  const found: Paragraph[] = []
  doc.descendants((node, position) => {
    if (canHaveBlockId(node.type.name)) found.push({ node, position })
    return isListNodeType(node.type.name)
  })
  return found
}

function isSameText(a: string, b: string): boolean {
  return a.replace(/\s/g, '') === b.replace(/\s/g, '')
}
