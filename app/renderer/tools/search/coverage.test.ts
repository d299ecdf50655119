/*
 * Stores small made-up books and checks which passages searchCoverage and readSection choose from
 * them. Most passages are runs of one letter, so that lengths, titles and hrefs decide the
 * outcome. Ids count from zero: a.1.0 is the first passage of the second stored chapter. The tests
 * share one database and reuse the book id a, so it is reset before each of them.
 */
import { storeBook, type TestChapter } from '@quillmere/core/retrieval/testing/testBooks.ts'
import { beforeEach, describe, expect, test } from 'vitest'
import { database, resetLibrary } from '../../library/testing/testLibrary.ts'
import { searchCoverage } from './coverage.ts'
import { readSection, type SectionRequest } from './readSection.ts'

beforeEach(() => resetLibrary())

const ofLengths = (...lengths: number[]) => lengths.map((length) => 'x'.repeat(length))

/** Stores a book. Each chapter has an entry in its contents, below the first one. */
async function store(chapters: TestChapter[]): Promise<void> {
  // The entries' hrefs lack the folder of the stored ones (Text/0.xhtml) and carry a fragment, so
  // entry and chapter match only through a normalised key. Nesting the rest below the first entry
  // makes the code flatten the contents.
  const [first, ...subitems] = chapters.map(({ title = '' }, n) => ({ label: title, href: `${n}.xhtml#top` }))
  await storeBook(database.connection, 'a', chapters, { title: 'A', toc: JSON.stringify([{ ...first, subitems }]) })
}

async function read(targetRef: string, ...more: string[]) {
  const { results, contextText } = await searchCoverage({
    actionId: 'act',
    targetRef,
    targetRefs: [targetRef, ...more],
  })
  // Records that agree collapse into one verdict, mixed ones show up joined by a comma, and no
  // records give an empty string.
  const verdicts = new Set(results.map(({ sourceCoverage: { coverage, reason } }) => `${coverage} ${reason}`))
  return { results, contextText, ids: results.map(({ book }) => book.chunkId).join(' '), verdict: [...verdicts].join() }
}

describe('a whole book', () => {
  const long = (...titles: string[]) => titles.map((title) => ({ title, passages: ofLengths(5000) }))

  test('a short book is read completely', async () => {
    // 900 + 11,100 makes 12,000 characters, which must still count as short; the 15,000 of three
    // long() chapters must not.
    await store([{ title: 'One', passages: ofLengths(900) }, { passages: ofLengths(11_100) }])
    const { results, contextText, ids } = await read('book:a')
    expect([ids, contextText]).toEqual(['a.0.0 a.1.0', '目录：\n- One (0.xhtml#top)\n-  (1.xhtml#top)'])
    // toEqual ignores undefined fields but fails on an extra defined one, so a field added to
    // these records must be added here.
    expect(results[0]).toEqual({
      resultRef: 'res:book:a:a.0.0',
      actionId: 'act',
      questionId: 'loop',
      source: 'book',
      title: 'A · One',
      snippet: 'x'.repeat(800),
      citable: true,
      book: {
        bookRef: 'book:a',
        bookTitle: 'A',
        chapterTitle: 'One',
        coverageUnitRef: 'chapter:a:Text/0.xhtml',
        chunkId: 'a.0.0',
        text: 'x'.repeat(900),
        cfiStart: 'start 0',
        cfiEnd: 'end 0',
      },
      sourceCoverage: { sourceRef: 'book:a', coverage: 'complete', reason: 'chapter_fully_read' },
    })
  })

  test('a long book with telling titles becomes a skeleton of its first thirty chapters', async () => {
    // Without "Chapter 0:" the title still leaves "Origins", and whole titles are compared for
    // distinctness, so these count as telling. Chapter 1 has no passage, to get a record that
    // cannot be cited.
    const body = Array.from({ length: 40 }, (_, n) => ({
      title: `Chapter ${n}: Origins`,
      passages: n === 1 ? [] : ['First.', ...ofLengths(500)],
    }))
    await store([...long('Cover', '目录'), ...body])
    const { results, contextText, verdict } = await read('book:a')
    expect([results.length, verdict]).toEqual([30, 'partial skeleton_first_paragraph'])
    expect(results.slice(0, 2)).toMatchObject([
      {
        resultRef: 'res:book:a:a.2.0',
        snippet: '',
        citable: true,
        book: { text: '【章节：Chapter 0: Origins】\nFirst.' },
      },
      {
        resultRef: 'res:book:a:a.3-skeleton',
        citable: false,
        book: { chunkId: 'a.3', text: '【章节：Chapter 1: Origins】' },
      },
    ])
    expect(contextText).toMatch(/^已按目录顺序提供全书骨架.*\n\n目录：\n- Cover/)
  })

  // Each row fails hasInformativeTitles differently: in the first, two of four names are empty,
  // and 0.5 is not below the limit; in the third, the names average two characters, not three.
  // Introduction beats the earlier Preface because the strict pattern is tried first.
  test.each([
    [['Preface', 'Introduction', '1', '2'], 'a.1.0', 'Introduction（或前言/序言）正文'],
    [['封面', '序言', '1', '2'], 'a.1.0', 'Introduction（或前言/序言）正文'],
    [['题记', '第1章 起源', '第2章 发展'], 'a.1.0', '首个正文章节样本'],
    [['Contents', 'Notes', 'Notes', 'Notes'], 'a.1.0', '首个正文章节样本'],
    [['Cover', 'Index', 'Copyright'], '', '首个正文章节样本'],
  ])('a long book with the titles %j gives a sample', async (titles, ids, note) => {
    await store(long(...titles))
    const contextText = expect.stringMatching(`\n\n已提供目录和${note}。.*细节。目录标题信息量低`)
    expect(await read('book:a')).toMatchObject({ ids, contextText, verdict: ids && 'partial structural_sample' })
  })

  test('a book with damaged contents gives its first real chapter, and an unknown target gives nothing', async () => {
    // The broken JSON leaves no contents entries to choose from, so the sample comes from the
    // stored titles, where Cover is skipped.
    await storeBook(database.connection, 'a', long('Cover', '1', '2'), { toc: '{' })
    expect(await read('book:a')).toMatchObject({ ids: 'a.1.0', contextText: expect.stringMatching(/^目录：未提供\n/) })
    for (const ref of ['book:b', 'topic:a', 'a']) expect(await read(ref)).toMatchObject({ ids: '', contextText: '' })
  })
})

describe('chapters', () => {
  beforeEach(() =>
    store([
      { title: 'Small', passages: ofLengths(400, 400) },
      { passages: ofLengths(6000, 6000, 8000) },
      { title: 'Split', href: 'Text/split.xhtml', passages: ['first part'] },
      { title: 'Split', href: 'Text/split.xhtml', passages: ['second part'] },
      { title: 'Last', passages: ['end'] },
    ]),
  )

  // A lone chapter of 20,000 characters stops after 12,000. In a set, the order asked for is kept,
  // an unknown href is dropped without spoiling the verdict, and a split chapter gives only its
  // first part.
  test.each([
    [['split.xhtml#x'], 'a.2.0 a.3.0', 'complete chapter_fully_read'],
    [['1.xhtml'], 'a.1.0 a.1.1', 'partial structural_sample'],
    [['none.xhtml'], '', ''],
    [['4.xhtml', 'none.xhtml', '0.xhtml'], 'a.4.0 a.0.0 a.0.1', 'complete chapter_fully_read'],
    [['0.xhtml', '1.xhtml'], 'a.0.0 a.0.1 a.1.0 a.1.1', 'partial structural_sample'],
    [['split.xhtml', '4.xhtml'], 'a.2.0 a.4.0', 'partial structural_sample'],
  ])('reading the chapters %j returns the passages "%s" with the verdict "%s"', async (hrefs, ids, verdict) => {
    const [first = '', ...more] = hrefs.map((href) => `chapter:a:${href}`)
    expect(await read(first, ...more)).toMatchObject({ ids, verdict })
  })

  test('the answer names the chapters of a set, and each record the reference that asked for it', async () => {
    const { results, contextText } = await read('chapter:a:4.xhtml', 'chapter:a:1.xhtml')
    expect(contextText).toContain('\n\n本部分包含以下章节：\n- Last\n- Text/1.xhtml\n\n注意：')
    expect(results[1]).toMatchObject({
      book: { coverageUnitRef: 'chapter:a:1.xhtml' },
      sourceCoverage: { sourceRef: 'chapter:a:1.xhtml' },
    })
  })
})

// Expected are the book, the first seq, the count and whether text was cut. Around passage 15,
// before: 50 is capped at 10 and after: -1 counts as 0, giving 5 to 15; after: 50 is capped at 20,
// giving 15 to 35. A passage overrides a wrong bookId, a chapter does not.
test.each<[Partial<SectionRequest>, [string, number | undefined, number, boolean]]>([
  [{ chapterId: 'a.0', maxChars: 200 }, ['a', 0, 2, true]],
  [{ chapterId: 'a.0', maxChars: 4000 }, ['a', 0, 40, false]],
  [{ chapterId: 'a.0', bookId: 'b' }, ['b', undefined, 0, false]],
  [{ paragraphId: 'a.0.1', bookId: 'b' }, ['a', 0, 7, false]],
  [{ paragraphId: 'a.0.15', before: 50, after: -1 }, ['a', 5, 11, false]],
  [{ paragraphId: 'a.0.15', before: 0, after: 50 }, ['a', 15, 21, false]],
  [{ paragraphId: 'none' }, ['a', undefined, 0, false]],
])('a section is as long as asked, within its limits: %j', async (request, expected) => {
  await store([{ passages: ofLengths(...Array(40).fill(100)) }])
  const { bookId, segments, truncated } = await readSection({ bookId: 'a', ...request })
  expect([bookId, segments[0]?.seq, segments.length, truncated]).toEqual(expected)
})

test('a section is named by its chapter or by a passage, not both', async () => {
  await expect(readSection({ bookId: 'a' })).rejects.toThrow('必须恰好传入')
  await expect(readSection({ bookId: 'a', chapterId: 'c', paragraphId: 'p' })).rejects.toThrow('必须恰好传入')
})
