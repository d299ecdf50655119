// Writes a document over the text that it was loaded from. A block that the user has not changed is written as its
// source, with the empty lines and line ends it had; only changed blocks pass the writer. The editor calls this at
// every key, so all that is known about a node is kept for as long as the node lives.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import type { Node as LiveNode } from '@tiptap/pm/model'
import { readBlocks, writeBlock } from './blockMarkdown.ts'
import { inSpellingOf } from './keepSpelling.ts'
import { type PageSource, type SourceBlock, withPlainLineEnds } from './pageSource.ts'

export type PageWriter = (doc: LiveNode) => string

const EMPTY_PARAGRAPH = '&nbsp;'
const HAS_EMPTY_LINE = /\n[ \t\r]*\n/

/** A top-level node of the document that is being written. */
interface Block {
  node: EditorNode
  /** The places of the source blocks that are equal to it. */
  equals: readonly number[]
  /** The last result for it as a changed block, which depends on its origin. */
  changed?: { origin: number | undefined; text: string }
  /** The last check that it can stand directly below a text. */
  seam?: { above: string; holds: boolean }
}

/** A block, and the place of the source block that it is or once was. */
interface Placed {
  block: Block
  origin?: number
  isUnchanged: boolean
}

export function createPageWriter(source: PageSource): PageWriter {
  const places = Map.groupBy(source.blocks.keys(), (place) => JSON.stringify(source.blocks[place]?.node))
  const known = new WeakMap<LiveNode, Block>()
  const write = blockJoiner(source)

  function blockOf(live: LiveNode): Block {
    let block = known.get(live)
    if (!block) {
      const node: EditorNode = live.toJSON()
      block = { node, equals: places.get(JSON.stringify(node)) ?? [] }
      known.set(live, block)
    }
    return block
  }

  return (doc) => write(placeBlocks(doc.children.map(blockOf), source.blocks))
}

/** Everything in the writer's own spelling. */
export function writeWithoutSource(nodes: readonly EditorNode[]): string {
  const placed = nodes.map((node) => ({ block: { node, equals: [] }, isUnchanged: false }))
  return blockJoiner({ blocks: [], tail: '', lineEnd: '\n' })(placed).trimEnd()
}

function placeBlocks(blocks: readonly Block[], sources: readonly SourceBlock[]): Placed[] {
  const placed = blocks.map((block): Placed => ({ block, isUnchanged: false }))
  const isTaken = new Uint8Array(sources.length)
  function take(entry: Placed | undefined, place: number | undefined): boolean {
    if (!entry || place === undefined || isTaken[place] || !includesSorted(entry.block.equals, place)) return false
    entry.origin = place
    entry.isUnchanged = true
    isTaken[place] = 1
    return true
  }

  // Equal heads and tails first: blocks that look alike can be spelled differently.
  let head = 0
  while (take(placed[head], head)) head++
  let tail = 1
  while (placed.length - tail >= head && take(placed.at(-tail), sources.length - tail)) tail++
  const middle = placed.slice(head, placed.length - tail + 1)

  let expected = head
  for (const entry of middle) {
    const free = () => entry.block.equals.filter((place) => !isTaken[place])
    // An empty paragraph is more likely a new one than one that has moved.
    const isFound =
      take(entry, expected) || (!isEmptyParagraph(entry.block.node) && take(entry, nearest(free(), expected)))
    if (isFound) expected = (entry.origin ?? 0) + 1
  }

  // A changed block stems from a source block of its type that is missing at about its place.
  expected = head
  for (const entry of middle) {
    for (let place = expected; entry.origin === undefined && place < sources.length && !isTaken[place]; place++) {
      if (sources[place]?.node.type !== entry.block.node.type) continue
      entry.origin = place
      isTaken[place] = 1
    }
    if (entry.origin !== undefined) expected = entry.origin + 1
  }
  return placed
}

function blockJoiner({ blocks: sources, tail, lineEnd }: PageSource): (placed: Placed[]) => string {
  const emptyLine = lineEnd + lineEnd
  const sourceOf = (entry: Placed | undefined) => (entry?.origin === undefined ? undefined : sources[entry.origin])
  const respell = speller(sources)
  const last = sources.at(-1)
  const isLastOpen = last?.node.type === 'codeBlock' && !startsBlock(`${last.text}\n\n`, 'text')

  function changedText({ block, origin }: Placed): string {
    if (!block.changed || block.changed.origin !== origin) {
      const text = respell(writeBlock(block.node), origin === undefined ? undefined : sources[origin])
      block.changed = { origin, text: text.replaceAll('\n', lineEnd) }
    }
    return block.changed.text
  }

  function textOf(entry: Placed, above: Placed | undefined, isLast: boolean): string {
    const source = sourceOf(entry)
    const text = source && entry.isUnchanged ? source.text : changedText(entry)
    // Below a list an indented block would become part of it, and code that is never closed takes all that follows.
    const isSwallowed =
      /^[ \t]/.test(text) &&
      isListNodeType(above?.block.node.type ?? '') &&
      !(follows(entry, above) && above?.isUnchanged)
    const swallows = isLastOpen && source === last && !isLast
    return isSwallowed || swallows ? writeBlock(entry.block.node).replaceAll('\n', lineEnd) : text
  }

  function gapBefore(entry: Placed, text: string, above: Placed, aboveText: string): string {
    const gap = follows(entry, above) ? sourceOf(entry)?.gapBefore : undefined
    if (gap === undefined) return emptyLine
    if ((entry.isUnchanged && above.isUnchanged) || HAS_EMPTY_LINE.test(gap)) return gap
    const { block } = entry
    if (block.seam?.above !== aboveText) {
      block.seam = { above: aboveText, holds: aboveText !== '' && startsBlock(aboveText + gap, text) }
    }
    return block.seam.holds ? gap : emptyLine
  }

  return (placed) => {
    const isKept = (entry: Placed) => (entry.isUnchanged ? sourceOf(entry)?.text : changedText(entry)) !== ''
    const kept = placed.slice(0, placed.findLastIndex(isKept) + 1)
    const parts = [sources[0]?.gapBefore ?? '']
    let aboveText = ''
    let filled: Placed | undefined
    for (const [index, entry] of kept.entries()) {
      const above = kept[index - 1]
      let text = textOf(entry, filled, index === kept.length - 1)
      if (text === '' && !emptyLinesCount(filled, entry, above, kept[index + 1])) text = EMPTY_PARAGRAPH
      if (above) parts.push(gapBefore(entry, text, above, aboveText))
      parts.push(text)
      aboveText = text
      if (text !== '') filled = entry
    }
    return parts.join('') + (sources.length > 0 || kept.length === 0 ? tail : '')
  }
}

/** Empty lines stand for an empty paragraph, but not at the start of the page, nor where they could be inside a list. */
function emptyLinesCount(filled: Placed | undefined, entry: Placed, above?: Placed, below?: Placed): boolean {
  if (!filled) return false
  const isAsLoaded = entry.isUnchanged && follows(entry, above) && below !== undefined && follows(below, entry)
  return isAsLoaded || !isListNodeType(filled.block.node.type) || !isListNodeType(below?.block.node.type ?? '')
}

/** Gives a changed block the spelling of its source, as far as that reads back the same. */
function speller(sources: readonly SourceBlock[]): (changed: string, origin: SourceBlock | undefined) => string {
  const written = new Map<SourceBlock, string>()
  const definitions = sources
    .filter(({ node, text }) => node.type === 'wikiRawBlock' && text.trimStart().startsWith('['))
    .map(({ text }) => `${withPlainLineEnds(text)}\n\n`)
    .join('')

  return (changed, origin) => {
    // Containers and tables have a normal form, which a change brings about.
    if (!origin || changed === '' || ['wikiContainer', 'table'].includes(origin.node.type)) return changed
    const before = written.get(origin) ?? writeBlock(origin.node)
    written.set(origin, before)
    const source = withPlainLineEnds(origin.text)
    const guess = source === before ? null : inSpellingOf(source, before, changed)
    if (guess === null || guess === changed) return changed
    const read = readBlocks(definitions + guess).filter(({ start }) => start >= definitions.length)
    return read.map(({ node }) => writeBlock(node)).join('\n\n') === changed ? guess : changed
  }
}

function follows(entry: Placed, above: Placed | undefined): boolean {
  return above?.origin !== undefined && entry.origin === above.origin + 1
}

function startsBlock(above: string, text: string): boolean {
  const before = withPlainLineEnds(above)
  return readBlocks(before + withPlainLineEnds(text)).some(({ start }) => start === before.length)
}

function isEmptyParagraph({ type, content }: EditorNode): boolean {
  return type === 'paragraph' && !content?.length
}

function nearest(places: readonly number[], expected: number): number | undefined {
  return places.find((place) => place >= expected) ?? places.at(-1)
}

function includesSorted(places: readonly number[], place: number): boolean {
  let low = 0
  for (let high = places.length; low < high; ) {
    const middle = (low + high) >> 1
    if ((places[middle] ?? 0) < place) low = middle + 1
    else high = middle
  }
  return places[low] === place
}
