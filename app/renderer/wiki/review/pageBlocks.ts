// Cuts a page into the blocks that the user reviews one by one. They join back to the very same text.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { splitMarkdownPage } from '@quillmere/core/wiki/headerLines.ts'
import { type NativeTopicDoc, parseNativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'

/** A "node" is a top-level node of a native document. */
export type BlockKind = 'frontmatter' | 'code' | 'container' | 'paragraph' | 'node'

export interface PageBlock {
  kind: BlockKind
  /** The block's lines without the last line break; of a node, its JSON. */
  text: string
  /** What separates the block from the previous one: a line break, and any blank lines. */
  before: string
}

export interface PageBlocks {
  native?: NativeTopicDoc
  blocks: PageBlock[]
  trailing: string
}

interface BlockSpan {
  kind: BlockKind
  /** The index of the first line after the block. */
  end: number
}

const CODE_OPENING = /^ {0,3}(`{3,}|~{3,})/
const CODE_CLOSING = /^ {0,3}(`{3,}|~{3,})[ \t]*\r?\n?$/
const CONTAINER_OPENING = /^ {0,3}:{3,}(?!:)[ \t]*\S/
const CONTAINER_CLOSING = /^ {0,3}:{3,}[ \t]*\r?\n?$/

export function splitBlocks(text: string): PageBlocks {
  const native = parseNativeTopicDoc(text)
  return native ? splitNative(native) : splitMarkdown(text)
}

export function joinBlocks({ native, blocks, trailing }: PageBlocks): string {
  if (!native) return blocks.map(({ before, text }) => before + text).join('') + trailing
  const head = blocks.find(({ kind }) => kind === 'frontmatter')?.text ?? ''
  const content = blocks.filter(({ kind }) => kind === 'node').map(nodeOfBlock)
  return serializeNativeTopicDoc({ ...native, head, doc: { ...native.doc, content } })
}

export function nodeOfBlock({ text }: PageBlock): EditorNode {
  return JSON.parse(text)
}

export function splitNative(native: NativeTopicDoc): PageBlocks {
  const nodes = (native.doc.content ?? []).map(
    (node): PageBlock => ({ kind: 'node', text: JSON.stringify(node), before: '' }),
  )
  return { native, blocks: [{ kind: 'frontmatter', text: native.head, before: '' }, ...nodes], trailing: '' }
}

function splitMarkdown(text: string): PageBlocks {
  // A byte-order mark belongs to the page: it must not travel with the first block.
  let separator = text.startsWith('\uFEFF') ? '\uFEFF' : ''
  const lines = text.slice(separator.length).match(/[^\n]*\n|[^\n]+/g) ?? []
  const { header } = splitMarkdownPage(text)
  const headerEnd = header ? header.lines.length + 2 : 0
  const blocks: PageBlock[] = []
  for (let start = 0; start < lines.length; ) {
    if (isBlank(lines[start])) {
      separator += lines[start++]
      continue
    }
    let { kind, end }: BlockSpan = start < headerEnd ? { kind: 'frontmatter', end: headerEnd } : blockAt(lines, start)
    while (isBlank(lines[end - 1])) end--
    const whole = lines.slice(start, end).join('')
    const lineBreak = ['\r\n', '\n'].find((ending) => whole.endsWith(ending)) ?? ''
    blocks.push({ kind, text: whole.slice(0, whole.length - lineBreak.length), before: separator })
    separator = lineBreak
    start = end
  }
  return { blocks, trailing: separator }
}

function blockAt(lines: readonly string[], start: number): BlockSpan {
  const line = lines[start] ?? ''
  if (CODE_OPENING.test(line)) return { kind: 'code', end: endOfCode(lines, start) }
  if (CONTAINER_OPENING.test(line)) return { kind: 'container', end: endOfContainer(lines, start) }
  let end = start + 1
  while (continuesParagraph(lines[end])) end++
  return { kind: 'paragraph', end }
}

function continuesParagraph(line: string | undefined): boolean {
  return line !== undefined && !isBlank(line) && !CODE_OPENING.test(line) && !CONTAINER_OPENING.test(line)
}

function endOfCode(lines: readonly string[], start: number): number {
  const fence = CODE_OPENING.exec(lines[start] ?? '')?.[1] ?? ''
  for (let index = start + 1; index < lines.length; index++) {
    if (CODE_CLOSING.exec(lines[index] ?? '')?.[1]?.startsWith(fence)) return index + 1
  }
  return lines.length
}

function endOfContainer(lines: readonly string[], start: number): number {
  let depth = 1
  let index = start + 1
  while (depth > 0 && index < lines.length) {
    const line = lines[index] ?? ''
    if (CONTAINER_CLOSING.test(line)) depth--
    else if (CONTAINER_OPENING.test(line)) depth++
    index = CODE_OPENING.test(line) ? endOfCode(lines, index) : index + 1
  }
  return index
}

function isBlank(line: string | undefined): boolean {
  return line?.trim() === ''
}
