// The readers of everything but EPUB. Each is one entry here.

import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import type { ComponentType } from 'react'
import { ArticleReader } from './article/ArticleReader.tsx'
import { PdfReader } from './pdf/PdfReader.tsx'
import { PlainTextReader } from './text/PlainTextReader.tsx'
import type { FormatReaderProps } from './types.ts'

export interface FormatReader {
  Reader: ComponentType<FormatReaderProps>
  /** True if the text takes the reader's font. */
  hasFontSettings: boolean
}

export const FORMAT_READERS: Partial<Record<BookFormat, FormatReader>> = {
  pdf: { Reader: PdfReader, hasFontSettings: false },
  article: { Reader: ArticleReader, hasFontSettings: true },
}

/** Returns whether a pane can show a source of this format. A recording is read on a page of its own. */
export function hasEmbeddedReader(format: BookFormat): boolean {
  return format === 'epub' || format in FORMAT_READERS
}

/** The reader for a format that only a newer release knows. */
export const PLAIN_TEXT_READER: FormatReader = { Reader: PlainTextReader, hasFontSettings: false }
