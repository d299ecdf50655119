// Lets the caret stand before a block that has no place for it at its start (a formula, a module, code, a table), so
// that text can be written above it. A click in the margin puts the caret on that line, and one below the text puts it
// at the end: behind a quotation or another container, on a line of its own.

import { type Editor, Extension } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isTable } from './tableSelection.ts'

export const blockCaret = Extension.create({
  name: 'blockCaret',
  priority: 1000,
  addKeyboardShortcuts() {
    const key = (change: (tr: Transaction) => boolean) => () => {
      const { tr } = this.editor.state
      const isHandled = change(tr)
      if (tr.docChanged || tr.selectionSet) this.editor.view.dispatch(tr.scrollIntoView())
      return isHandled
    }
    return {
      Enter: key(openLineAbove),
      Backspace: key((tr) => isOwnLineBelowContainer(tr) || closeLineAbove(tr)),
      ArrowUp: key((tr) => moveBack(tr, (textBefore) => !textBefore.includes('\n'))),
      ArrowLeft: key((tr) => moveBack(tr, (textBefore) => textBefore === '')),
      ArrowDown: key(moveIntoBlock),
      ArrowRight: key(moveIntoBlock),
      'Control-End': key(moveToEnd),
      'Meta-ArrowDown': key(moveToEnd),
    }
  },
  addProseMirrorPlugins: () => [new Plugin({ props: { handleClick: clickBelowContainer } })],
})

export function isCaretBlock(node: Node | null | undefined): boolean {
  return Boolean(node?.isBlock && (node.type.spec.code || node.isAtom || isTable(node)))
}

function isContainer(node: Node | null): node is Node {
  return node?.type.name === 'wikiContainer'
}

function openLineAbove(tr: Transaction): boolean {
  const $gap = gapBeforeBlock(tr)
  const $above = $gap ?? gapAboveCode(tr, (textBefore) => textBefore === '')
  const paragraph = tr.doc.type.schema.nodes.paragraph
  if (!$above || !paragraph || !$above.parent.canReplaceWith($above.index(), $above.index(), paragraph)) return false
  const line = paragraph.create()
  tr.insert($above.pos, line)
  if ($gap) placeGap(tr, $gap.pos + line.nodeSize)
  return true
}

function closeLineAbove(tr: Transaction): boolean {
  const $gap = gapBeforeBlock(tr)
  if (!$gap) return false
  const above = $gap.nodeBefore
  if (!above) return true
  if (!above.isTextblock) return false
  if (
    above.type.name === 'paragraph' &&
    above.childCount === 0 &&
    $gap.parent.canReplace($gap.index() - 1, $gap.index())
  ) {
    tr.delete($gap.pos - above.nodeSize, $gap.pos)
    placeGap(tr, $gap.pos - above.nodeSize)
  } else {
    tr.setSelection(Selection.near($gap, -1))
  }
  return true
}

/** The line stays when the user has emptied it. The editor would move it, and the next words, into the container. */
function isOwnLineBelowContainer({ doc, selection: { $head, empty } }: Transaction): boolean {
  const isEmptyLine = empty && $head.parent === doc.lastChild && $head.parent.childCount === 0
  return isEmptyLine && $head.parent.type.name === 'paragraph' && isContainer(doc.maybeChild(doc.childCount - 2))
}

function moveBack(tr: Transaction, leavesCode: (textBefore: string) => boolean): boolean {
  if (tr.selection instanceof GapCursor) {
    const before = Selection.findFrom(tr.selection.$head, -1)
    if (before) tr.setSelection(before)
    return true
  }
  const $above = gapAboveCode(tr, leavesCode)
  if ($above) placeGap(tr, $above.pos)
  return $above !== null
}

/**
 * Moves to the end of the page. The browser would stop above a last formula, in the first cell of a last table, and
 * inside a last quotation.
 */
function moveToEnd(tr: Transaction): boolean {
  const { lastChild } = tr.doc
  if (!isCaretBlock(lastChild) && !isContainer(lastChild)) return false
  placeCaretAtEnd(tr)
  return true
}

function moveIntoBlock(tr: Transaction): boolean {
  const $gap = gapBeforeBlock(tr)
  if ($gap) tr.setSelection($gap.nodeAfter?.isAtom ? new NodeSelection($gap) : Selection.near($gap))
  return $gap !== null
}

function gapBeforeBlock({ selection }: Transaction): ResolvedPos | null {
  return selection instanceof GapCursor && selection.$head.nodeAfter ? selection.$head : null
}

/**
 * Returns the place above a code block in which the caret is. Null unless the block comes first in its parent: any
 * other has a line above it already.
 */
function gapAboveCode({ doc, selection }: Transaction, isAtTop: (textBefore: string) => boolean): ResolvedPos | null {
  const { $head, empty } = selection
  if (!empty || !$head.parent.type.spec.code || $head.index(-1) !== 0) return null
  return isAtTop($head.parent.textBetween(0, $head.parentOffset)) ? doc.resolve($head.before()) : null
}

function placeGap(tr: Transaction, pos: number): void {
  tr.setSelection(new GapCursor(tr.doc.resolve(pos)))
}

/**
 * Puts the caret on the line beside which the user clicks, and below the text at its end. Call this for every
 * mouse-down in the window. Returns whether it was one in the white around the text.
 */
export function clickBesideBlock({ view, state, isEditable }: Editor, event: MouseEvent): boolean {
  const { target, clientX, clientY } = event
  if (event.defaultPrevented || event.button !== 0 || !isEditable) return false
  if (!(target instanceof Element) || target === view.dom || !target.contains(view.dom)) return false
  const isOnScrollBar = target.scrollHeight > target.clientHeight && event.offsetX >= target.clientWidth
  const { left, right, top, bottom, width } = view.dom.getBoundingClientRect()
  if (isOnScrollBar || width === 0 || clientY < top) return false

  const { tr, doc } = state
  if (clientY > bottom) {
    // The page would jump if its last line has been scrolled out above.
    const lastLine = view.coordsAtPos(doc.content.size).bottom - 1
    if (!view.dom.contains(document.elementFromPoint(left + 1, lastLine))) return false
    if (!isCaretBlock(doc.lastChild)) placeCaretAtEnd(tr)
    // The letters of a word that is still being composed would stand in both places.
    else if (!view.composing) placeGap(tr, doc.content.size)
  } else {
    const hit = view.posAtCoords({ left: Math.min(Math.max(clientX, left + 1), right - 1), top: clientY })
    if (!hit) return false
    const block = clientX < left ? caretBlockAt(doc, hit) : null
    if (block === null) tr.setSelection(Selection.near(doc.resolve(hit.pos)))
    else placeGap(tr, block)
  }
  event.preventDefault()
  view.dispatch(tr.scrollIntoView())
  view.focus()
  return true
}

function clickBelowContainer(view: EditorView, _pos: number, { clientY }: MouseEvent): boolean {
  const { tr, doc } = view.state
  if (!view.editable || !isContainer(doc.lastChild)) return false
  const element = view.nodeDOM(doc.content.size - doc.lastChild.nodeSize)
  if (!(element instanceof Element) || clientY <= element.getBoundingClientRect().bottom) return false
  view.dispatch(placeCaretAtEnd(tr).scrollIntoView())
  return true
}

/**
 * Puts the caret at the end of the page: below a last container, on a line of its own. The user's own words do not
 * belong to a quotation. Their line is in no file until something is written there.
 */
export function placeCaretAtEnd(tr: Transaction): Transaction {
  const { content, lastChild, type } = tr.doc
  if (isContainer(lastChild))
    tr.insert(content.size, type.schema.node('paragraph')).setMeta('preventUpdate', true).setMeta('addToHistory', false)
  return tr.setSelection(Selection.atEnd(tr.doc))
}

function caretBlockAt(doc: Node, { pos, inside }: { pos: number; inside: number }): number | null {
  if (inside >= 0 && isCaretBlock(doc.nodeAt(inside))) return inside
  const $pos = doc.resolve(pos)
  for (let depth = $pos.depth; depth > 0; depth--) if (isCaretBlock($pos.node(depth))) return $pos.before(depth)
  return null
}
