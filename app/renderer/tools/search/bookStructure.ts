// Reads a book's contents and stored chapters, and tells from their titles: which chapters are the body of the book,
// whether the titles alone outline it, and which chapter is the best sample of it.

import { select } from '../../db/query.ts'
import type { TocEntry } from '../../library/book.ts'
import { parseList } from '../../library/libraryService.ts'
import { chapterHrefKey, flattenToc } from '../../library/toc.ts'

export const SKELETON_MAX_CHAPTERS = 30
/** The number of rows that are read besides, since front matter comes before the body. */
const FIRST_PARAGRAPH_EXTRA_ROWS = 20
const SKELETON_MIN_CHAPTERS = 3
const SKELETON_MIN_AVG_TITLE = 3
const SKELETON_MAX_EMPTY_SHARE = 0.5
const SKELETON_MIN_DISTINCT_SHARE = 0.8

const INTRO_TITLE = /^(?:(?:introduction|intro|preface|foreword)\b|序(?:言)?|前言|引言|导言)/i
const STRICT_INTRO_TITLE = /^(?:(?:introduction|intro)\b|引言|导言)/i
/** The titles of front and back matter. */
const MATTER_TITLE =
  /^(?:(?:cover|title page|contents|table of contents|praise|appendix|bibliography|references|acknowledg(?:e)?ments?|copyright|index)\b|封面|扉页|目录|版权|致谢|索引|参考文献)/i
const NUMBERED_CHAPTER_TITLE =
  /^\s*(?:(?:chapter\s+)?\d+(?:\s*[:.\-–—]|\s|$)|第\s*[零一二两三四五六七八九十百\d]+\s*章)/i

/** A stored part of the book. A long chapter has several, all with its href. */
export interface StoredChapter {
  id: string
  href: string
  title: string | null
  charCount: number
  order: number
}

export interface BookStructure {
  bookId: string
  title: string
  toc: TocEntry[]
  /** The chapters in reading order. */
  chapters: StoredChapter[]
}

export interface ChapterFirstParagraph {
  chapterId: string
  firstParagraph: { id: string; text: string; cfiStart: string | null; cfiEnd: string | null } | null
}

export async function loadStructure(bookId: string): Promise<BookStructure | null> {
  const [[book], chapters] = await Promise.all([
    select<{ title: string; toc: string | null }>('SELECT title, toc FROM books WHERE id = ?', [bookId]),
    select<StoredChapter>(
      `SELECT id, chapter_href AS href, chapter_title AS title, char_count AS charCount, summary_order AS "order"
       FROM chapter_chunks WHERE book_id = ? ORDER BY summary_order`,
      [bookId],
    ),
  ])
  return book ? { bookId, title: book.title, toc: parseList<TocEntry>(book.toc) ?? [], chapters } : null
}

/** Reads the first paragraphs of as many chapters as a skeleton can need. */
export async function loadChapterFirstParagraphs(bookId: string): Promise<ChapterFirstParagraph[]> {
  const rows = await select(
    `SELECT c.id AS chapterId, p.id, p.text, p.cfi_start AS cfiStart, p.cfi_end AS cfiEnd
     FROM chapter_chunks c
     LEFT JOIN paragraph_chunks p
       ON p.id = (SELECT id FROM paragraph_chunks WHERE chapter_chunk_id = c.id ORDER BY seq LIMIT 1)
     WHERE c.book_id = ? ORDER BY c.summary_order LIMIT ${SKELETON_MAX_CHAPTERS + FIRST_PARAGRAPH_EXTRA_ROWS}`,
    [bookId],
  )
  return rows.map(({ chapterId, id, text, cfiStart, cfiEnd }) => ({
    chapterId,
    firstParagraph: id === null ? null : { id, text, cfiStart, cfiEnd },
  }))
}

export const tocEntries = ({ toc }: BookStructure): TocEntry[] => flattenToc(toc).map(({ entry }) => entry)

const titleOf = ({ title }: StoredChapter): string => title?.trim() ?? ''

export const chapterLabel = (chapter: StoredChapter): string => titleOf(chapter) || chapter.href

export const totalChars = (chapters: readonly StoredChapter[]): number =>
  chapters.reduce((sum, { charCount }) => sum + charCount, 0)

const isSameChapter = (href: string, other: string): boolean => chapterHrefKey(href) === chapterHrefKey(other)

export function partsOfChapter({ chapters }: BookStructure, href: string): StoredChapter[] {
  return chapters.filter((chapter) => isSameChapter(chapter.href, href))
}

export function bodyChapters({ chapters }: BookStructure): StoredChapter[] {
  return chapters.filter((chapter) => !MATTER_TITLE.test(titleOf(chapter)))
}

/** Titles that are mere numbers, very short or much alike give no outline of a book. */
export function hasInformativeTitles(body: readonly StoredChapter[]): boolean {
  if (body.length < SKELETON_MIN_CHAPTERS) return false
  const titles = body.map(titleOf)
  const names = titles.map((title) => title.replace(NUMBERED_CHAPTER_TITLE, '').trim())
  return (
    names.join('').length / body.length >= SKELETON_MIN_AVG_TITLE &&
    names.filter((name) => name === '').length / body.length < SKELETON_MAX_EMPTY_SHARE &&
    new Set(titles).size / body.length >= SKELETON_MIN_DISTINCT_SHARE
  )
}

/** Returns the parts of the introduction, else of the first real chapter. */
export function pickSampleChapters(structure: BookStructure): StoredChapter[] {
  if (totalChars(structure.chapters) === 0) return structure.chapters
  const stored = new Set(structure.chapters.map(({ href }) => chapterHrefKey(href)))
  const candidates = tocEntries(structure).filter(({ href }) => stored.has(chapterHrefKey(href)))
  const firstLike = (pattern: RegExp) => candidates.find(({ label }) => pattern.test(label.trim()))
  const entry =
    firstLike(STRICT_INTRO_TITLE) ??
    firstLike(INTRO_TITLE) ??
    firstLike(NUMBERED_CHAPTER_TITLE) ??
    candidates.find(({ label }) => !MATTER_TITLE.test(label.trim()))
  return entry ? partsOfChapter(structure, entry.href) : bodyChapters(structure).slice(0, 1)
}

export function isIntroduction(structure: BookStructure, chapter: StoredChapter): boolean {
  const entry = tocEntries(structure).find(({ href }) => isSameChapter(href, chapter.href))
  return INTRO_TITLE.test(entry?.label.trim() ?? '')
}
