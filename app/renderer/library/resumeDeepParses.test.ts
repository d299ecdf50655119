/*
 * Runs `resumeDeepParses` against a real test database, with file access and the parsers replaced,
 * and reads the paths handed to each mocked parser to see which sources a start takes up.
 * Importing `testLibrary.ts` installs the platform, so each test spreads `currentPlatform()` and
 * overrides `fileSize` alone. `resetLibrary` gives the rows rising creation times, and the
 * expected parse order is the reverse of the order in which they were inserted.
 */
import { expect, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { epubParser } from './import/epub/epubParser.ts'
import { pdfParser } from './import/pdf/pdfParser.ts'
import { textParser } from './import/text/textParser.ts'
import { resumeDeepParses, startResumingDeepParses } from './resumeDeepParses.ts'
import { database, resetLibrary } from './testing/testLibrary.ts'
import { useBookStore } from './useBookStore.ts'

test('a start finishes a deep parse that was cut off, and does not read scans, damaged or missing files again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const missing = new Set(['away.txt'])
  setPlatform({
    ...currentPlatform(),
    fileSize: async (path) => (missing.has(path) ? Promise.reject(new Error('ENOENT: no such file')) : 1),
  })
  const parse = vi.spyOn(textParser, 'deepParse').mockImplementation(async ({ path }) => {
    if (path === 'damaged.txt') throw new Error('PARSE_FAILED')
    return path === 'scan.txt' ? { totalChars: 0, scanError: 'SCANNED_PDF' } : { totalChars: 4, rawText: 'Lake' }
  })
  await resetLibrary([
    ...['cut.txt', 'scan.txt', 'damaged.txt', 'away.txt', 'https://a.org/a.txt'].map((id) => ({ id })),
    { id: 'done.txt', format: 'article', total_chars: 7 },
  ])
  // Stands for one start of the application: `mockClear` drops the earlier calls but keeps the
  // parser's behaviour, and the books are loaded anew so that the stored lengths decide.
  async function start(): Promise<string[]> {
    parse.mockClear()
    await useBookStore.getState().loadBooks()
    await resumeDeepParses(useBookStore.getState().books)
    return parse.mock.calls.map(([{ path }]) => path)
  }

  // The size of away.txt cannot be read, the web address is no file, and done.txt already has its
  // length.
  expect(await start()).toEqual(['damaged.txt', 'scan.txt', 'cut.txt'])
  expect(await database.rows('content_raw')).toEqual([{ book_id: 'cut.txt', raw_text: 'Lake' }])
  expect(useBookStore.getState().books.at(-1)).toMatchObject({ id: 'cut.txt', totalChars: 4 })
  // By now cut.txt has its length, the scan and the damaged file are remembered as having no text,
  // and away.txt is still missing.
  expect(await start()).toEqual([])

  missing.clear()
  await useBookStore.getState().removeBook('scan.txt')
  expect(await start()).toEqual(['away.txt'])
  // Removing scan.txt took its row along, and a missing file never gets one, which is why it was
  // tried again.
  expect(await database.rows('settings')).toMatchObject([{ key: expect.stringContaining('damaged.txt') }])
})

test.each([
  ['epub', epubParser, { totalChars: 4, rawText: '' }],
  ['pdf', pdfParser, { totalChars: 0, scanError: 'SCANNED_PDF' }],
] as const)(
  'a source of an earlier release gets its text once, unless it has passages: %s',
  async (format, parser, bare) => {
    setPlatform({ ...currentPlatform(), fileSize: async () => 1 })
    const parse = vi
      .spyOn(parser, 'deepParse')
      .mockImplementation(async ({ path }) => (path.startsWith('pictures') ? bare : { totalChars: 4, rawText: 'Lake' }))
    const [old, pictures, cut] = ['old', 'pictures', 'cut'].map((name) => `${name}.${format}`)
    // All three have a length, so only the lack of stored text can select them; the passage
    // inserted below exempts `cut`.
    await resetLibrary([old, pictures, cut].map((id) => ({ id, format, total_chars: 9 })))
    const passage = { id: 'c', book_id: cut }
    await database.insert('chapter_chunks', [{ ...passage, chapter_href: '1', created_at: 1, updated_at: 1 }])
    await database.insert('paragraph_chunks', [{ ...passage, chapter_chunk_id: 'c', text: 'Pond' }])
    await useBookStore.getState().loadBooks()

    await resumeDeepParses(useBookStore.getState().books)
    // The second run must add no calls: `old` has its text by now, and `pictures` is remembered as
    // having none.
    await resumeDeepParses(useBookStore.getState().books)
    expect(parse.mock.calls.map(([{ path }]) => path)).toEqual([pictures, old])
    expect(await database.rows('content_raw')).toEqual([{ book_id: old, raw_text: 'Lake' }])
  },
)

test('a start finishes a deep parse that was cut off even when the list of sources is not loaded in time', async () => {
  setPlatform({ ...currentPlatform(), fileSize: async () => 1 })
  const parse = vi.spyOn(textParser, 'deepParse').mockResolvedValue({ totalChars: 4, rawText: 'Lake' })
  // Spying on a method that is already spied on returns the same spy, so calls from the first test
  // could still be counted.
  parse.mockClear()
  await resetLibrary([{ id: 'cut.txt' }])
  useBookStore.setState({ books: [], loaded: false })
  // The clock must be faked before the start sets its timer of 5000 ms; the database work that
  // follows runs in real time.
  vi.useFakeTimers()
  const stop = startResumingDeepParses()
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(parse).toHaveBeenCalledOnce())
  stop()
})
