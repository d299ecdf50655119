// Carries the user's place from an editor to the one that replaces it when the page is reloaded: the focus, the caret
// and how far the page is scrolled.

import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'

/** Chinese has no blanks between its words. */
const LAST_WORD_MAX = 8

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
  const isTyping = place.hasFocus && place.anchor === place.head && view.editable
  const resumed = isTyping ? (withBlanksBack(state.tr, place) ?? withEmptyLineBack(state.tr, place)) : null
  view.dispatch(
    resumed?.setMeta('addToHistory', false) ??
      state.tr.setSelection(TextSelection.between(follow(place.anchor), follow(place.head))),
  )
  if (place.hasFocus) view.focus()
  for (const { element, top } of place.scrolled) element.scrollTop = top
}

/** A file holds no blank at the end of a paragraph. Without it, the next word would stick to the last. */
function withBlanksBack(tr: Transaction, { doc, head }: EditorPlace): Transaction | null {
  const { nodeBefore, nodeAfter, parent } = doc.resolve(head)
  const typed = nodeBefore?.text ?? ''
  const blanks = typed.slice(typed.trimEnd().length)
  if (blanks === '' || nodeAfter) return null
  const lastWord = parent.textContent.trimEnd().split(/\s/).at(-1)?.slice(-LAST_WORD_MAX) ?? ''
  // The first follows the text before the blanks, the second the text after them: either may have been changed.
  const end = [head - blanks.length, head]
    .map((position) => tr.doc.resolve(followPosition(doc, tr.doc, position)))
    .find(({ parent, nodeAfter }) => parent.isTextblock && !nodeAfter && parent.textContent.endsWith(lastWord))
  if (!end) return null
  tr.insertText(blanks, end.pos)
  return tr.setSelection(TextSelection.create(tr.doc, end.pos + blanks.length))
}

/** Nor does it hold an empty paragraph. Without it, the next word would land in another. */
function withEmptyLineBack(tr: Transaction, { doc, head }: EditorPlace): Transaction | null {
  const caret = doc.resolve(head)
  const above = caret.depth === 1 && doc.maybeChild(caret.index(0) - 1)
  if (!above || caret.parent.type.name !== 'paragraph' || caret.parent.childCount > 0) return null
  const { node, offset } = tr.doc.childBefore(Math.max(1, followPosition(doc, tr.doc, caret.before())))
  if (!node || wordsOf(node) !== wordsOf(above)) return null
  const line = offset + node.nodeSize
  if (tr.doc.nodeAt(line)?.content.size !== 0) tr.insert(line, tr.doc.type.schema.node('paragraph'))
  return tr.setSelection(TextSelection.near(tr.doc.resolve(line)))
}

/** Where a position of `before` lies in `after`: in the nearest block with the same text, else in the one at its place. */
export function followPosition(before: Node, after: Node, position: number): number {
  const { node: block, index, offset } = before.childBefore(Math.max(position, 1))
  // Each editor has a schema of its own, so their nodes are never equal; their texts can be.
  const text = block && wordsOf(block)
  let best = { node: after, start: 0, distance: Number.POSITIVE_INFINITY }
  after.forEach((candidate, start, place) => {
    const distance = Math.abs(place - index) + (wordsOf(candidate) === text ? 0 : after.childCount + index)
    if (distance < best.distance) best = { node: candidate, start, distance }
  })
  return block ? best.start + followWithin(block, best.node, position - offset) : 0
}

/** Counts from the block's start, unless its text has changed before the offset and not after it. */
function followWithin(before: Node, after: Node, offset: number): number {
  const [old, now] = [spelledOut(before), spelledOut(after)]
  const isPushed = !now.startsWith(old.slice(0, offset)) && now.endsWith(old.slice(offset))
  return Math.max(0, Math.min(isPushed ? offset + now.length - old.length : offset, now.length - 1))
}

/** One character for each position of the node. */
function spelledOut(node: Node): string {
  return node.text ?? (node.isLeaf ? '*' : `<${node.children.map(spelledOut).join('')}>`)
}

function wordsOf(block: Node): string {
  return block.textContent.replace(/\s/g, '')
}
