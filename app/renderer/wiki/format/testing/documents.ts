// Editor documents in a form that a test can read at a glance.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'

/** Returns the children of a node in one line, such as: paragraph^abc123("plain " bold:"words" wikiLink). */
export function outline({ content = [] }: EditorNode): string {
  return content.map(outlineOf).join(' ')
}

function outlineOf(node: EditorNode): string {
  const marks = node.marks?.length ? `${node.marks.map(({ type }) => type).join('+')}:` : ''
  if (node.text !== undefined) return marks + JSON.stringify(node.text)
  const id = node.type !== 'wikiLink' && node.attrs?.blockId ? `^${node.attrs.blockId}` : ''
  return `${marks}${node.type}${id}${node.content?.length ? `(${outline(node)})` : ''}`
}
