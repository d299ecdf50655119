/*
 * Runs the library store against a real test connection, with test parsers in place of the real
 * ones, and checks the list that the interface would show. Before each test the database is reset
 * to two sources and the store reads them, so a test starts from the list `letters`, `essays`.
 * Failures and races are made at the connection, with a spy on `select` or an SQL trigger, so the
 * store's own code runs unchanged up to there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { link, note } from './import/testing/testParsers.ts'
import { database, resetLibrary } from './testing/testLibrary.ts'
import { getBookSource, useBookStore } from './useBookStore.ts'

// Vitest moves this call above the imports, so the store already loads with the test parsers.
vi.mock('./import/parsers.ts', () => import('./import/testing/testParsers.ts'))

/**
 * The actions of this snapshot keep working, but its `books` stays the list from before any load.
 * Hence `shown` reads the state anew.
 */
const library = useBookStore.getState()
const shown = () => useBookStore.getState().books

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await resetLibrary([{ id: 'essays' }, { id: 'letters', first_opened_at: 5 }])
  await library.loadBooks()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('each import has its own result, and the library shows the new sources first', async () => {
  const issues: unknown[] = []
  const inputs = [
    note('light.note', 'Light\nIt bends.'),
    link('essays'),
    link('a.xyz'),
    note('scan.note', 'Old letter'),
  ]
  const results = await library.importBooks(inputs, (...issue) => issues.push(issue))
  // The two failed inputs have no book, so their places are skipped.
  const [light, , , scan] = results.map(({ book }) => book)
  expect(results).toEqual([
    { filePath: 'light.note', book: light },
    { filePath: 'essays', error: 'DUPLICATE', errorMessage: 'Error: DUPLICATE' },
    { filePath: 'a.xyz', error: 'PARSE_FAILED', errorMessage: 'Error: Unsupported format: .xyz' },
    { filePath: 'scan.note', book: scan },
  ])
  expect(shown().map(({ title }) => title)).toEqual(['Old letter', 'Light', 'letters', 'essays'])
  await vi.waitFor(() => expect(issues).toEqual([[scan?.id, 'SCANNED_PDF']]))
  // The 9 characters are those of "It bends."; the title line does not count.
  expect(shown()[1]?.totalChars).toBe(9)
})

test('a change made while the library is being read is not undone', async () => {
  const { connection } = database
  const select = connection.select.bind(connection)
  // The progress is saved after the rows were read, so they lack it. `saveProgress` replaces
  // `books` before it first waits, which makes `loadBooks` read a second time, now with the real
  // `select`.
  vi.spyOn(connection, 'select').mockImplementationOnce(async (sql, params) => {
    const rows = await select(sql, params)
    void library.saveProgress('essays', { progressPercent: 50 })
    return rows as never
  })
  await library.loadBooks()
  expect(shown()[1]?.progress).toEqual({ progressPercent: 50 })
})

test('when the library cannot be read, the shown books stay and the error is stored', async () => {
  vi.spyOn(database.connection, 'select').mockRejectedValueOnce(new Error('disk failure'))
  await library.loadBooks()
  expect(useBookStore.getState()).toMatchObject({ loading: false, loaded: true, error: 'Error: disk failure' })
  expect(shown().length).toBe(2)
})

test('a source counts as new until it is first opened', async () => {
  for (const book of shown()) library.markOpened(book.id)
  const opened = shown().map(({ firstOpenedAt }) => firstOpenedAt)
  expect(opened).toEqual([5, expect.any(Number)])
  // Reading again replaces the patched list, so equal times show that the database has them too.
  await library.loadBooks()
  expect(shown().map(({ firstOpenedAt }) => firstOpenedAt)).toEqual(opened)
})

test('a source that cannot be removed stays in the list', async () => {
  await database.connection.execute(
    "CREATE TRIGGER stop BEFORE DELETE ON books BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  )
  await expect(library.removeBook('essays')).rejects.toThrow('disk full')
  await database.connection.execute('DROP TRIGGER stop')
  expect(shown().length).toBe(2)
  await library.removeBook('essays')
  expect(shown().map(({ id }) => id)).toEqual(['letters'])
})

test('a plain browser page opens the files that were picked in it', async () => {
  const [result] = await library.importBooks([note('light.note', 'Light')])
  const [essays] = shown().slice(-1)
  if (!result?.book || !essays) throw new Error('not imported')
  expect(getBookSource(result.book)).toEqual({ type: 'path', path: 'light.note' })
  // Without the stubbed globals `isDesktop` is false, and the source comes from the picked files.
  // `essays` was read from the database and never picked, so it has none.
  vi.unstubAllGlobals()
  expect(getBookSource(result.book)).toEqual({ type: 'file', path: 'light.note', file: expect.any(File) })
  expect(getBookSource(essays)).toBeNull()
})
