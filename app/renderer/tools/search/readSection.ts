// Reads a book's passages in order, up to a limit: a whole chapter, or those around one passage.

import { select } from '../../db/query.ts'

const MAX_BEFORE = 10
const MAX_AFTER = 20

export interface SectionRequest {
  bookId: string
  /** The chapter to read, if no `paragraphId` is given. */
  chapterId?: string
  /** The passage in the middle of the section. It is found in any book, whatever `bookId` says. */
  paragraphId?: string
  before?: number
  after?: number
  /** The most characters to read. The passage that reaches the limit is kept whole. */
  maxChars?: number
}

export interface SectionSegment {
  paragraphId: string
  seq: number
  text: string
  cfiStart: string | null
  cfiEnd: string | null
}

export interface SectionRead {
  bookId: string
  /** The chapter that was read; null when there is no such chapter or passage. */
  chapterId: string | null
  chapterTitle: string | null
  segments: SectionSegment[]
  /** True when the limit left passages unread. */
  truncated: boolean
}

interface Place {
  bookId: string
  chapterId: string
  chapterTitle: string | null
  /** The place of the passage that was asked for. */
  seq?: number
}

export async function readSection(request: SectionRequest): Promise<SectionRead> {
  const { bookId, chapterId, paragraphId, before = 2, after = 5, maxChars = 6000 } = request
  if (Boolean(chapterId) === Boolean(paragraphId)) {
    throw new Error('readSection: 必须恰好传入 chapterId（模式A）或 paragraphId（模式B）其中之一')
  }
  const [place] = await (chapterId
    ? select<Place>(
        `SELECT book_id AS bookId, id AS chapterId, chapter_title AS chapterTitle
         FROM chapter_chunks WHERE id = ? AND book_id = ?`,
        [chapterId, bookId],
      )
    : select<Place>(
        `SELECT p.book_id AS bookId, c.id AS chapterId, c.chapter_title AS chapterTitle, p.seq
         FROM paragraph_chunks p JOIN chapter_chunks c ON c.id = p.chapter_chunk_id WHERE p.id = ?`,
        [paragraphId],
      ))
  if (!place) return { bookId, chapterId: null, chapterTitle: null, segments: [], truncated: false }

  const { seq, ...chapter } = place
  const bounds = seq === undefined ? [] : [Math.max(0, seq - clamp(before, MAX_BEFORE)), seq + clamp(after, MAX_AFTER)]
  const rows = await select<SectionSegment>(
    `SELECT id AS paragraphId, seq, text, cfi_start AS cfiStart, cfi_end AS cfiEnd FROM paragraph_chunks
     WHERE chapter_chunk_id = ? ${bounds.length > 0 ? 'AND seq BETWEEN ? AND ?' : ''} ORDER BY seq`,
    [chapter.chapterId, ...bounds],
  )
  const segments = upTo(maxChars, rows)
  return { ...chapter, segments, truncated: segments.length < rows.length }
}

function upTo(maxChars: number, rows: readonly SectionSegment[]): SectionSegment[] {
  const segments: SectionSegment[] = []
  let chars = 0
  for (const row of rows) {
    segments.push(row)
    chars += row.text.length
    if (chars >= maxChars) break
  }
  return segments
}

function clamp(count: number, max: number): number {
  return Math.min(Math.max(count, 0), max)
}
