// A page that is being written can wait for passages from the readers beside it.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'

/**
 * Answers whether a page took the passage, or is the very page it comes from. `sourceRel` is that page's path, or
 * "book:" and the source's id.
 */
export function insertIntoCiteSession(_block: EditorNode, _sourceRel: string): boolean {
  return false // there is no editor yet, so no page waits
}
