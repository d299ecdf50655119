// Writes a document over the text that it was loaded from. A block that the user has not changed is written as its
// source, with the empty lines and line ends it had; only changed blocks pass the writer. The editor calls this at
// every key, so all that is known about a node is kept for as long as the node lives.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import type { Node as LiveNode } from '@tiptap/pm/model'
import { readBlocks, writeBlock } from './blockMarkdown.ts'
import { type ComparedBlock, type PlacedBlock, placeBlocks } from './blockOrigins.ts'
import { createSpeller } from './keepSpelling.ts'
import { type PageSource, usualLineEnd, withPlainLineEnds } from './pageSource.ts'
import { escapeUnclosedBlocks, opensBlock } from './syntax/unclosedBlocks.ts'

export type PageWriter = (doc: LiveNode) => string

const EMPTY_PARAGRAPH = '&nbsp;'
const HAS_EMPTY_LINE = /\n[ \t\r]*\n/

interface Block extends ComparedBlock {
  /** The text that was last written for the node as a changed block. It depends on the block's origin. */
  changed?: { origin: number | undefined; text: string }
  /** The last decision about what joins the node to the text above. */
  seam?: Seam & { aboveText: string; wanted: Seam }
}

type Placed = PlacedBlock<Block>

/** A block's text, and the line ends before it. */
interface Seam {
  gap: string
  text: string
}

export function createPageWriter(source: PageSource): PageWriter {
  const places = Map.groupBy(source.blocks.keys(), (place) => JSON.stringify(source.blocks[place]?.node))
  const known = new WeakMap<LiveNode, Block>()
  const join = createJoiner(source)

  function blockOf(live: LiveNode): Block {
    let block = known.get(live)
    if (!block) {
      const node: EditorNode = live.toJSON()
      block = { node, equals: places.get(JSON.stringify(node)) ?? [] }
      known.set(live, block)
    }
    return block
  }

  return (doc) => join(placeBlocks(doc.children.map(blockOf), source.blocks))
}

/** Writes everything in the writer's own spelling. */
export function writeWithoutSource(nodes: readonly EditorNode[]): string {
  const placed = nodes.map((node) => ({ block: { node, equals: [] }, isUnchanged: false }))
  return createJoiner({ blocks: [], tail: '', lineEnd: '\n' })(placed).trimEnd()
}

function createJoiner({ blocks: sources, tail, lineEnd }: PageSource): (placed: Placed[]) => string {
  const emptyLine = lineEnd + lineEnd
  const spell = createSpeller(sources)
  const sourceOf = ({ origin }: Placed) => (origin === undefined ? undefined : sources[origin])
  const writtenAnew = ({ block }: Placed) => writeBlock(block.node).replaceAll('\n', lineEnd)
  // The last block may be code whose fence is never closed: it would take all that the user adds below it.
  const last = sources.at(-1)
  const openCode = last?.node.type === 'codeBlock' && !startsBlock(last.text + emptyLine, 'text') ? last : undefined

  function textOf(entry: Placed): string {
    const { block, origin, isUnchanged } = entry
    const source = sourceOf(entry)
    if (source && isUnchanged) return source.text
    if (!block.changed || block.changed.origin !== origin) {
      const written = writeBlock(block.node)
      const text = source ? spell(written, source) : written
      block.changed = { origin, text: text.replaceAll('\n', usualLineEnd(source?.text ?? '') ?? lineEnd) }
    }
    return block.changed.text
  }

  /**
   * Returns the texts with escaped lines. Null in the usual case that no changed block has a line which could be left
   * open.
   */
  function escapedTexts(entries: readonly Placed[]): string[] | null {
    if (!entries.some((entry) => !entry.isUnchanged && opensBlock(textOf(entry)))) return null
    return escapeUnclosedBlocks(
      entries.map((entry) => ({ text: textOf(entry), isParagraph: entry.block.node.type === 'paragraph' })),
    )
  }

  /**
   * Returns what joins a block to the text above. A block that stands directly below another, or is indented, can
   * become part of a new or changed neighbour.
   */
  function seamBelow(aboveText: string, entry: Placed, wanted: Seam): Seam {
    if (HAS_EMPTY_LINE.test(wanted.gap) && !/^[ \t]/.test(wanted.text)) return wanted
    const { seam } = entry.block
    if (seam?.aboveText === aboveText && seam.wanted.gap === wanted.gap && seam.wanted.text === wanted.text) return seam
    const found = [wanted, { ...wanted, gap: emptyLine }].find(({ gap, text }) => startsBlock(aboveText + gap, text))
    entry.block.seam = { ...(found ?? { gap: emptyLine, text: writtenAnew(entry) }), aboveText, wanted }
    return entry.block.seam
  }

  return (placed) => {
    const kept = placed.slice(0, placed.findLastIndex((entry) => textOf(entry) !== '') + 1)
    const escaped = escapedTexts(kept)
    const parts = [sources[0]?.gapBefore ?? '']
    let filled: { entry: Placed; text: string } | undefined
    for (const [index, entry] of kept.entries()) {
      const [above, below] = [kept[index - 1], kept[index + 1]]
      let text = below && openCode && sourceOf(entry) === openCode ? writtenAnew(entry) : textOf(entry)
      if (escaped && !entry.isUnchanged && entry.block.node.type === 'paragraph') text = escaped[index] ?? text
      if (text === '' && !emptyLinesCount(filled?.entry, entry, below)) text = EMPTY_PARAGRAPH

      let gap = above ? emptyLine : ''
      if (above && follows(entry, above)) gap = sourceOf(entry)?.gapBefore ?? gap
      if (filled && !(above === filled.entry && isAsLoaded(entry, above))) {
        if (text === '' || above !== filled.entry) gap = HAS_EMPTY_LINE.test(gap) ? gap : emptyLine
        if (text !== '') ({ gap, text } = seamBelow(filled.text, entry, { gap, text }))
      }
      parts.push(gap, text)
      if (text !== '') filled = { entry, text }
    }
    return parts.join('') + (sources.length > 0 || kept.length === 0 ? tail : '')
  }
}

/**
 * Returns whether empty lines can stand for an empty paragraph: not at the start of the page, nor where they would join
 * two lists.
 */
function emptyLinesCount(filled: Placed | undefined, entry: Placed, below: Placed | undefined): boolean {
  if (!filled || !below) return false
  if (isAsLoaded(entry, filled) && isAsLoaded(below, entry)) return true
  return !isListNodeType(filled.block.node.type) || !isListNodeType(below.block.node.type)
}

function follows(entry: Placed, above: Placed): boolean {
  return above.origin !== undefined && entry.origin === above.origin + 1
}

function isAsLoaded(entry: Placed, above: Placed): boolean {
  return entry.isUnchanged && above.isUnchanged && follows(entry, above)
}

function startsBlock(above: string, text: string): boolean {
  const before = withPlainLineEnds(above)
  return readBlocks(before + withPlainLineEnds(text)).some(({ start }) => start === before.length)
}
