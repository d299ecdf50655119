// The rule of `normalizeLeadingTitle` for pages that are stored as the editor's document.

import { type LeadingTitleChange, sameTitle } from '../wikiMarkup.ts'
import type { EditorNode } from './editorNode.ts'

/**
 * Looks only at the first node and copies what it changes; with "none" the caller gets the same
 * `doc` object back.
 */
export function normalizeLeadingTitleDoc(
  doc: EditorNode,
  pageTitle: string,
): { doc: EditorNode; change: LeadingTitleChange } {
  const [first, ...rest] = doc.content ?? []
  // A heading without a level counts as level 1.
  if (first?.type !== 'heading' || (first.attrs?.level ?? 1) !== 1) return { doc, change: 'none' }

  const words = (first.content ?? []).map((child) => child.text ?? child.attrs?.raw ?? '').join('')
  // A heading with a `blockId` is demoted even if it repeats the title, since removing it would
  // lose the id.
  if (sameTitle(words, pageTitle) && !first.attrs?.blockId) {
    // A page that held only its title keeps one empty paragraph, so `content` is never empty.
    return { doc: { ...doc, content: rest.length > 0 ? rest : [{ type: 'paragraph' }] }, change: 'removed' }
  }
  return { doc: { ...doc, content: [{ ...first, attrs: { ...first.attrs, level: 2 } }, ...rest] }, change: 'demoted' }
}
