// The reference texts for the targets and the results of a search.

export const REF_KINDS = ['book', 'chapter', 'message', 'selection', 'topic'] as const

export interface ParsedRef {
  kind: (typeof REF_KINDS)[number]
  /** The id of the book; for a chapter, that of the book in which it is. */
  id: string
  /** The href of a chapter, which may contain colons. */
  extra?: string
}

export const bookRef = (bookId: string): string => `book:${bookId}`

export const chapterRef = (bookId: string, href: string): string => `chapter:${bookId}:${href}`

/** Returns the reference of a result. It cannot be used as a target. */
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
  /** False for a passage without a position: it can be used in an answer, but the source cannot be opened there. */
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
