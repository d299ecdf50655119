// A place in a source: "page:" and a PDF page from 1, "para:" and an article's paragraph from 0, or an EPUB CFI.

export type ReaderPosition = string

export type ParsedPosition =
  { type: 'page'; page: number } | { type: 'para'; para: number } | { type: 'cfi'; cfi: string } | { type: 'unknown' }

/** Pages count from 1. */
export const pagePosition = (page: number): ReaderPosition => `page:${page}`
/** Paragraphs count from 0. `passed` is the share of a long paragraph that lies before the position. */
export const paraPosition = (para: number, passed = 0): ReaderPosition =>
  `para:${para}${passed > 0 ? Math.min(passed, 0.9999).toFixed(4).slice(1) : ''}`

export function passedShareOf(position: ReaderPosition): number {
  return Number(/^para:\d+(\.\d+)$/.exec(position)?.[1] ?? 0)
}

export function parseReaderPosition(text: ReaderPosition): ParsedPosition {
  if (text.startsWith('epubcfi(')) return { type: 'cfi', cfi: text }
  const number = Number.parseInt(text.slice('page:'.length), 10)
  if (!Number.isNaN(number)) {
    if (text.startsWith('page:')) return { type: 'page', page: number }
    if (text.startsWith('para:')) return { type: 'para', para: number }
  }
  return { type: 'unknown' }
}
