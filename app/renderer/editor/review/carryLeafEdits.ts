// Merges a paragraph that both sides changed.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { mergeWords } from './mergeWords.ts'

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
