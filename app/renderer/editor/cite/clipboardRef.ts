// The record on the clipboard of where copied text comes from, so that the page editor can cite it on paste. It lies
// beside the text as a type of its own and, for writers that may set none, in an attribute of the copied HTML.

import type { ReaderPosition } from '../../library/position.ts'

export const CLIPBOARD_REF_MIME = 'application/x-quillmere-ref'
export const CLIPBOARD_REF_ATTR = 'data-quillmere-ref'

export interface BookRefBlock {
  /** The place in the source; null where the reader knows no positions. */
  position: ReaderPosition | null
  text: string
}

/** Text out of a reader, one block a line. */
export interface BookClipboardRef {
  v: 1
  kind: 'book'
  bookId: string
  blocks: BookRefBlock[]
}

/** Blocks of a wiki page. This record is written without a kind. */
export interface PageClipboardRef {
  v: 1
  kind?: undefined
  rel: string
  title: string
  blocks: Array<{ blockId: string; text: string }>
}

export type ClipboardRef = BookClipboardRef | PageClipboardRef

export function isBookClipboardRef(ref: ClipboardRef): ref is BookClipboardRef {
  return ref.kind === 'book'
}

export function serializeClipboardRef(ref: ClipboardRef): string {
  return JSON.stringify(ref)
}

/** Returns the record, or null unless every field is valid. */
export function parseClipboardRef(text: string | null | undefined): ClipboardRef | null {
  const ref = parsedObject(text)
  if (ref?.v !== 1) return null
  if (ref.kind === 'book') {
    const blocks = blocksOf(ref.blocks, (block) =>
      isText(block.text) && (block.position === null || isText(block.position))
        ? { position: block.position, text: block.text }
        : null,
    )
    return isText(ref.bookId) && ref.bookId && blocks ? { v: 1, kind: 'book', bookId: ref.bookId, blocks } : null
  }
  if (ref.kind !== undefined && ref.kind !== 'page') return null
  const blocks = blocksOf(ref.blocks, ({ blockId, text }) =>
    isText(blockId) && isText(text) ? { blockId, text } : null,
  )
  return isText(ref.rel) && isText(ref.title) && blocks ? { v: 1, rel: ref.rel, title: ref.title, blocks } : null
}

export function readClipboardRef(clipboard: DataTransfer | null | undefined): ClipboardRef | null {
  if (!clipboard) return null
  const ref = parseClipboardRef(clipboard.getData(CLIPBOARD_REF_MIME))
  if (ref) return ref
  const html = clipboard.getData('text/html')
  if (!html.includes(CLIPBOARD_REF_ATTR)) return null
  const carrier = new DOMParser().parseFromString(html, 'text/html').querySelector(`[${CLIPBOARD_REF_ATTR}]`)
  return parseClipboardRef(carrier?.getAttribute(CLIPBOARD_REF_ATTR))
}

/** Returns one block for each line that holds text, all at the same position. */
export function bookRefBlocks(text: string, position: ReaderPosition | null): BookRefBlock[] {
  const lines = textLines(text)
  return (lines.length > 0 ? lines : [text]).map((line) => ({ position, text: line }))
}

export function textLines(text: string): string[] {
  return text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean)
}

type Fields = Record<string, unknown>

const isText = (value: unknown): value is string => typeof value === 'string'

function parsedObject(text: string | null | undefined): Fields | null {
  try {
    const value: unknown = JSON.parse(text ?? '')
    return typeof value === 'object' ? (value as Fields | null) : null
  } catch {
    return null
  }
}

/** Returns the blocks, or null as soon as one of them is refused. */
function blocksOf<Block>(value: unknown, read: (block: Fields) => Block | null): Block[] | null {
  if (!Array.isArray(value)) return null
  const blocks = value.map((block) => (typeof block === 'object' && block ? read(block as Fields) : null))
  return blocks.every((block) => block !== null) ? (blocks as Block[]) : null
}
