// A block that another page has cited since the snapshot was taken carries an id that its old version lacks. When the
// old version is put back it takes that id over, or the citation would lead nowhere.
//
// An id that the snapshot knows stays with the block that has it there: it comes back with that block.

import { lineBreakOf } from '@quillmere/core/lineBreakOf.ts'
import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { BLOCK_ID_TAIL, LIST_MARKER } from '@quillmere/core/wikiMarkup.ts'
import { canHaveBlockId } from '../format/blockIdAttribute.ts'
import { isParagraphLine, stripBlockId } from '../format/blockIds.ts'
import { canonicalNodeJson } from './blockChanges.ts'
import { blockPartners, wordsOfNode } from './blockPartners.ts'

type IsKnownId = (id: string) => boolean

/** Table rows, HTML, formulas, rules and the underlines of headings stop being that with an id behind them. */
const TAKES_NO_ID = /^[ \t]*(?:[|<]|\$\$|[-*_= \t]+$)/

export function nodeWithCarriedIds(oldNode: EditorNode, present: EditorNode, isKnown: IsKnownId): EditorNode {
  const restored = structuredClone(oldNode)
  const [holders, presentHolders] = [citableBlocksIn(restored), citableBlocksIn(present)]
  const reader = { textOf: canonicalNodeJson, wordsOf: wordsOfNode }
  blockPartners(holders, presentHolders, reader).forEach((place, index) => {
    const holder = holders[index]
    const blockId = presentHolders[place ?? -1]?.attrs?.blockId
    if (!holder || holder.attrs?.blockId || typeof blockId !== 'string' || isKnown(blockId)) return
    holder.attrs = { ...holder.attrs, blockId }
  })
  return restored
}

/** Does for two runs of markdown lines what `nodeWithCarriedIds` does for two nodes. */
export function textWithCarriedIds(oldText: string, present: string, isKnown: IsKnownId): string {
  const [lines, presentLines] = [oldText.split(/\r?\n/), present.split(/\r?\n/)]
  const [holders, presentHolders] = [citableLinesIn(lines), citableLinesIn(presentLines)]
  const compared = ({ line }: { line: string }) => stripBlockId(line)
  const reader = { textOf: compared, wordsOf: compared }
  let restored = oldText
  blockPartners(holders, presentHolders, reader).forEach((place, index) => {
    const holder = holders[index]
    const blockId = BLOCK_ID_TAIL.exec(presentHolders[place ?? -1]?.line ?? '')?.[1]
    if (!holder || BLOCK_ID_TAIL.test(holder.line) || !blockId || isKnown(blockId)) return
    lines[holder.index] = `${holder.line} ^${blockId}`
    restored = lines.join(lineBreakOf(oldText))
  })
  return restored
}

/** Returns the paragraphs and headings at this top-level node or in its lists. */
export function citableBlocksIn(node: EditorNode): EditorNode[] {
  if (canHaveBlockId(node.type)) return [node]
  return isListNodeType(node.type) ? (node.content ?? []).flatMap(citableBlocksIn) : []
}

/** Returns the last lines of the run's headings, paragraphs and list items. */
function citableLinesIn(lines: readonly string[]): Array<{ line: string; index: number }> {
  return lines.flatMap((line, index) => {
    const next = lines[index + 1]
    const isLast = next === undefined || LIST_MARKER.test(next) || /^#{1,6}[ \t]/.test(line)
    const takesId = (isParagraphLine(line) || LIST_MARKER.test(line)) && !TAKES_NO_ID.test(line)
    return isLast && takesId ? [{ line, index }] : []
  })
}
