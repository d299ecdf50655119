// Reads a book by its structure, for questions about the whole of it or of some chapters: the chapters asked for, all
// of a short book, a skeleton of titles and first passages, or else one chapter as a sample.

import { bookRef, bookResultRef, chapterRef, parseRef } from '@quillmere/core/tools/refs.ts'
import { type BookSearchResult, knownPositions, resultTitle, type SourceCoverage } from './bookResults.ts'
import {
  type BookStructure,
  bodyChapters,
  chapterLabel,
  hasInformativeTitles,
  isIntroduction,
  loadChapterFirstParagraphs,
  loadStructure,
  partsOfChapter,
  pickSampleChapters,
  SKELETON_MAX_CHAPTERS,
  type StoredChapter,
  totalChars,
} from './bookStructure.ts'
import { chapterSetText, exactChapterText, sampleText, skeletonText, tocText } from './coverageTexts.ts'
import { readSection, type SectionSegment } from './readSection.ts'

/** The most characters of one chapter, of a set of chapters together, and of a book that is read whole. */
const COVERAGE_BUDGET = 12_000
/**
 * Each share in a set is raised to at least this, so that a short chapter beside a very long one
 * still yields readable text.
 */
const MIN_CHAPTER_BUDGET = 1000
/**
 * Limits the snippet alone; `book.text` in the same record keeps the whole passage.
 */
const SNIPPET_CHARS = 800

export interface CoverageRequest {
  actionId: string | undefined
  targetRef: string
  /** The chapters of one book when the call asks for several. `targetRef` is the first of them. */
  targetRefs?: readonly string[]
}

/**
 * `searchBooks` hangs `contextText` on the first of the results, so the text reaches nobody when
 * `results` is empty.
 */
export interface CoverageAnswer {
  results: BookSearchResult[]
  contextText: string
}

/**
 * The defaults, which a caller can replace one by one. The functions below take them from
 * `Reading`, so a replacement holds for the whole reading.
 */
const OPERATIONS = {
  loadStructure,
  loadChapterFirstParagraphs,
  // The limit is passed on explicitly, because `readSection` would otherwise stop at its own
  // default of 6000 characters.
  readChapter: (bookId: string, chapterId: string, maxChars: number) => readSection({ bookId, chapterId, maxChars }),
}

type Reading = CoverageRequest & typeof OPERATIONS & { structure: BookStructure }

/** One stored chapter to read, and the references that its records carry. */
interface PlannedRead {
  chapter: StoredChapter
  budget: number
  sourceRef: string
  unitRef: string
}

/**
 * Loads the structure once and then picks one of three ways: a set of chapters, a whole book, or
 * one chapter. A reference of another kind, or a book without a structure, gives an empty answer
 * instead of an error.
 */
export async function searchCoverage(
  request: CoverageRequest,
  options?: Partial<typeof OPERATIONS>,
): Promise<CoverageAnswer> {
  const operations = { ...OPERATIONS, ...options }
  const { targetRef, targetRefs = [] } = request
  // A list with a single reference does not count as a set; `targetRef` decides then.
  const isSet = targetRefs.length > 1
  // The first reference of a set decides which book is loaded. The others are looked up in that
  // same structure, so they must belong to the same book; `readByContents` groups them that way.
  const target = parseRef(isSet ? targetRefs[0] : targetRef)
  if (target?.kind !== 'book' && target?.kind !== 'chapter') return nothingRead()
  const structure = await operations.loadStructure(target.id)
  if (!structure) return nothingRead()

  const reading = { ...request, ...operations, structure }
  if (isSet) return readChapterSet(reading, targetRefs)
  if (target.extra === undefined) return readBook(reading)
  // A chapter may be stored in several parts. Each part gets the full budget here, not a share of
  // it.
  const results = await readChapters(reading, inFull(reading, partsOfChapter(structure, target.extra)), 'everything')
  return { results, contextText: exactChapterText(structure, targetRef) }
}

/**
 * Tries the fullest reading first: the whole text if it fits, else titles with first passages if
 * the titles say enough, else sample chapters.
 */
async function readBook(reading: Reading): Promise<CoverageAnswer> {
  const { structure } = reading
  const chars = totalChars(structure.chapters)
  // A book of exactly 12,000 characters is still read whole. A total of zero does not pass for a
  // short book and goes on to the checks of the titles.
  if (chars > 0 && chars <= COVERAGE_BUDGET) {
    const results = await readChapters(reading, inFull(reading, structure.chapters), 'everything')
    return { results, contextText: tocText(structure) }
  }
  const body = bodyChapters(structure)
  if (hasInformativeTitles(body)) {
    // Chapters past the maximum get no record, but the table of contents in the text is built from
    // the whole structure.
    const results = await skeleton(reading, body.slice(0, SKELETON_MAX_CHAPTERS))
    return { results, contextText: skeletonText(structure) }
  }
  const sample = pickSampleChapters(structure)
  const hasIntroduction = sample.some((chapter) => isIntroduction(structure, chapter))
  const results = await readChapters(reading, inFull(reading, sample), 'sample')
  return { results, contextText: sampleText(structure, hasIntroduction) }
}

/**
 * Reads several chapters, which share the budget by their lengths. Only the first part of a chapter in several parts is
 * read.
 */
async function readChapterSet(reading: Reading, refs: readonly string[]): Promise<CoverageAnswer> {
  // A reference without a chapter in it, or whose chapter is not in the structure, drops out here,
  // and the others share the budget without it.
  const found = refs.flatMap((ref) => {
    const href = parseRef(ref)?.extra
    const [chapter, ...laterParts] = href ? partsOfChapter(reading.structure, href) : []
    return chapter ? [{ ref, chapter, hasLaterParts: laterParts.length > 0 }] : []
  })
  if (found.length === 0) return nothingRead()
  const chapters = found.map(({ chapter }) => chapter)
  const chars = totalChars(chapters)
  // Chapters of 3,000 and 9,000 characters get just these budgets. With 1,000 and 99,000 the
  // shares are 120 and 11,880; the first is raised to 1000, so the plan then adds up to 12,880. If
  // no lengths are known, three chapters get 4000 each.
  const plan = found.map(({ ref, chapter }) => {
    const share =
      chars > 0 ? Math.round((COVERAGE_BUDGET * chapter.charCount) / chars) : Math.floor(COVERAGE_BUDGET / found.length)
    return { chapter, budget: Math.max(share, MIN_CHAPTER_BUDGET), sourceRef: ref, unitRef: ref }
  })
  // Later parts are left unread, so a single chapter that has them makes the whole set a sample.
  const extent = found.some(({ hasLaterParts }) => hasLaterParts) ? 'sample' : 'everything'
  return {
    results: await readChapters(reading, plan, extent),
    contextText: chapterSetText(reading.structure, chapters),
  }
}

/**
 * `sourceRef` repeats what was asked for, perhaps a whole book, while `unitRef` names the chapter
 * that a passage comes from. In a set both are the chapter's own reference.
 */
function inFull({ structure, targetRef }: Reading, chapters: readonly StoredChapter[]): PlannedRead[] {
  return chapters.map((chapter) => ({
    chapter,
    budget: COVERAGE_BUDGET,
    sourceRef: targetRef,
    unitRef: chapterRef(structure.bookId, chapter.href),
  }))
}

/** The records are "complete" when the plan holds everything that was asked for, and no budget cut a read short. */
async function readChapters(
  reading: Reading,
  plan: readonly PlannedRead[],
  extent: 'everything' | 'sample',
): Promise<BookSearchResult[]> {
  // The reads run at once, yet their results keep the order of the plan. One failed read fails the
  // whole answer.
  const reads = await Promise.all(
    plan.map(async (planned) => ({
      ...planned,
      ...(await reading.readChapter(reading.structure.bookId, planned.chapter.id, planned.budget)),
    })),
  )
  // One verdict serves all the records: a single truncated chapter makes those of the other
  // chapters partial too.
  const verdict: Omit<SourceCoverage, 'sourceRef'> =
    extent === 'everything' && !reads.some(({ truncated }) => truncated)
      ? { coverage: 'complete', reason: 'chapter_fully_read' }
      : { coverage: 'partial', reason: 'structural_sample' }
  return reads.flatMap(({ segments, chapterTitle, unitRef, sourceRef }) =>
    segments.map((segment) => toRecord(reading, { ...segment, chapterTitle, unitRef }, { sourceRef, ...verdict })),
  )
}

/**
 * Gives one record per chapter, even for a chapter without a first paragraph; that one carries its
 * title alone, has no position and so cannot be cited.
 */
async function skeleton(reading: Reading, chapters: readonly StoredChapter[]): Promise<BookSearchResult[]> {
  const { bookId } = reading.structure
  const firsts = await reading.loadChapterFirstParagraphs(bookId)
  return chapters.map((chapter) => {
    const first = firsts.find(({ chapterId }) => chapterId === chapter.id)?.firstParagraph
    const label = chapterLabel(chapter)
    const passage = {
      paragraphId: first?.id ?? chapter.id,
      text: first?.text ? `【章节：${label}】\n${first.text}` : `【章节：${label}】`,
      cfiStart: first?.cfiStart ?? null,
      cfiEnd: first?.cfiEnd ?? null,
      chapterTitle: label,
      unitRef: chapterRef(bookId, chapter.href),
    }
    const coverage = { sourceRef: reading.targetRef, coverage: 'partial', reason: 'skeleton_first_paragraph' } as const
    // Without a paragraph the chapter's id serves as the chunk id, and the suffix marks the
    // reference as a skeleton's. This replaces the reference that `toRecord` builds, and the
    // snippet is emptied, leaving the text in `book.text`.
    const resultRef = bookResultRef(bookId, first?.id ?? `${chapter.id}-skeleton`)
    return { ...toRecord(reading, passage, coverage), resultRef, snippet: '' }
  })
}

/**
 * Builds the record for full reads and skeletons alike. A passage is citable only if it has a
 * start position, and a missing chapter title leaves the field out instead of setting it to null.
 */
function toRecord(
  { actionId, structure }: Reading,
  passage: Omit<SectionSegment, 'seq'> & { chapterTitle: string | null; unitRef: string },
  sourceCoverage: SourceCoverage,
): BookSearchResult {
  const { paragraphId, text, chapterTitle } = passage
  return {
    resultRef: bookResultRef(structure.bookId, paragraphId),
    actionId,
    questionId: 'loop',
    source: 'book',
    title: resultTitle(structure.title, chapterTitle),
    snippet: text.slice(0, SNIPPET_CHARS),
    citable: Boolean(passage.cfiStart),
    book: {
      bookRef: bookRef(structure.bookId),
      bookTitle: structure.title,
      ...(chapterTitle && { chapterTitle }),
      coverageUnitRef: passage.unitRef,
      chunkId: paragraphId,
      text,
      ...knownPositions(passage),
    },
    sourceCoverage,
  }
}

function nothingRead(): CoverageAnswer {
  return { results: [], contextText: '' }
}
