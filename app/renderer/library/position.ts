// A place in a source: "page:" and a PDF page from 1, "para:" and an article's paragraph from 0, or an EPUB CFI.

export type ReaderPosition = string

export type ParsedPosition =
  { type: 'page'; page: number } | { type: 'para'; para: number } | { type: 'cfi'; cfi: string } | { type: 'unknown' }

/** Pages count from 1. */
export const pagePosition = (page: number): ReaderPosition => `page:${page}`
/** Paragraphs count from 0. */
export const paraPosition = (para: number): ReaderPosition => `para:${para}`

export function parseReaderPosition(text: ReaderPosition): ParsedPosition {
  if (text.startsWith('epubcfi(')) return { type: 'cfi', cfi: text }
  const number = Number.parseInt(text.slice('page:'.length), 10)
  if (!Number.isNaN(number)) {
    if (text.startsWith('page:')) return { type: 'page', page: number }
    if (text.startsWith('para:')) return { type: 'para', para: number }
  }
  return { type: 'unknown' }
}
