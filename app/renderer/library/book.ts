// A source of the library, as every screen sees it.

import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import type { ReaderPosition } from './position.ts'

export interface BookProgress {
  /** 0 to 100. */
  progressPercent: number
  currentChapter?: string | undefined
  lastReadAt?: number | undefined
  cfiPosition?: ReaderPosition | undefined
}

export interface Book {
  id: string
  /** A path on this machine, or the link that was imported. */
  filePath: string
  title: string
  author: string
  language: string
  format: BookFormat
  createdAt: number
  mediaPath?: string | undefined
  sourceUrl?: string | undefined
  totalChars?: number | undefined
  aiSummary?: string | undefined
  tags?: string[] | undefined
  topicId: string | null
  topicSource: 'user' | 'ai'
  /** Null until the source is opened for the first time. */
  firstOpenedAt: number | null
  progress?: BookProgress | undefined
  /** True once a transcript has a text to read; missing for other formats. */
  transcriptReady?: boolean
}

export interface TocEntry {
  id: string
  label: string
  href: string
  subitems: TocEntry[]
}

/** The cover and the contents. For a whole library they would be gigabytes, so they are read one source at a time. */
export interface BookDetails {
  /** A data URL. */
  coverData: string | null
  toc: TocEntry[]
}

const tablesById = new WeakMap<readonly Book[], ReadonlyMap<string, Book>>()

/** Returns the books by id. The table is made once for each list: the store replaces its list and never changes one. */
export function booksById(books: readonly Book[]): ReadonlyMap<string, Book> {
  const table = tablesById.get(books) ?? new Map(books.map((book) => [book.id, book]))
  tablesById.set(books, table)
  return table
}

/** Returns when the source was last read, opened or added. */
export function bookRecency({ progress, firstOpenedAt, createdAt }: Book): number {
  return Math.max(progress?.lastReadAt ?? 0, firstOpenedAt ?? 0, createdAt ?? 0)
}
