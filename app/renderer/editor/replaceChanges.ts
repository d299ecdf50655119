// Shows a text that was changed elsewhere in an editor that is in use. Only what differs is replaced, down to the
// words, so that the caret, the selection, the undo history, open fields and running modules stay as they are.

import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { type Mapping, ReplaceStep } from '@tiptap/pm/transform'
import { diffRuns } from '../wiki/review/sequenceDiff.ts'
import { wordTokens } from '../wiki/review/wordTokens.ts'
import { noteCaretLine } from './caretLine.ts'
import { blanksAtEnd, matchNodes, storedKey } from './matchNodes.ts'
import { newPlaceOfParagraph, paragraphsIn } from './movedParagraph.ts'

/** Part of a paragraph that is replaced as a whole: a word, a blank, or a node such as a link. */
interface Piece {
  key: string
  from: number
  to: number
}

/** The caret of a user who is typing. */
interface Caret {
  readonly $head: ResolvedPos
  /** The new document. */
  readonly wanted: Node
  /** The number of the caret's paragraph among the new ones, if it is taken out here and put in elsewhere. */
  newPlace?: number | undefined
}

/**
 * Changes the document of `tr` into `wanted`, but keeps what no file can hold: blanks at the end of a paragraph, and
 * the empty line in which the user is about to write. `isTyping` says that the next keys go to the caret. The
 * caret then follows its paragraph into a list or a quote. If the paragraph is removed, the caret gets an empty line, so
 * that the next words join no other paragraph.
 */
export function replaceChanges(tr: Transaction, wanted: Node, isTyping: boolean): void {
  const { selection } = tr
  const isCaret = selection instanceof TextSelection && selection.empty
  const caret: Caret | null = isTyping && isCaret ? { $head: selection.$head, wanted } : null
  replaceChildren(tr, tr.doc, wanted, 0, caret)
  if (caret?.newPlace !== undefined) moveCaret(tr, caret.$head, caret.newPlace)
  else if (tr.selectionSet) noteCaretLine(tr)
  if (!(selection instanceof TextSelection) || tr.selectionSet || !tr.docChanged) return
  follow(tr, selection, tr.mapping)
}

/** Puts the caret back into its paragraph after `tr` has replaced the blocks around it. */
export function returnCaret(tr: Transaction, { $head }: Selection): void {
  if (!tr.mapping.mapResult($head.pos).deletedAcross) return
  const newPlace = newPlaceOfParagraph($head, tr.doc)
  if (newPlace !== undefined) moveCaret(tr, $head, newPlace)
}

function follow(tr: Transaction, { $anchor, $head }: Selection, changes: Mapping): void {
  // The caret stays before words that are added right there.
  const now = ({ pos, parentOffset }: ResolvedPos) => tr.doc.resolve(changes.map(pos, parentOffset > 0 ? -1 : 1))
  tr.setSelection(TextSelection.between(now($anchor), now($head)))
}

/**
 * Changes the children of `old` into those of `wanted`. `start` is where the content of `old` begins. The last change
 * is made first, so the positions before it hold.
 */
function replaceChildren(tr: Transaction, old: Node, wanted: Node, start: number, caret: Caret | null): void {
  const [nodes, newNodes] = [old.children, wanted.children]
  const starts = [start]
  for (const { nodeSize } of nodes) starts.push((starts.at(-1) ?? start) + nodeSize)
  const startOf = (index: number) => starts[index] ?? start
  const caretIndex = caret === null ? -1 : nodes.findIndex((_node, index) => caret.$head.pos < startOf(index + 1))
  const holdsNewLine = caretIndex > 0 && isEmptyTextblock(nodes[caretIndex])

  function replace(from: number, to: number, content: readonly Node[]): void {
    const holdsCaret = from <= caretIndex && caretIndex < to
    if (caret && holdsCaret) caret.newPlace = newPlaceOfParagraph(caret.$head, caret.wanted)
    const losesCaret = holdsCaret && caret?.newPlace === undefined
    replaceRange(tr, startOf(losesCaret ? caretIndex + 1 : from), startOf(to), content)
    if (!losesCaret) return
    if (!holdsNewLine) leaveLine(tr, old, caretIndex, startOf(caretIndex))
    replaceRange(tr, startOf(from), startOf(caretIndex), [])
  }

  const became = matchNodes(nodes, newNodes, holdsNewLine ? caretIndex : -1)
  let [end, newEnd] = [nodes.length, newNodes.length]
  for (let index = nodes.length - 1; index >= 0; index--) {
    const newIndex = became[index]
    const [node, newNode] = [nodes[index], newNodes[newIndex ?? -1]]
    if (newIndex === undefined || !node || !newNode) continue
    replace(index + 1, end, newNodes.slice(newIndex + 1, newEnd))
    replaceNode(tr, node, newNode, startOf(index), index === caretIndex ? caret : null)
    ;[end, newEnd] = [index, newIndex]
  }
  replace(0, end, newNodes.slice(0, newEnd))
}

function replaceNode(tr: Transaction, old: Node, wanted: Node, position: number, caret: Caret | null): void {
  if (old === wanted || storedKey(old) === storedKey(wanted)) return
  if (old.isTextblock) replaceWords(tr, old, wanted, position + 1)
  else if (!old.isLeaf) replaceChildren(tr, old, wanted, position + 1, caret)
  if (old.type !== wanted.type) {
    tr.setNodeMarkup(position, wanted.type, wanted.attrs)
    return
  }
  for (const [name, value] of Object.entries(wanted.attrs)) {
    if (JSON.stringify(value) !== JSON.stringify(old.attrs[name])) tr.setNodeAttribute(position, name, value)
  }
}

/**
 * Puts the caret into its paragraph at the new place. The paragraph first gets its old words, so that the caret stays
 * where it was among them while the others change.
 */
function moveCaret(tr: Transaction, $head: ResolvedPos, newPlace: number): void {
  const moved = paragraphsIn(tr.doc)[newPlace]
  if (!moved) return
  const start = moved.position + 1
  replaceRange(tr, start, start + moved.node.content.size, $head.parent.children)
  const caret = TextSelection.create(tr.doc, start + $head.parentOffset)
  const stepsBefore = tr.steps.length
  replaceWords(tr, $head.parent, moved.node, start)
  follow(tr, caret, tr.mapping.slice(stepsBefore))
}

function replaceWords(tr: Transaction, old: Node, wanted: Node, start: number): void {
  const end = old.content.size - (blanksAtEnd(wanted) > 0 ? 0 : blanksAtEnd(old))
  const [pieces, newPieces] = [piecesOf(old, end), piecesOf(wanted, wanted.content.size)]
  const keysOf = (some: readonly Piece[]) => some.map(({ key }) => key)
  for (const { from, to, bFrom, bTo } of diffRuns(keysOf(pieces), keysOf(newPieces)).reverse()) {
    const first = pieces[from]?.from ?? end
    const last = from < to ? (pieces[to - 1]?.to ?? first) : first
    const content = bFrom < bTo ? wanted.content.cut(newPieces[bFrom]?.from ?? 0, newPieces[bTo - 1]?.to) : null
    replaceRange(tr, start + first, start + last, content ? content.content : [])
  }
}

function piecesOf(textblock: Node, end: number): Piece[] {
  const pieces: Piece[] = []
  textblock.forEach((child, offset) => {
    const marks = JSON.stringify(child.marks)
    let from = offset
    for (const part of child.text === undefined ? [storedKey(child)] : wordTokens(child.text)) {
      const to = from + (child.text === undefined ? child.nodeSize : part.length)
      if (from < end) pieces.push({ key: marks + part, from, to })
      from = to
    }
  })
  return pieces
}

/** Puts in exactly these nodes, or throws, unlike the transaction's own commands. */
function replaceRange(tr: Transaction, from: number, to: number, nodes: readonly Node[]): void {
  if (from < to || nodes.length > 0) tr.step(new ReplaceStep(from, to, new Slice(Fragment.from(nodes), 0, 0)))
}

/** Puts an empty line in place of a removed child of `parent`. A row or a cell of a table leaves none. */
function leaveLine(tr: Transaction, parent: Node, index: number, position: number): void {
  const { type, nodeSize } = parent.child(index)
  const line = type.name.endsWith('Item') ? type : parent.type.schema.nodes.paragraph
  const node = line && parent.canReplaceWith(index, index + 1, line) ? line.createAndFill() : null
  replaceRange(tr, position, position + nodeSize, node ? [node] : [])
  if (node) tr.setSelection(Selection.near(tr.doc.resolve(position + 1)))
}

function isEmptyTextblock(node: Node | undefined): boolean {
  return node?.isTextblock === true && node.content.size === 0
}
