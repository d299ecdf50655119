// The readers of everything but EPUB. Each is one entry here.

import type { ComponentType } from 'react'
import type { BookFormat } from '../library/book.ts'
import { ArticleReader } from './article/ArticleReader.tsx'
import { PdfReader } from './pdf/PdfReader.tsx'
import { PlainTextReader } from './text/PlainTextReader.tsx'
import type { FormatReaderProps } from './types.ts'

export interface FormatReader {
  Reader: ComponentType<FormatReaderProps>
  /** Whether the text takes the reader's font. */
  hasFontSettings: boolean
}

export const FORMAT_READERS: Partial<Record<BookFormat, FormatReader>> = {
  pdf: { Reader: PdfReader, hasFontSettings: false },
  article: { Reader: ArticleReader, hasFontSettings: true },
}

/** For a format that a newer release may have stored. */
export const PLAIN_TEXT_READER: FormatReader = { Reader: PlainTextReader, hasFontSettings: false }
