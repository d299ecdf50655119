// Gives block ids to paragraphs that were copied or cited from a read-only view of a page: in the page's open editors
// when it has any, and only otherwise in its file.

import { splitPage } from '@quillmere/core/wiki/headerLines.ts'
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { changePage } from '../../wiki/changePage.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import { assignBlockId, listParagraphs, nodeText } from '../../wiki/format/blockIds.ts'
import { docToMarkdown, markdownToDoc } from '../../wiki/format/markdown.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { citableBlocksIn } from '../../wiki/review/carryBlockIds.ts'
import { markUserRewrite } from '../../wiki/review/pageState.ts'
import { openEditorsOf } from './openEditors.ts'

export interface Quote {
  /** The id that the paragraph is to get. */
  blockId: string
  text: string
  /** The paragraph as markdown. */
  raw: string
}

/** Returns the id of the first top-level paragraph or heading with this text. `blockId` is set only if it had none. */
export function ensureEditorBlockId(editor: Editor, { text }: { text: string }, blockId: string): string | null {
  const key = withoutSpace(text)
  const hasText = (node: Node) => [node.textContent, nodeText(node.toJSON())].map(withoutSpace).includes(key)
  let position = 0
  for (const node of editor.state.doc.children) {
    if (canHaveBlockId(node.type.name) && hasText(node)) {
      if (node.attrs.blockId) return node.attrs.blockId
      if (!editor.isEditable) return null
      editor.view.dispatch(withBlockId(editor.state.tr, position, blockId))
      return blockId
    }
    position += node.nodeSize
  }
  return null
}

export function ensureEditorBlockIdFor(editor: Editor, { text, raw, blockId }: Quote): string | null {
  return ensureEditorBlockId(editor, { text }, blockId) ?? ensureEditorBlockId(editor, { text: raw }, blockId)
}

/** False when a paragraph was not found. The file then stays as it is. */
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

/** Undo does not take the id back: other pages may already cite it. */
export function withBlockId(transaction: Transaction, position: number, blockId: string): Transaction {
  return transaction.setNodeAttribute(position, 'blockId', blockId).setMeta('addToHistory', false)
}

function withQuoteIds(page: string, quotes: readonly Quote[]): string | null {
  const free = listParagraphs(page).filter(({ blockId }) => !blockId)
  const unlisted: Quote[] = []
  let text = page
  for (const quote of quotes) {
    const keys = [quote.raw, quote.text].map(withoutSpace)
    const paragraph =
      free.find((listed) => keys.includes(withoutSpace(listed.text))) ??
      // The file may spell its emphasis otherwise than the writer does.
      free.find((listed) => keys.includes(withoutSpace(nodeText(markdownToDoc(listed.text)))))
    const assigned = paragraph ? assignBlockId(text, paragraph.index, quote.blockId) : text
    if (!paragraph || assigned === text) unlisted.push(quote)
    else free.splice(free.indexOf(paragraph), 1)
    text = assigned
  }
  return unlisted.length === 0 ? text : withIdsThroughDocument(text, unlisted)
}

/**
 * For what has no paragraph number of its own: a list item, or a heading with text directly below it. Its line is
 * written as the editor would write it.
 */
function withIdsThroughDocument(page: string, quotes: readonly Quote[]): string | null {
  const native = parseNativeTopicDoc(page)
  const { head, body } = splitPage(page)
  const doc = native?.doc ?? markdownToDoc(body)
  const free = (doc.content ?? []).flatMap(citableBlocksIn).filter(({ attrs }) => !attrs?.blockId)
  const freeByText = Map.groupBy(free, (block) => withoutSpace(nodeText(block)))
  for (const { text, blockId } of quotes) {
    const block = freeByText.get(withoutSpace(text))?.shift()
    if (!block) return null
    block.attrs = { ...block.attrs, blockId }
  }
  return native ? serializeNativeTopicDoc(native) : head + docToMarkdown(doc, body)
}

function withoutSpace(text: string): string {
  return text.replace(/\s/g, '')
}
