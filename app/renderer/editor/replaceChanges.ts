// Shows a text that was changed elsewhere in an editor that is in use. Only the blocks, list items, cells and words that
// differ are replaced, so the caret, the selection, the undo history, open fields and running modules stay as they are.

import { Fragment, type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { SOURCE_ATTRIBUTES } from '../wiki/review/blockChanges.ts'
import { blockPartners, wordsOfNode } from '../wiki/review/blockPartners.ts'
import { type DiffRun, diffRuns } from '../wiki/review/sequenceDiff.ts'
import { changedWords, restOfWord, type Word, wordsOfText } from './changedWords.ts'

const BLOCK_READER = { textOf: storedKey, wordsOf: (node: Node) => wordsOfNode(node.toJSON()) }

/**
 * Changes the document of `tr` into `wanted`, but keeps what no file can hold: blanks around a paragraph, and the empty
 * line in which the user is about to write.
 */
export function replaceChanges(tr: Transaction, wanted: Node): void {
  const { selection } = tr
  replaceChildren(tr, tr.doc, wanted, 0, selection.empty ? selection.head : null)
  keepCaret(tr, selection)
}

/**
 * Keeps the caret before words that `tr` has added there. Behind words that it has replaced, it goes behind the new ones:
 * the next letters would tear a word if the caret came to stand inside it.
 */
export function keepCaret(tr: Transaction, selection: Selection): void {
  if (!tr.docChanged || !(selection instanceof TextSelection)) return
  const { mapping, doc, before } = tr
  function now(place: number): ResolvedPos {
    const moved = mapping.map(place, mapping.mapResult(place, -1).deletedBefore ? 1 : -1)
    return doc.resolve(restOfWordAt(before, place) > 0 ? moved : moved + restOfWordAt(doc, moved))
  }
  tr.setSelection(TextSelection.between(now(selection.anchor), now(selection.head), -1))
}

function restOfWordAt(doc: Node, place: number): number {
  const { nodeBefore, nodeAfter } = doc.resolve(place)
  return restOfWord(nodeBefore?.text, nodeAfter?.text)
}

/** Changes the node at `position` into `wanted`. An empty line that holds `caret` stays. */
export function replaceNode(tr: Transaction, old: Node, wanted: Node, position: number, caret: number | null): void {
  if (old.type !== wanted.type) {
    if (!wanted.type.validContent(old.content)) {
      replaceRange(tr, position, position + old.nodeSize, Fragment.from(wanted))
      return
    }
    tr.setNodeMarkup(position, wanted.type, wanted.attrs)
  }
  if (old.inlineContent) replaceWords(tr, old, wanted, position + 1)
  else replaceChildren(tr, old, wanted, position + 1, caret)
  for (const [name, value] of Object.entries(wanted.attrs)) {
    if (JSON.stringify(value) !== JSON.stringify(old.attrs[name])) tr.setNodeAttribute(position, name, value)
  }
}

/** `start` is where the content of `old` begins. The last change is made first, so the positions before it hold. */
function replaceChildren(tr: Transaction, old: Node, wanted: Node, start: number, caret: number | null): void {
  const starts = [start]
  for (const { nodeSize } of old.children) starts.push((starts.at(-1) ?? start) + nodeSize)
  const startOf = (index: number) => starts[index] ?? start

  function replaceRun({ from, to, bFrom, bTo }: DiffRun): void {
    const partners = blockPartners(old.children.slice(from, to), wanted.children.slice(bFrom, bTo), BLOCK_READER)
    let [end, bEnd] = [to, bTo]
    for (let index = to - 1; index >= from; index--) {
      // Between two partners, blocks that have nothing in common are paired by their order.
      const above = partners.findLastIndex((place, other) => place !== undefined && other <= index - from)
      const place = bFrom + (partners[above] ?? -1) + index - from - above
      if (place >= bEnd) continue
      replaceRange(tr, startOf(index + 1), startOf(end), Fragment.from(wanted.children.slice(place + 1, bEnd)))
      replaceNode(tr, old.child(index), wanted.child(place), startOf(index), caret)
      ;[end, bEnd] = [index, place]
    }
    replaceRange(tr, startOf(from), startOf(end), Fragment.from(wanted.children.slice(bFrom, bEnd)))
  }

  const newLine = old.children.findIndex(
    (node, index) => index > 0 && isEmptyLine(node) && startOf(index) + 1 === caret,
  )
  for (const run of diffRuns(old.children.map(storedKey), wanted.children.map(storedKey)).reverse()) {
    const { from, to, bFrom, bTo } = run
    if (from <= newLine && newLine < to) {
      const bLine = Math.min(bFrom + newLine - from, bTo)
      replaceRun({ from: newLine + 1, to, bFrom: bLine, bTo })
      replaceRun({ from, to: newLine, bFrom, bTo: bLine })
    } else replaceRun(run)
  }
}

function replaceWords(tr: Transaction, old: Node, wanted: Node, start: number): void {
  const [blanks, newBlanks] = [blanksAround(old), blanksAround(wanted)]
  // A line feed that begins a paragraph is a hard break in the file.
  const isHeld = newBlanks.before > 0 || wanted.firstChild?.type.name === 'hardBreak'
  const begin = isHeld ? 0 : blanks.before
  const content = old.content.cut(begin, old.content.size - (newBlanks.behind > 0 ? 0 : blanks.behind))
  for (const { from, to, bFrom, bTo } of changedWords(wordsIn(content), wordsIn(wanted.content)).reverse()) {
    replaceLetters(tr, content.cut(from, to), wanted.content.cut(bFrom, bTo), start + begin + from)
  }
}

/** Equal letters at both ends stay, since the caret may stand between a word and one that was just typed before it. */
function replaceLetters(tr: Transaction, old: Fragment, wanted: Fragment, start: number): void {
  const from = old.findDiffStart(wanted)
  const ends = old.findDiffEnd(wanted)
  if (from === null || ends === null) return
  // What is equal at both ends counts only for the start.
  const shared = Math.max(0, from - Math.min(ends.a, ends.b))
  replaceRange(tr, start + from, start + ends.a + shared, wanted.cut(from, ends.b + shared))
}

/** What is not text, such as a link or a formula, counts as one word. */
function wordsIn(content: Fragment): Word[] {
  return content.content.flatMap((node) => {
    if (node.text === undefined) return { key: JSON.stringify(node), size: node.nodeSize }
    const marks = JSON.stringify(node.marks)
    return wordsOfText(node.text).map(({ key, size }) => ({ key: marks + key, size }))
  })
}

/** Puts in exactly these nodes, or throws, unlike the transaction's own commands. */
function replaceRange(tr: Transaction, from: number, to: number, content: Fragment): void {
  if (from < to || content.size > 0) tr.step(new ReplaceStep(from, to, new Slice(content, 0, 0)))
}

/** Returns a key that is the same for two nodes which a file holds as the same text with the same block ids. */
function storedKey(node: Node): string {
  const { [SOURCE_ATTRIBUTES[node.type.name] ?? '']: _source, ...attrs } = node.attrs
  const own = JSON.stringify([node.type.name, attrs, node.marks])
  if (node.isLeaf) return own + (node.text ?? '')
  return `${own}<${withoutBlanksAround(node).content.map(storedKey).join('')}>`
}

function withoutBlanksAround(node: Node): Fragment {
  const { before, behind } = blanksAround(node)
  return node.content.cut(before, node.content.size - behind)
}

/**
 * Returns how many blanks begin and end the node. A file does not hold them, except in code. Wide blanks, with which a
 * Chinese paragraph may begin, are in the file.
 */
function blanksAround({ content, type, isTextblock }: Node): { before: number; behind: number } {
  if (!isTextblock || type.spec.code) return { before: 0, behind: 0 }
  const [first, last] = [content.firstChild?.text ?? '', content.lastChild?.text ?? '']
  const behind = last.length - last.trimEnd().length
  return { before: Math.min(first.search(/[^ \t\n]|$/), content.size - behind), behind }
}

function isEmptyLine(node: Node): boolean {
  return node.isTextblock && node.content.size === 0
}
