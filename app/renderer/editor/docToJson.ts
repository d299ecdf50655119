// The editor's document as plain data, cheap enough for every key.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Node } from '@tiptap/pm/model'

const blockJson = new WeakMap<Node, EditorNode>()

/**
 * Returns the document as JSON. A block that a key left alone is the same object as before, so that whatever is known
 * about it can be reused.
 */
export function docToJson(doc: Node): EditorNode {
  const content = doc.children.map((block) => {
    let json = blockJson.get(block)
    if (!json) {
      json = block.toJSON() as EditorNode
      blockJson.set(block, json)
    }
    return json
  })
  return { type: 'doc', content }
}
