/*
 * Checks the import from the quick parse to the stored row and the deep parse that follows it.
 * Small test parsers stand in for the real ones, so a source is just a path with a few words of
 * text. importBook returns once the book is stored; what happens later is seen only through its
 * callbacks, so the tests wait for those or poll.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getBookDetails } from '../libraryService.ts'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import { importBook, isImportablePath } from './importBook.ts'
import { link, note, reads } from './testing/testParsers.ts'

// Vitest moves this call above the imports, so importBook.ts already gets the test parsers when it
// loads.
vi.mock('./parsers.ts', () => import('./testing/testParsers.ts'))

beforeEach(async () => {
  await resetLibrary()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a file is in the library at once, its text as soon as all of it is read', async () => {
  // Lets the test wait for a callback that fires after importBook has returned.
  const length = Promise.withResolvers<number>()
  const book = await importBook(note('/notes/Light.NOTE', 'On light\nIt bends.'), {
    onDeepParsed: (_id, totalChars) => length.resolve(totalChars),
    feedId: 'feed',
  })
  const row = {
    id: book.id,
    file_path: '/notes/Light.NOTE',
    title: 'On light',
    author: 'Me',
    language: 'en',
    format: 'pdf',
    cover_data: 'data:,',
    created_at: book.createdAt,
    source_url: null,
    media_path: null,
    feed_id: 'feed',
    tags: '[]',
    topic_id: null,
    topic_source: 'ai',
    ai_summary: null,
    first_opened_at: null,
  }
  // The length is still null here, as the deep parse has not finished. The contents are stored as
  // a string, so they are compared below in the form in which they are read back.
  expect(await database.rows('books')).toEqual([{ ...row, toc: expect.any(String), total_chars: null }])
  expect((await getBookDetails(book.id)).toc).toEqual([{ id: 'a', label: 'A', href: '#a', subitems: [] }])

  // "It bends." has nine characters; the first line of the note went into the title.
  expect(await length.promise).toBe(9)
  expect(await database.rows('books')).toMatchObject([{ total_chars: 9 }])
  expect(await database.rows('content_raw')).toEqual([{ book_id: book.id, raw_text: 'It bends.' }])
})

test('a page is stored with its text under its own address', async () => {
  const book = await importBook(link('https://a.org/1'))
  expect(book).toMatchObject({ title: 'a.org', sourceUrl: 'https://a.org/1', filePath: 'https://a.org/1' })
  expect(await database.rows('content_raw')).toEqual([{ book_id: book.id, raw_text: '<p>https://a.org/1</p>' }])
})

test('nothing is imported twice, not even at the same moment', async () => {
  // Both calls can pass the first check before either has stored its row. The insert that comes
  // second then fails, and importBook looks again and reports "DUPLICATE" instead of the
  // database's error.
  const results = await Promise.allSettled([1, 2].map(() => importBook(link('https://a.org/1'))))
  // Sorted, because either call may win.
  expect(results.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(results).toContainEqual({ status: 'rejected', reason: new Error('DUPLICATE') })
  await expect(importBook(link('https://a.org/1'))).rejects.toThrow('DUPLICATE')
  expect((await database.rows('books')).length).toBe(1)
})

test('a page whose text cannot be stored is not imported, so it can be tried again', async () => {
  await database.connection.execute(
    "CREATE TRIGGER full BEFORE INSERT ON content_raw BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  )
  // The original error comes through only if the library does not have the path afterwards. A book
  // row left behind would turn it into "DUPLICATE", here and on the next try.
  await expect(importBook(link('https://a.org/1'))).rejects.toThrow('disk full')
  await database.connection.execute('DROP TRIGGER full')
  await importBook(link('https://a.org/1'))
})

test('a file that no parser reads is refused', async () => {
  // A web address passes whatever its ending is; a path needs an extension that some parser lists,
  // and "note." has none.
  expect(['a.note', 'https://a.org/1.xyz', 'a.xyz', 'note.'].map(isImportablePath)).toEqual([true, true, false, false])
  await expect(importBook(link('/a/notes.XYZ'))).rejects.toThrow('Unsupported format: .xyz')
  // Without a dot, the whole name counts as the extension in the message.
  await expect(importBook(link('notes'))).rejects.toThrow('Unsupported format: .notes')
})

test('many sources are read whole one after the other, and one that fails does not stop the rest', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const read: string[] = []
  const books = await Promise.all(
    ['A\na', 'B\nunreadable', 'C\nc'].map((text, index) =>
      importBook(note(`${index}.note`, text), { onDeepParsed: (bookId) => read.push(bookId) }),
    ),
  )
  // The second note fails in its deep parse, so its callback is not called, yet the third is still
  // read and the order is kept.
  await vi.waitFor(() => expect(read).toEqual([books[0]?.id, books[2]?.id]))
  expect(reads.mostAtOnce).toBe(1)
  expect(console.warn).toHaveBeenCalledWith('[deepParse]', new Error('unreadable'))
})

// An empty title falls back to the name of the file, "IMG_2034", which tells a reader nothing and
// so gives the second kind of report.
test.each([
  ['Annual report', 'SCANNED_PDF'],
  ['', 'SCANNED_PDF_LOW_INFO'],
])('a scan titled "%s" is reported as %s', async (title, expected) => {
  const issue = Promise.withResolvers<unknown[]>()
  const book = await importBook(note('IMG_2034.note', title), { onScanIssue: (...report) => issue.resolve(report) })
  expect(await issue.promise).toEqual([book.id, expected])
  // A scan stays in the library, but without a length, since no text was read.
  expect(await database.rows('books')).toMatchObject([{ total_chars: null }])
})
