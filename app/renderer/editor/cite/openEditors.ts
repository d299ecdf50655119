// The editable editors that show each page. Such a page is changed inside its editors and saved by their autosave:
// writing its file behind their back would lose either the change or the user's last keys.

import type { Editor } from '@tiptap/core'

const editorsByRel = new Map<string, Set<Editor>>()

/** Registers an editor. Returns the function that removes it. */
export function registerOpenEditor(rel: string, editor: Editor): () => void {
  editorsByRel.set(rel, (editorsByRel.get(rel) ?? new Set<Editor>()).add(editor))
  return () => {
    const editors = editorsByRel.get(rel)
    editors?.delete(editor)
    if (editors?.size === 0) editorsByRel.delete(rel)
  }
}

export function openEditorsOf(rel: string): Editor[] {
  return [...(editorsByRel.get(rel) ?? [])]
}
