// The texts by which a search names its targets and its results.

export const REF_KINDS = ['book', 'chapter', 'message', 'selection', 'topic'] as const

export interface ParsedRef {
  kind: (typeof REF_KINDS)[number]
  /** Of a chapter: the book's id. */
  id: string
  /** Of a chapter: its href, which may hold colons itself. */
  extra?: string
}

export const bookRef = (bookId: string): string => `book:${bookId}`

export const chapterRef = (bookId: string, href: string): string => `chapter:${bookId}:${href}`

/** Names a result, and is no target. */
export const bookResultRef = (bookId: string, chunkId: string): string => `res:book:${bookId}:${chunkId}`

export function parseRef(text: unknown): ParsedRef | null {
  const [prefix, rest] = typeof text === 'string' ? splitAtColon(text) : []
  const kind = REF_KINDS.find((known) => known === prefix)
  if (!kind || !rest) return null
  if (kind !== 'chapter') return { kind, id: rest }
  const [id, extra] = splitAtColon(rest)
  return id && extra ? { kind, id, extra } : null
}

function splitAtColon(text: string): string[] {
  return /^([^:]*):(.*)$/s.exec(text)?.slice(1) ?? []
}

export interface ToolSearchResult {
  snippet: string
  /** A passage without a position cannot be found in its source again: it may inform an answer, but is no citation. */
  citable: boolean
  book: { bookRef: string; bookTitle: string; chunkId: string; chapterTitle?: string }
}

interface Hit {
  chapterTitle?: string | null | undefined
  chunk: { id: string; bookId: string; text: string; cfiStart: string | null; chapterTitle?: string | null | undefined }
}

export function hitToSearchResult(hit: Hit, bookTitles: ReadonlyMap<string, string>): ToolSearchResult {
  const { id: chunkId, bookId, text, cfiStart } = hit.chunk
  const chapterTitle = hit.chapterTitle || hit.chunk.chapterTitle
  const book = { bookRef: bookRef(bookId), bookTitle: bookTitles.get(bookId) ?? bookId, chunkId }
  return { snippet: text, citable: Boolean(cfiStart), book: chapterTitle ? { ...book, chapterTitle } : book }
}
