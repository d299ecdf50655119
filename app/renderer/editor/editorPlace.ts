// Carries the user's place from an editor to the one that replaces it when the page is reloaded: the focus, the caret
// and how far the page is scrolled.

import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'

export interface EditorPlace {
  doc: Node
  anchor: number
  head: number
  hasFocus: boolean
  /** The elements around the editor that are scrolled. */
  scrolled: ReadonlyArray<{ element: Element; top: number }>
}

export function readEditorPlace({ state, view, isDestroyed }: Editor): EditorPlace | null {
  if (isDestroyed) return null
  const scrolled = []
  for (let element = view.dom.parentElement; element; element = element.parentElement) {
    if (element.scrollTop > 0) scrolled.push({ element, top: element.scrollTop })
  }
  const { anchor, head } = state.selection
  return { doc: state.doc, anchor, head, scrolled, hasFocus: view.dom.contains(document.activeElement) }
}

export function restoreEditorPlace({ state, view }: Editor, place: EditorPlace): void {
  const follow = (position: number) => state.doc.resolve(followPosition(place.doc, state.doc, position))
  view.dispatch(state.tr.setSelection(TextSelection.between(follow(place.anchor), follow(place.head))))
  if (place.hasFocus) view.focus()
  for (const { element, top } of place.scrolled) element.scrollTop = top
}

/** Where a position of `before` lies in `after`: in the nearest block with the same text, else in the one at its place. */
export function followPosition(before: Node, after: Node, position: number): number {
  const { node: block, index, offset } = before.childBefore(Math.max(position, 1))
  // Each editor has a schema of its own, so their nodes are never equal; their texts can be.
  const text = block?.textContent
  let best = { start: 0, size: 0, distance: Number.POSITIVE_INFINITY }
  after.forEach((candidate, start, place) => {
    const distance = Math.abs(place - index) + (candidate.textContent === text ? 0 : after.childCount + index)
    if (distance < best.distance) best = { start, size: candidate.nodeSize, distance }
  })
  return best.start + Math.max(0, Math.min(position - offset, best.size - 1))
}
