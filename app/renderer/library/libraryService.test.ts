/*
 * These tests run the library, topic and reader settings functions against a test database that
 * `resetLibrary` fills anew before each of them. A test that needs sources calls it again with
 * rows of its own, acts through the public functions, and mostly reads the outcome back the same
 * way. It goes to `database` directly for what those functions do not offer: transcript segments,
 * a failing trigger, a query plan. The language and the stubbed globals are shared between tests,
 * so whoever changes them has to see that they are put back.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import * as library from './libraryService.ts'
import { getReaderSettings, saveReaderSettings } from './readerSettings.ts'
import { database, resetLibrary } from './testing/testLibrary.ts'
import { createTopic, deleteTopic, getAllTopics, moveBookToTopic, renameTopic } from './topicGroups.ts'

beforeEach(() => resetLibrary())
afterEach(() => {
  // The spy on `select` and the stubbed globals would otherwise reach into the next test.
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('sources are listed newest first, each with its progress and details', async () => {
  // Later rows count as newer: the expected `createdAt` runs from 1 for `plain` to 4 for `full`,
  // so the list comes back in reverse.
  await resetLibrary([
    { id: 'plain', toc: null },
    { id: 'talk', format: 'transcript', media_path: '/talk.mp3' },
    { id: 'silent', format: 'transcript' },
    {
      id: 'full',
      format: 'article',
      file_path: 'https://a.org/1',
      source_url: 'https://a.org/1',
      total_chars: 9,
      ai_summary: 'Short.',
      tags: '["light"]',
      topic_source: 'user',
      first_opened_at: 7,
    },
  ])
  // One segment is enough to make `talk` ready. `silent` has none and gets false, while the
  // sources of other formats get no `transcriptReady` at all.
  await database.insert('transcript_segments', [{ book_id: 'talk', idx: 0, start_ms: 0, end_ms: 1, text: 'Hello' }])
  await library.saveProgress('full', {
    progressPercent: 40,
    cfiPosition: 'para:3',
    currentChapter: 'One',
    lastReadAt: 8,
  })
  // Columns that are null become undefined fields, which `toEqual` ignores, so they can be left
  // out here.
  const book = (id: string, createdAt: number) => ({
    id,
    filePath: id,
    title: id,
    author: '',
    language: 'en',
    format: 'epub',
    createdAt,
    tags: [],
    topicId: null,
    topicSource: 'ai',
    firstOpenedAt: null,
  })
  const full = {
    ...book('full', 4),
    format: 'article',
    filePath: 'https://a.org/1',
    sourceUrl: 'https://a.org/1',
    totalChars: 9,
    aiSummary: 'Short.',
    tags: ['light'],
    topicSource: 'user',
    firstOpenedAt: 7,
  }
  expect(await library.getAllBooks()).toEqual([
    { ...full, progress: { progressPercent: 40, cfiPosition: 'para:3', currentChapter: 'One', lastReadAt: 8 } },
    { ...book('silent', 3), format: 'transcript', transcriptReady: false },
    { ...book('talk', 2), format: 'transcript', mediaPath: '/talk.mp3', transcriptReady: true },
    book('plain', 1),
  ])
  expect(await library.findBookBySourceUrl('https://a.org/1')).toEqual(full)

  // Saving replaces the whole progress, so the position, chapter and time from the first call must
  // be gone.
  await library.saveProgress('full', { progressPercent: 41 })
  expect((await library.getAllBooks())[0]?.progress).toEqual({ progressPercent: 41 })
})

test('a source without a title is called so in the language of the moment', async () => {
  onTestFinished(async () => void (await i18n.changeLanguage('zh')))
  await resetLibrary([{ id: 'bare', title: ' ' }])
  const namesIn = async (language: string) => {
    await i18n.changeLanguage(language)
    // With one source in the library, each of the two functions gives one title, hence two equal
    // names per language.
    return [await library.getAllBooks(), await library.listBookTitles()].flat().map(({ title }) => title)
  }
  expect(await namesIn('zh')).toEqual(['未命名资料', '未命名资料'])
  expect(await namesIn('en')).toEqual(['Untitled source', 'Untitled source'])
})

// The values fail in different ways: the first does not parse, the second and third parse to
// something other than a list, and the empty one is read as `null`.
test.each(['{"a', '{"a":1}', 'null', ''])(
  'the library loads although the contents and tags of a source are damaged to %j',
  async (damaged) => {
    await resetLibrary([{ id: 'sound' }, { id: 'hurt', toc: damaged, tags: damaged, cover_data: 'data:,' }])
    const [hurt, sound] = await library.getAllBooks()
    // Damaged tags come back as undefined, not as an empty list as they do for a null column, so
    // `?? []` accepts both.
    expect([hurt?.id, hurt?.tags ?? [], sound?.id]).toEqual(['hurt', [], 'sound'])
    expect(await library.getBookDetails('hurt')).toEqual({ coverData: 'data:,', toc: [] })
  },
)

// Each row's cover lies between its other columns: reading the table itself would read all covers.
test('listing the library reads no covers', async () => {
  const select = vi.spyOn(database.connection, 'select')
  await library.getAllBooks()
  // The statement is taken from the real call, so the plan belongs to whatever `getAllBooks` runs
  // now. It must be read before the next line calls the same spy again.
  const [sql = ''] = select.mock.lastCall ?? []
  const plan = await database.connection.select(`EXPLAIN QUERY PLAN ${sql}`)
  expect(plan.map(({ detail }) => detail)).toContain('SCAN books USING COVERING INDEX idx_books_list')
})

test('an article that is saved again keeps its place, and either all of it changes or nothing', async () => {
  await resetLibrary([{ id: 'page', title: 'Old' }])
  await database.insert('content_raw', [{ book_id: 'page', raw_text: 'old' }])
  // The title is updated first and the text second, so this trigger fails the save halfway. It
  // fires although the row exists, since SQLite runs BEFORE INSERT triggers even when the conflict
  // clause then turns the insert into an update.
  await database.connection.execute(
    "CREATE TRIGGER full BEFORE INSERT ON content_raw BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  )
  await expect(library.updateArticleContent('page', 'New', 'new')).rejects.toThrow('disk full')
  await database.connection.execute('DROP TRIGGER full')
  const stored = async () => [
    (await library.getAllBooks())[0]?.title,
    (await database.rows('content_raw'))[0]?.raw_text,
  ]
  // The old title shows that the first statement was rolled back along with the second.
  expect(await stored()).toEqual(['Old', 'old'])
  await library.updateArticleContent('page', 'New', 'new')
  expect(await stored()).toEqual(['New', 'new'])
})

test('two topics cannot have the same name, not even with other capitals', async () => {
  const topic = await createTopic('  Light ')
  expect(await getAllTopics()).toEqual([{ id: topic.id, name: 'Light', source: 'user' }])
  await expect(createTopic('LIGHT')).rejects.toThrow('LIGHT')
  await expect(createTopic('  ')).rejects.toThrow()
  const other = await createTopic('Type')
  await expect(renameTopic(other.id, 'light')).rejects.toThrow('light')
  // A topic does not clash with itself, so a change of capitals alone is allowed.
  await renameTopic(topic.id, 'LIGHT')
  expect((await getAllTopics()).map(({ name }) => name).sort()).toEqual(['LIGHT', 'Type'])
})

test('a source can be moved to a topic, stays when the topic is deleted, and can be removed', async () => {
  await resetLibrary([{ id: 'essays' }, { id: 'letters' }])
  const topic = await createTopic('Light')
  await moveBookToTopic('essays', topic.id)
  // Reads the library anew on each call, because a book fetched earlier would not show the change.
  const essays = async () => (await library.getAllBooks()).find(({ id }) => id === 'essays')
  expect((await essays())?.topicId).toBe(topic.id)
  await deleteTopic(topic.id)
  expect((await essays())?.topicId).toBeNull()
  await library.removeBook('essays')
  expect((await library.getAllBooks()).map(({ id }) => id)).toEqual(['letters'])
})

test('the font of the readers is stored, and a damaged size becomes the default', async () => {
  const usual = await getReaderSettings()
  await saveReaderSettings({ fontSize: 20 })
  expect(await getReaderSettings()).toEqual({ ...usual, fontSize: 20 })
  // NaN is stored as the text `NaN`, which replaces the 20 from before. The 16 therefore comes
  // from the default and not from an earlier value.
  await saveReaderSettings({ fontFamily: 'serif', fontSize: Number.NaN })
  expect(await getReaderSettings()).toEqual({ fontFamily: 'serif', fontSize: 16 })
})

test('a plain browser page has no library, and nothing fails', async () => {
  await resetLibrary([{ id: 'essays' }])
  // Takes away the global by which the code knows the desktop app. The rows stay in the database,
  // out of reach.
  vi.unstubAllGlobals()
  await library.removeBook('essays')
  await library.updateArticleContent('essays', 'New', 'new')
  expect([
    await library.getAllBooks(),
    await library.findBookBySourceUrl('x'),
    await getAllTopics(),
    (await createTopic(' Light ')).name,
    (await getReaderSettings()).fontSize,
  ]).toEqual([[], null, [], 'Light', 16])
  // With the global back, the source is still there under its old title, so neither the removal
  // nor the update above touched it.
  vi.stubGlobal('velto', {})
  expect((await library.getAllBooks())[0]?.title).toBe('essays')
})
