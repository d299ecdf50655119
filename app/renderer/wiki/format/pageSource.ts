// A page body taken apart into its top-level blocks, each with the exact text it came from and the space before it.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { readBlocks } from './blockMarkdown.ts'

export interface SourceBlock {
  node: EditorNode
  /** The block's text without the end of its last line. Empty for a paragraph that is written as empty lines. */
  text: string
  /** The line ends and empty lines since the block before. */
  gapBefore: string
}

/** Each block's `gapBefore` and `text`, then the tail, give the body again. */
export interface PageSource {
  blocks: SourceBlock[]
  tail: string
  lineEnd: string
}

const LINE_END = /\r\n?|\n/g

export function readPageSource(body: string): PageSource {
  const bomLength = body.startsWith('\ufeff') ? 1 : 0
  const read = readBlocks(withPlainLineEnds(body.slice(bomLength)))
  const starts = offsetsInBody(body, bomLength, read)
  const blocks: SourceBlock[] = []
  let previousEnd = 0
  for (const [index, { node }] of read.entries()) {
    const start = starts[index] ?? 0
    const text = withoutEmptyLinesAtEnd(body.slice(start, starts[index + 1]))
    const gap = body.slice(previousEnd, start)
    const gaps = index === 0 ? [gap] : splitGap(gap)
    for (const gapBefore of gaps.slice(0, -1)) blocks.push({ node: emptyParagraph(), text: '', gapBefore })
    blocks.push({ node, text, gapBefore: gaps.at(-1) ?? '' })
    previousEnd = start + text.length
  }
  return { blocks, tail: body.slice(previousEnd), lineEnd: usualLineEnd(body) ?? '\n' }
}

export function emptyParagraph(): EditorNode {
  return { type: 'paragraph', attrs: { blockId: null } }
}

/** Returns the line end that is more frequent in the text; null for a single line. */
export function usualLineEnd(text: string): string | null {
  const ends = text.match(/\r?\n/g)
  return ends && (ends.filter((end) => end === '\n').length * 2 >= ends.length ? '\n' : '\r\n')
}

export function withPlainLineEnds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

/**
 * Converts the offsets of the blocks, which were read from a text without BOM, in which each "\r\n" is one character.
 */
function offsetsInBody(body: string, bomLength: number, blocks: ReadonlyArray<{ start: number }>): number[] {
  let dropped = bomLength
  let nextPair = body.indexOf('\r\n')
  return blocks.map(({ start }) => {
    while (nextPair >= 0 && nextPair < start + dropped) {
      dropped++
      nextPair = body.indexOf('\r\n', nextPair + 2)
    }
    return start + dropped
  })
}

function withoutEmptyLinesAtEnd(text: string): string {
  let end = text.length
  for (let index = end - 1; index >= 0 && ' \t\r\n'.includes(text.charAt(index)); index--) {
    if ('\r\n'.includes(text.charAt(index))) end = index
  }
  return text.slice(0, end)
}

/**
 * Splits the line ends between two blocks. Two of them part the blocks; every further two stand for an empty paragraph
 * between them.
 */
function splitGap(gap: string): string[] {
  const ends = [...gap.matchAll(LINE_END)].map(({ 0: lineEnd, index }) => index + lineEnd.length)
  const cuts = ends.filter((_, index) => index % 2 === 1 && index + 2 < ends.length)
  return [0, ...cuts].map((from, index) => gap.slice(from, cuts[index]))
}
