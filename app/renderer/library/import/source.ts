// What the import takes, and what each kind of source makes of it. A new kind is a parser in a file of its own and its
// name in the list of parsers.ts; it loads large libraries only when it reads something. The extensions of the
// files are listed in core/src/sourceFormats.ts.

import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import { readFile } from '../../platform/index.ts'
import type { BookDetails } from '../book.ts'

/** A page as the browser extension saw it, once its fields are checked. */
export interface ExtensionPayload {
  url: string
  title: string
  /** Empty for the page of a video. */
  html: string
  siteName?: string | undefined
  capturedAt?: number | undefined
}

export interface LocalSource {
  type: 'path'
  /** A path on this machine, or a link. */
  path: string
}

export interface PickedSource {
  type: 'file'
  file: File
  /** The file's name. */
  path: string
}

export interface CapturedSource {
  type: 'extension'
  /** The page's address. */
  path: string
  extensionPayload: ExtensionPayload
}

export type BookSource = LocalSource | PickedSource
export type ImportInput = BookSource | CapturedSource

export interface QuickParseResult extends BookDetails {
  /** May be empty. */
  title: string
  author: string
  /** Two letters, or empty. */
  language: string
  format: BookFormat
  /** What the source is about, in a few lines. */
  seedText?: string | undefined
  /** Text or sanitised HTML, where reading it takes no time. */
  rawText?: string | undefined
  /** The file to play. */
  mediaPath?: string | undefined
  /** Left out for an article: its own link is stored. */
  sourceUrl?: string | undefined
}

export interface DeepParseResult {
  totalChars: number
  rawText?: string | undefined
  /** The document holds only pictures of its pages. */
  scanError?: 'SCANNED_PDF' | undefined
}

export interface BookParser {
  /** The extensions of the files that it reads, in lower case and without the dot. */
  readonly supportedExtensions: readonly string[]
  /** Returns whether the parser reads this link or captured page. The first parser in the list that does gets it. */
  supportsPage?(page: LocalSource | CapturedSource): boolean
  /** Reads what the library shows at once. A failure's message begins with its code. */
  quickParse(input: ImportInput): Promise<QuickParseResult>
  /** Reads the source whole, in the background. Left out where there is nothing to read. */
  deepParse?(input: ImportInput): Promise<DeepParseResult>
}

/** Returns the bytes of a file in a buffer of their own. */
export async function toBuffer(source: BookSource): Promise<ArrayBuffer> {
  if (source.type === 'file') return source.file.arrayBuffer()
  const bytes = await readFile(source.path)
  const isWhole = bytes.byteLength === bytes.buffer.byteLength
  return (isWhole ? bytes : bytes.slice()).buffer as ArrayBuffer
}

/** A negative start counts from the end of the file. */
export async function readPart(source: BookSource, start: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
  if (source.type === 'path') return (await readFile(source.path, { start, length })) as Uint8Array<ArrayBuffer>
  const from = start < 0 ? Math.max(0, source.file.size + start) : start
  return new Uint8Array(await source.file.slice(from, from + length).arrayBuffer())
}

export function isWebAddress(path: string): boolean {
  return path.startsWith('http://') || path.startsWith('https://')
}
