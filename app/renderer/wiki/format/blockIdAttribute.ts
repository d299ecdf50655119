// In the editor's document a block id is an attribute of its paragraph or heading, at the top level and in lists. In
// quotes, containers and table cells, where no block can be cited, it stays part of the text.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { BLOCK_ID_TAIL } from '@quillmere/core/wikiMarkup.ts'

/** Moves the suffix " ^id" from the text into the attribute. At the end of code or of a link's words it stays text. */
export function liftBlockId(node: EditorNode): EditorNode {
  const last = node.content?.at(-1)
  const suffix = BLOCK_ID_TAIL.exec(last?.text ?? '')
  if (!last || !suffix || last.marks?.some(({ type }) => type === 'code' || type === 'link')) return node
  const text = suffix.input.slice(0, suffix.index)
  const content = [...(node.content ?? []).slice(0, -1), ...(text ? [{ ...last, text }] : [])]
  // A block without text is not written with an id, so the suffix alone stays text.
  return content.length > 0 ? { ...node, attrs: { ...node.attrs, blockId: suffix[1] }, content } : node
}

export function lowerBlockId(node: EditorNode): EditorNode {
  if (!canHaveBlockId(node.type) || !node.attrs?.blockId) return node
  const suffix = ` ^${node.attrs.blockId}`
  const content = node.content ?? []
  const last = content.at(-1)
  return {
    ...node,
    attrs: { ...node.attrs, blockId: null },
    content:
      last?.type === 'text'
        ? content.with(-1, { ...last, text: last.text + suffix })
        : [...content, { type: 'text', text: suffix }],
  }
}

/** Puts the block ids of a top-level node into attributes where blocks can be cited, else into the text. */
export function placeBlockIds(node: EditorNode, isCitable = true): EditorNode {
  if (canHaveBlockId(node.type)) {
    if (!isCitable) return lowerBlockId(node)
    return node.attrs?.blockId ? node : liftBlockId(node)
  }
  const holdsCitable = isCitable && isListNodeType(node.type)
  return node.content ? { ...node, content: node.content.map((child) => placeBlockIds(child, holdsCitable)) } : node
}

export function canHaveBlockId(type: string): boolean {
  return type === 'paragraph' || type === 'heading'
}
