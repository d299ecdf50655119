/*
 * Runs importToBookshelf against a library that exists only in memory. openLibrary builds the
 * dependencies; its lists record which paths reached importBooks and which notices went out,
 * `outcomes` decides how a path is answered, and a promise in `gates` can hold a path back until
 * the test lets it go. The fixed NOW keeps texts about age predictable. The expected texts are
 * English, so the language has to be set before the first test runs.
 */
import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import type { ImportInput } from '@quillmere/core/tools/records.ts'
import { beforeAll, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import type { Book } from '../book.ts'
import type { ImportResult } from '../useBookStore.ts'
import { importToBookshelf } from './chatImport.ts'

const DAY_MS = 86_400_000
/**
 * `book` sets `createdAt` to one full day before this, so the age works out as 10 − 9 = 1 day,
 * which reads “Imported yesterday”.
 */
const NOW = 10 * DAY_MS

beforeAll(async () => void (await i18n.changeLanguage('en')))

const book = (id: string, format: BookFormat = 'article') =>
  ({ id, title: `Book ${id}`, format, filePath: `https://a.org/${id}`, createdAt: NOW - DAY_MS, topicId: 't' }) as Book

/** How the library answers, by path. */
const outcomes: Record<string, Partial<ImportResult> | undefined> = {
  'https://a.org/new': { book: book('new') },
  'https://a.org/talk': { book: book('talk', 'transcript') },
  'https://a.org/old': { error: 'DUPLICATE', errorMessage: 'Error: DUPLICATE' },
  'https://a.org/gone': { error: 'PARSE_FAILED', errorMessage: 'Error: HTTP 404: gone' },
  'https://a.org/odd': { error: 'PARSE_FAILED', errorMessage: 'Error: odd' },
}

/**
 * Each call returns fresh lists and gates, so nothing recorded in one test shows up in another.
 */
function openLibrary() {
  const imported: string[] = []
  const notices: string[] = []
  const gates = new Map<string, Promise<void>>()
  const deps = {
    async importBooks(inputs: readonly { path: string }[]) {
      const [{ path } = { path: '' }] = inputs
      imported.push(path)
      // A path without a gate gets undefined here and goes on at once. The path is recorded before
      // the wait, so `imported` also shows an import that has started but not ended.
      await gates.get(path)
      if (path.endsWith('/broken')) throw new Error('disk full')
      // A path that `outcomes` doesn't list gives an empty array: the library answers, but without
      // a result.
      return [outcomes[path]].filter(Boolean) as ImportResult[]
    },
    findBookByPath: (path: string) => (path === 'https://a.org/old' ? book('old') : undefined),
    topicNameOf: async () => 'Lakes',
    notify: (text: string, status: string) => void notices.push(`${status}: ${text}`),
    isDesktop: () => true,
    now: () => NOW,
  }
  return { deps, imported, notices, gates }
}

const url = (value: string): ImportInput => ({ kind: 'url', value })

test('each link and file has its own result', async () => {
  const { deps, imported } = openLibrary()
  const inputs: ImportInput[] = [
    ...[' https://a.org/new ', 'https://a.org/talk', 'https://a.org/old', 'https://a.org/gone'].map(url),
    ...['https://a.org/odd', 'https://a.org/nothing', 'https://a.org/broken', ' ', 'a.org/new'].map(url),
    { kind: 'file', value: '/notes/On light.docx', name: ' Light ' },
  ]
  const results = await importToBookshelf(inputs, { deps })
  const failed = (title: string, errorCode: string, reason: string) => ({ status: 'failed', title, errorCode, reason })
  expect(results.map(({ source, ...result }) => result)).toEqual([
    { status: 'imported', title: 'Book new', bookId: 'new', format: 'article', topicName: null },
    { status: 'transcribing', title: 'Book talk', bookId: 'talk', format: 'transcript' },
    {
      status: 'duplicate',
      title: 'Book old',
      bookId: 'old',
      format: 'article',
      topicName: 'Lakes',
      importedAgo: 'Imported yesterday',
    },
    failed('a.org', 'HTTP_404', "Couldn't load the page (HTTP 404). Check that the address is correct."),
    failed('a.org', 'PARSE_FAILED', "Parsing failed: couldn't get the main text"),
    failed('a.org', 'PARSE_FAILED', 'The import returned no result'),
    failed('a.org', 'PARSE_FAILED', 'Something went wrong during import'),
    failed('', 'EMPTY_SOURCE', 'No link or file path was given'),
    failed('a.org/new', 'BAD_URL', 'Not a full web address (must start with http:// or https://)'),
    failed('Light', 'UNSUPPORTED_FORMAT', expect.stringMatching(/^This format isn't supported yet/)),
  ])
  // The source comes back exactly as it was given, spaces included, so that a caller can match a
  // result to its input.
  expect(results.map(({ source }) => source)).toEqual(inputs.map(({ value }) => value))
  expect(imported.length).toBe(7)
})

test('imports that take too long go on in the background, in order, and a notice tells how each ended', async () => {
  const { deps, imported, notices, gates } = openLibrary()
  const slow = Promise.withResolvers<void>()
  // Holds the first import open past the 10 ms budget, until `slow` is resolved below.
  gates.set('https://a.org/new', slow.promise)
  const inputs = ['https://a.org/new', 'https://a.org/gone', 'https://a.org/talk'].map(url)
  const results = await importToBookshelf(inputs, { deps, timeoutMs: 10 })
  expect(results).toEqual(inputs.map(({ value }) => ({ source: value, title: 'a.org', status: 'background' })))
  // The other two wait in the queue behind the first, so importBooks hasn't seen them yet,
  // although all three are already reported as background.
  expect(imported).toEqual(['https://a.org/new'])
  slow.resolve()
  await vi.waitFor(() => expect(notices.length).toBe(3))
  expect(notices).toEqual([
    'imported: “Book new” imported to Unsorted',
    "failed: “a.org” failed to import: Couldn't load the page (HTTP 404). Check that the address is correct.",
    'transcribing: “Book talk” imported. Transcribing…',
  ])
})

test('a plain browser page imports nothing', async () => {
  const { deps, imported } = openLibrary()
  const results = await importToBookshelf([url('https://a.org/new')], { deps: { ...deps, isDesktop: () => false } })
  // The refusal comes before the queue, so importBooks is never called.
  expect(results).toMatchObject([{ status: 'failed', errorCode: 'DESKTOP_ONLY' }])
  expect(imported).toEqual([])
})
