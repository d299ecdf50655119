// The records with which the book search answers, ready to be cited. They are shaped for a research loop, whose
// action and question each record names.

import { bookRef, bookResultRef, chapterRef, hitToSearchResult, parseRef } from '@quillmere/core/tools/refs.ts'
import type { BookHit } from './bookHits.ts'
import { excerptForRank, excerptWithBudget, takeCodePoints } from './excerpts.ts'

const NEIGHBOR_EXCERPT_BUDGET = 400
const CONTEXT_NOTE_MAX = 200

export interface SearchAction {
  query: string
  actionId?: string
  questionId?: string
  targetRefs?: readonly string[]
}

export interface SourceCoverage {
  sourceRef: string
  coverage: 'complete' | 'partial'
  reason: 'full_text_loaded' | 'semantic_hits' | 'chapter_fully_read' | 'structural_sample' | 'skeleton_first_paragraph'
}

type Placement = { origin: 'search_anchor'; rank: number } | { origin: 'structural_neighbor' }

export interface BookSearchResult {
  resultRef: string
  actionId: string | undefined
  questionId: string | undefined
  source: 'book'
  title: string
  snippet: string
  /** The length of the passage that the snippet is cut from. */
  snippetSourceChars?: number
  citable: boolean
  book: {
    bookRef: string
    bookTitle: string
    chunkId: string
    chapterTitle?: string
    /** The reference of the passage's chapter. */
    coverageUnitRef?: string
    /** The whole passage. */
    text: string
    cfiStart?: string
    cfiEnd?: string
    contextNote?: string
    origin?: Placement['origin']
  }
  contextNoteSourceChars?: number
  directRead?: true
  sourceCoverage: SourceCoverage
  /**
   * The table of contents and how to answer from it. Only the first record of a reading by that table has this text.
   */
  coverageContext?: string
}

export function hitToBookResult(
  hit: BookHit,
  { query, actionId, questionId, targetRefs }: SearchAction,
  bookTitles: ReadonlyMap<string, string>,
  placement: Placement,
): BookSearchResult {
  const { id, bookId, text, contextText } = hit.chunk
  const { citable, book } = hitToSearchResult(hit, bookTitles)
  const sourceRef = targetRefs?.find((ref) => parseRef(ref)?.id === bookId) ?? bookRef(bookId)
  return {
    resultRef: bookResultRef(bookId, id),
    actionId,
    questionId,
    source: 'book',
    title: resultTitle(book.bookTitle, book.chapterTitle),
    snippet:
      placement.origin === 'search_anchor'
        ? excerptForRank(text, placement.rank, query)
        : excerptWithBudget(text, NEIGHBOR_EXCERPT_BUDGET, query),
    snippetSourceChars: text.length,
    citable,
    book: {
      ...book,
      ...(hit.chapterHref && { coverageUnitRef: chapterRef(bookId, hit.chapterHref) }),
      text,
      ...knownPositions(hit.chunk),
      ...(contextText && { contextNote: takeCodePoints(contextText, CONTEXT_NOTE_MAX) }),
      origin: placement.origin,
    },
    ...(contextText && { contextNoteSourceChars: contextText.length }),
    ...(hit.directRead && { directRead: true }),
    sourceCoverage: hit.directRead
      ? { sourceRef, coverage: 'complete', reason: 'full_text_loaded' }
      : { sourceRef, coverage: 'partial', reason: 'semantic_hits' },
  }
}

export function resultTitle(bookTitle: string, chapterTitle: string | null | undefined): string {
  return chapterTitle ? `${bookTitle} · ${chapterTitle}` : bookTitle
}

export function knownPositions({ cfiStart, cfiEnd }: { cfiStart: string | null; cfiEnd: string | null }) {
  return { ...(cfiStart && { cfiStart }), ...(cfiEnd && { cfiEnd }) }
}
