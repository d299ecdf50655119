// The library's sources in the database.

import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import { execute, executeAll, select } from '../db/query.ts'
import { i18n } from '../i18n/index.ts'
import { invoke, isDesktop } from '../platform/index.ts'
import type { Book, BookDetails, BookProgress, TocEntry } from './book.ts'

interface BookRow {
  id: string
  file_path: string
  title: string
  author: string
  language: string
  format: BookFormat
  media_path: string | null
  source_url: string | null
  total_chars: number | null
  created_at: number
  ai_summary: string | null
  tags: string | null
  topic_id: string | null
  topic_source: string
  first_opened_at: number | null
}

interface ListedRow extends BookRow {
  /** Null when the source has no progress yet. */
  progress_percent: number | null
  cfi_position: string | null
  current_chapter: string | null
  last_read_at: number | null
  /** Null for everything but transcripts. */
  transcript_ready: 0 | 1 | null
}

const BOOK_COLUMNS = `created_at, id, file_path, title, author, language, format, media_path, source_url, total_chars,
  ai_summary, tags, topic_id, topic_source, first_opened_at`

// Each cover lies between these columns of the table, and the engine reads all covers to get past them: seconds for
// 10,000 books. The index is no migration, since other programs on this database know the schema by its version.
const BOOK_LIST_INDEX = `CREATE INDEX IF NOT EXISTS idx_books_list ON books (${BOOK_COLUMNS})`

const KEEP_RAW_TEXT = `INSERT INTO content_raw (book_id, raw_text) VALUES (?, ?)
  ON CONFLICT (book_id) DO UPDATE SET raw_text = excluded.raw_text`

/** Returns the sources, newest first. */
export async function getAllBooks(): Promise<Book[]> {
  await execute(BOOK_LIST_INDEX).catch(() => {}) // without it the list is only slower
  const rows = await select<ListedRow>(
    `SELECT ${BOOK_COLUMNS}, progress_percent, cfi_position, current_chapter, last_read_at,
       CASE format WHEN 'transcript' THEN EXISTS (SELECT 1 FROM transcript_segments WHERE book_id = books.id) END
         AS transcript_ready
     FROM books LEFT JOIN reading_progress ON reading_progress.book_id = books.id
     ORDER BY created_at DESC`,
  )
  return rows.map((row) => {
    const book: Book = { ...rowToBook(row), title: shownTitle(row), progress: progressOf(row) }
    return row.transcript_ready === null ? book : { ...book, transcriptReady: row.transcript_ready === 1 }
  })
}

/** Returns the newest source with this address, without its progress. */
export async function findBookBySourceUrl(url: string): Promise<Book | null> {
  const [row] = await select<BookRow>(
    `SELECT ${BOOK_COLUMNS} FROM books WHERE source_url = ? ORDER BY created_at DESC LIMIT 1`,
    [url],
  )
  return row ? rowToBook(row) : null
}

export async function getBookDetails(bookId: string): Promise<BookDetails> {
  const [row] = await select<{ cover_data: string | null; toc: string | null }>(
    'SELECT cover_data, toc FROM books WHERE id = ?',
    [bookId],
  )
  return { coverData: row?.cover_data || null, toc: parseList<TocEntry>(row?.toc) ?? [] }
}

/** Returns a data URL. For lists, which do not show the table of contents. */
export async function getBookCover(bookId: string): Promise<string | null> {
  const [row] = await select<{ cover_data: string | null }>('SELECT cover_data FROM books WHERE id = ?', [bookId])
  return row?.cover_data || null
}

/** Returns the titles in no order, and several times quicker than `getAllBooks`. */
export async function listBookTitles(): Promise<Array<Pick<Book, 'id' | 'title'>>> {
  const rows = await select<Pick<BookRow, 'id' | 'title'>>('SELECT id, title FROM books')
  return rows.map((row) => ({ id: row.id, title: shownTitle(row) }))
}

export async function hasBook(bookId: string): Promise<boolean> {
  return (await select('SELECT 1 FROM books WHERE id = ?', [bookId])).length > 0
}

export async function isInLibrary(filePath: string): Promise<boolean> {
  const rows = await select('SELECT 1 FROM books WHERE file_path = ?', [filePath])
  return rows.length > 0
}

export interface NewBook {
  book: Book
  details: BookDetails
  /** The text, if it is known already. */
  rawText?: string | undefined
  /** The feed from which the source was saved. */
  feedId?: string | undefined
}

export async function insertBook({ book, details, rawText, feedId }: NewBook): Promise<void> {
  const row: Record<string, string | number | null | undefined> = {
    id: book.id,
    file_path: book.filePath,
    title: book.title,
    author: book.author,
    language: book.language,
    cover_data: details.coverData,
    format: book.format,
    media_path: book.mediaPath,
    toc: JSON.stringify(details.toc),
    created_at: book.createdAt,
    source_url: book.sourceUrl,
    feed_id: feedId,
  }
  const columns = Object.keys(row)
  const insert = `INSERT INTO books (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`
  await executeAll([
    { sql: insert, params: Object.values(row) },
    ...(rawText ? [{ sql: KEEP_RAW_TEXT, params: [book.id, rawText] }] : []),
  ])
}

/** Returns the EPUBs and PDFs whose text an earlier release did not store, except those that it cut into passages. */
export async function listBooksWithoutText(): Promise<string[]> {
  const rows = await select<{ id: string }>(
    `SELECT id FROM books WHERE format IN ('epub', 'pdf')
       AND NOT EXISTS (SELECT 1 FROM content_raw WHERE book_id = books.id)
       AND NOT EXISTS (SELECT 1 FROM chapter_chunks c JOIN paragraph_chunks p ON p.chapter_chunk_id = c.id
                       WHERE c.book_id = books.id)`,
  )
  return rows.map(({ id }) => id)
}

export async function updateBookMeta(bookId: string, patch: { title?: string; author?: string }): Promise<void> {
  await execute('UPDATE books SET title = COALESCE(?, title), author = COALESCE(?, author) WHERE id = ?', [
    patch.title,
    patch.author,
    bookId,
  ])
}

/** Stores the new text of a page that is saved again. The page keeps its place in the library. */
export async function updateArticleContent(bookId: string, title: string, rawText: string): Promise<void> {
  await executeAll([
    { sql: 'UPDATE books SET title = ? WHERE id = ?', params: [title, bookId] },
    { sql: KEEP_RAW_TEXT, params: [bookId, rawText] },
  ])
}

/** Changes nothing and returns false when the stored text is no longer `before`. */
export async function updateArticleRawText(bookId: string, rawText: string, before: string): Promise<boolean> {
  const sql = 'UPDATE content_raw SET raw_text = ? WHERE book_id = ? AND raw_text = ?'
  const { rowsAffected } = await execute(sql, [rawText, bookId, before])
  return rowsAffected > 0
}

/** The time of the first opening never changes afterwards. */
export async function markBookOpened(bookId: string, at = Date.now()): Promise<void> {
  await execute('UPDATE books SET first_opened_at = ? WHERE id = ? AND first_opened_at IS NULL', [at, bookId])
}

/** Replaces the whole stored progress: a field that is not given is deleted. */
export async function saveProgress(bookId: string, progress: BookProgress): Promise<void> {
  const { cfiPosition, progressPercent, currentChapter, lastReadAt } = progress
  await execute(
    `INSERT INTO reading_progress (book_id, cfi_position, progress_percent, current_chapter, last_read_at)
     VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (book_id) DO UPDATE SET cfi_position = excluded.cfi_position,
       progress_percent = excluded.progress_percent, current_chapter = excluded.current_chapter,
       last_read_at = excluded.last_read_at`,
    [bookId, cfiPosition, progressPercent, currentChapter, lastReadAt],
  )
}

export async function removeBook(bookId: string): Promise<void> {
  if (isDesktop()) await invoke('delete_book_with_degrade', { input: { bookId } })
}

/** A source without a title needs a name as well: every list would show an empty line for it. */
function shownTitle({ title }: Pick<BookRow, 'title'>): string {
  return title.trim() === '' ? i18n.t('topics:untitledSource') : title
}

function rowToBook(row: BookRow): Book {
  return {
    id: row.id,
    filePath: row.file_path,
    title: row.title,
    author: row.author,
    language: row.language,
    format: row.format,
    createdAt: row.created_at,
    mediaPath: row.media_path ?? undefined,
    sourceUrl: row.source_url ?? undefined,
    totalChars: row.total_chars ?? undefined,
    aiSummary: row.ai_summary ?? undefined,
    tags: parseList<string>(row.tags ?? '[]'),
    topicId: row.topic_id,
    topicSource: row.topic_source === 'user' ? 'user' : 'ai',
    firstOpenedAt: row.first_opened_at,
  }
}

function progressOf(row: ListedRow): BookProgress | undefined {
  if (row.progress_percent === null) return undefined
  return {
    progressPercent: row.progress_percent,
    currentChapter: row.current_chapter ?? undefined,
    lastReadAt: row.last_read_at ?? undefined,
    cfiPosition: row.cfi_position ?? undefined,
  }
}

/** A damaged value counts as none: it must not keep the rest of the library from loading. */
export function parseList<T>(json: string | null | undefined): T[] | undefined {
  try {
    const value = JSON.parse(json || 'null')
    return Array.isArray(value) ? value : undefined
  } catch {
    return undefined
  }
}
