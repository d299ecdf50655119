/*
 * Checks the `browse_topics` tool from the outside: what its actions list, search, read and map
 * answer or refuse for a small library. Each test first fills the wiki files, books and database
 * rows with `resetTools`, then mostly calls the tool by name through the short helpers below.
 * Where a test must control page times, the wait for a text or the abilities of the application,
 * it calls `browseTopics` directly with a changed copy of `appToolDeps`. Later calls often reuse
 * what an earlier answer returned, such as an offset, a topic name or a quoted call, so the
 * answers are also tested as input.
 */
import type { Row } from '@quillmere/core/db/connection.ts'
import { browseTopics } from '@quillmere/core/tools/browseTopics/browseTopics.ts'
import { serializeModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import { describe, expect, test, vi } from 'vitest'
import { deepParse } from '../library/import/deepParse.ts'
import type { DeepParseResult } from '../library/import/source.ts'
import { appToolDeps } from './deps/appToolDeps.ts'
import { callTool, resetTools, type ToolSeed } from './testing/testTools.ts'

// biome-ignore lint/suspicious/noExplicitAny: each action answers in a shape of its own
type Answer = Record<string, any>

const browse = (args: Row) => callTool<Answer>('browse_topics', args)
/**
 * The arguments are spread last, so a test can replace even the action, as the first list test
 * does with ' LIST '.
 */
const list = (args: Row = {}) => browse({ action: 'list', ...args })
const search = (query: string, args: Row = {}) => browse({ action: 'search', query, ...args })
const read = (title: string, args: Row = {}) => browse({ action: 'read', title, ...args })
const map = (title: string, args: Row = {}) => browse({ action: 'map', title, ...args })

/**
 * An answer without `groups` counts as one without hits, so a search that finds nothing gives an
 * empty list here instead of an error.
 */
const hitsOf = ({ groups = [] }: Answer): Answer[] => groups.flatMap(({ hits }: Answer) => hits)
const titlesOf = (rows: Answer[]) => rows.map(({ title }) => title)
const range = (count: number) => Array.from({ length: count }, (_, n) => n)
const someTime = expect.stringMatching(/^\d{4}-.*Z$/)

/**
 * The array is joined by commas when it is put into the text: two ids a and b become `book_ids:
 * [a,b]`, and no ids become `[]`.
 */
const topic = (status: string, bookIds: string[] = []) => `---\nstatus: ${status}\nbook_ids: [${bookIds}]\n---\n`
const pageOf = (topicName: string, body: string) => `---\ntopic: ${topicName}\n---\n\n${body}\n`
/**
 * The code is 20 characters long, which the module test below relies on. The word `secretword`
 * occurs nowhere else, so a search that finds it must have looked into module code.
 */
const CHART = serializeModuleFence({ version: 1, title: 'Chart', format: 'react', code: 'const secretword = 1' })

/**
 * Many details here are traps for a particular test. The introduction of Lakes stands after a
 * fenced line and before a second one, and neither "no" may win. The second module fence is
 * broken. 'İ' grows to two characters in lower case, so offsets counted in lower-cased text would
 * be wrong. Of the two articles with a text, only On Ice holds HTML; Notes comes from a text file,
 * and its `<b>` is to be taken literally. A Talk has no text at all.
 */
const lakes: ToolSeed = {
  files: {
    'questions/Lakes.md': topic('部分回答', ['walden00', 'ice00000', 'talk0000']),
    'questions/C# basics.md': topic('未解答', ['cbook000']),
    '主题介绍.md':
      '~~~\n- [[Lakes]]: no\n~~~\n* [[questions/Lakes.md|L]]: Why green?\n- [[Lakes]]：no\n- [[C# basics]]：Sharp\n',
    '输出/Phosphorus.md': pageOf(
      'Lakes',
      `## Inflow\n\n${CHART}\n\n[[book:walden00]]\n\nRain feeds\n[[Turnover|it]]. ^ab12\n\n\`\`\`quillmere-module {oops\n\`\`\``,
    ),
    'concepts/Turnover.md': pageOf('Lakes', 'Twice a year the pond turns.'),
    'excerpts/Walden notes.md': '---\nbook_id: walden00\n---\n\nA pond is an eye.\n',
  },
  books: [
    { id: 'walden00', title: 'Walden', format: 'epub', author: 'Thoreau' },
    { id: 'ice00000', title: 'On Ice', format: 'article' },
    { id: 'talk0000', title: 'A Talk', format: 'transcript' },
    { id: 'cbook000', title: 'Pointers', format: 'pdf' },
    { id: 'notes000', title: 'Notes', format: 'article', file_path: '/notes.txt' },
  ],
  rows: {
    content_raw: [
      { book_id: 'walden00', raw_text: `${'İ'.repeat(100)} The POND froze. ${'x'.repeat(100)} pond, pond` },
      { book_id: 'ice00000', raw_text: '<p>A po<b>nd</b> &amp; its lid</p><script>pond</script>' },
      { book_id: 'cbook000', raw_text: '#include <stdio.h> if (a<b) 100% c++' },
      { book_id: 'notes000', raw_text: 'Use <b> for bold' },
    ],
  },
}

describe('list', () => {
  // The action is accepted in capitals and with spaces around it, and an unused parameter is named
  // in `ignored` rather than refused. Lakes has 3 pages although only two name it as their topic:
  // the excerpt belongs to it through its book, Walden. Notes is in no topic and makes up the one
  // uncategorized book.
  test('the list groups topics by their state, and shows a single one with all that it holds', async () => {
    await resetTools(lakes)
    const view = { kind: '主题', updated_at: someTime }
    expect(await list({ action: ' LIST ', query: 'x', format: 'concise' })).toEqual({
      kind: '主题',
      groups: [
        {
          status: 'In progress',
          count: 1,
          topics: [{ ...view, topic: 'Lakes', intro: 'Why green?', books: 3, pages: 3 }],
        },
        {
          status: 'To research',
          count: 1,
          topics: [{ ...view, topic: 'C# basics', intro: 'Sharp', books: 1, pages: 0 }],
        },
        { status: 'Done for now', count: 0, topics: [] },
      ],
      uncategorized: 1,
      total_topics: 2,
      total_books: 5,
      note: expect.stringContaining('To see what is in a topic'),
      ignored: 'action=list does not use these parameters; ignored this time: query.',
    })

    // The defaults that the sources share; Walden replaces the empty excerpts with its own. A
    // short id is `b_` and the first six characters of the id, so `walden00` becomes `b_walden`.
    // The summary of Phosphorus skips the heading, the module, the line with only a source link
    // and the block id, joins the broken line, and shows the link by its target Turnover instead
    // of its label "it".
    const source = { kind: '原文', updated_at: someTime, excerpts: [] }
    const excerpts = [{ kind: '摘录', title: 'Walden notes', summary: 'A pond is an eye.' }]
    expect(await list({ topic: 'lake', format: 'detailed' })).toEqual({
      ...view,
      topic: 'Lakes',
      status: 'In progress',
      intro: 'Why green?',
      sources: [
        { ...source, title: 'A Talk', short_id: 'b_talk00', type: 'Audio/video', status: 'No transcript yet' },
        { ...source, title: 'On Ice', short_id: 'b_ice000', type: 'Web page' },
        { ...source, title: 'Walden', short_id: 'b_walden', type: 'EPUB', excerpts },
      ],
      summaries: [
        { kind: '总结', title: 'Phosphorus', updated_at: someTime, books: ['Walden'], summary: 'Rain feeds Turnover.' },
      ],
      concepts: [{ kind: '概念', title: 'Turnover', summary: 'Twice a year the pond turns.' }],
      entities: [],
      note: expect.stringContaining('Excerpts are attached'),
    })
    expect(await list({ topic: ' UNCATEGORIZED ' })).toEqual({
      topic: 'Unsorted',
      sources: [{ ...source, title: 'Notes', short_id: 'b_notes0', type: 'Web page' }],
      note: expect.stringContaining('manage_topics move'),
    })
  })

  // Up to 30 topics are listed as full objects, and from 31 on as plain strings. A status filter
  // lifts that limit, so 31 topics stay objects, but 101 are strings even with the filter. All
  // topics here are answered, so they stand in the last group.
  test.each([
    [30, {}, undefined],
    [31, {}, 'summary'],
    [31, { status: 'done FOR now' }, undefined],
    [101, { status: '阶段完成' }, 'compact'],
  ])('%d topics with %o are listed in the mode %s', async (count, args, mode) => {
    await resetTools({ files: Object.fromEntries(range(count).map((n) => [`questions/T${n}.md`, topic('已回答')])) })
    const answer = await list(args)
    const { topics } = answer.groups.at(-1)
    expect([answer.mode, topics.length, typeof topics[0]]).toEqual([mode, count, mode ? 'string' : 'object'])
  })

  test('the call that a cut list quotes brings exactly what was left out', async () => {
    const ids = range(101).map((n) => `${n}-id-of-book`)
    const concepts = range(101).map((n) => [`concepts/C${n}.md`, pageOf('Big', '')])
    const files = { 'questions/Big.md': topic('未解答', ids), ...Object.fromEntries(concepts) }
    await resetTools({ files, books: ids.map((id) => ({ id })) })
    // The last page of the folder counts as the newest.
    const pages = (await appToolDeps.listWikiPages()).map((page, index) => ({ ...page, updatedAt: index + 1 }))
    // The changed page list gives every page a time of its own, so the order by age is the same in
    // both calls. With equal times, the page left out of the first answer would not be certain.
    const deps = { ...appToolDeps, listWikiPages: async () => pages }

    const first: Answer = await browseTopics({ action: 'list', topic: 'Big' }, deps)
    for (const key of ['sources', 'concepts']) {
      // Takes the quoted call out of the note as JSON and runs it unchanged. If the note quotes
      // none, parsing the empty string throws and the test fails. The 100 items shown and the 1
      // left out must have 101 different titles, so none is repeated or lost.
      const rest: Answer = await browseTopics(JSON.parse(/\{.*\}/.exec(first[`${key}_note`])?.[0] ?? ''), deps)
      expect([first[`${key}_count`], first[key].length, rest.items.length]).toEqual([101, 100, 1])
      expect(new Set(titlesOf([...first[key], ...rest.items])).size).toBe(101)
    }
  })

  // Each of the 24 topics takes four books out of every five, which is 96 of 125. The other 29 are
  // unsorted and form the 25th group. 60 latest titles at three a group mean that 20 groups show
  // them; the last ones, such as T9, give only a count.
  test('a kind with too many items is answered with counts by topic, or with a page from an offset', async () => {
    const ids = range(125).map((n) => `s${n}`)
    const files = range(24).map((n) => [`questions/T${n}.md`, topic('未解答', ids.slice(n * 5, n * 5 + 4))])
    await resetTools({ files: Object.fromEntries(files), books: ids.map((id) => ({ id })), language: 'zh' })

    const { mode, groups } = await list({ kind: 'Book' })
    expect([mode, groups.length, groups.flatMap(({ latest = [] }) => latest).length]).toEqual(['summary', 25, 60])
    expect([groups[0], groups.at(-1)]).toEqual([
      { topic: '未归类', count: 29, latest: ['s124', 's123', 's122'] },
      { topic: 'T9', count: 4 },
    ])
    expect(await list({ kind: '原文', offset: 0 })).toMatchObject({
      next_offset: 100,
      truncated: expect.stringContaining('返回第 1–100 条，共 125 条'),
    })
    // An offset beyond the end is set back to the count, so 999 becomes 125 and the page is empty
    // rather than an error. It is passed as a string here, which must work like a number.
    expect(await list({ kind: '原文', offset: '999' })).toEqual({
      kind: '原文',
      count: 125,
      offset: 125,
      items: [],
      note: expect.any(String),
    })
  })
})

describe('search', () => {
  test('a hit in a source leads to its place, whatever stands before it', async () => {
    await resetTools(lakes)
    const hits = hitsOf(await search('Pond'))
    expect(hits.map(({ kind, title, topic, hits }) => [kind, title, topic, hits])).toEqual([
      ['原文', 'Walden', 'Lakes', 3],
      ['原文', 'On Ice', 'Lakes', 1],
      ['概念', 'Turnover', 'Lakes', 1],
      ['摘录', 'Walden notes', 'Lakes', 1],
    ])
    // The offset counts in the readable text, after the tags are removed and the entities decoded:
    // "A pond" puts the hit at 2. The word inside the script is not counted, so the source has one
    // hit.
    expect(hits[1]?.snippets).toEqual([{ text: 'A 【pond】 & its lid', offset: 2 }])
    const [{ id, snippets } = {}] = hits
    // The snippet holds 40 characters on either side of the hit: 35 letters and " The " before it,
    // " froze. " and 32 letters after it. The offset goes straight into `read`, which must begin
    // exactly at POND, at 105 in the original text. The camel-case `maxChars` is understood as
    // well.
    expect(snippets[0].text).toBe(`…${'İ'.repeat(35)} The 【POND】 froze. ${'x'.repeat(32)}…`)
    expect(await read(id, { offset: snippets[0].offset, maxChars: 10 })).toMatchObject({ text: 'POND froze' })
  })

  // The query is taken literally, neither as HTML nor as a pattern: `<b>` finds the plain text
  // file but not the article whose tags were removed, and `p.nd` does not match "pond". Words
  // without quotes must all occur but need not be adjacent, so "pond lid" finds On Ice. The last
  // two rows show that module code and block ids are not searched.
  test.each([
    ['<stdio.h> a<b', {}, ['Pointers']],
    ['"100% c++"', {}, ['Pointers']],
    ['<b>', {}, ['Notes']],
    ['p.nd', {}, []],
    ['pond lid', {}, ['On Ice']],
    ['green', {}, ['Lakes']],
    ['pond', { kind: 'concept' }, ['Turnover']],
    ['pond', { topic: 'C#' }, []],
    ['secretword', {}, []],
    ['ab12', {}, []],
  ])('%s with %o finds %o', async (query, args, titles) => {
    await resetTools(lakes)
    expect(titlesOf(hitsOf(await search(query, args)))).toEqual(titles)
  })

  test('a long book is searched in pieces, and at their seams no match is lost or counted twice', async () => {
    const seam = 2 ** 20
    // Each match lies across a multiple of `seam`. Pond starts three characters before the first
    // and ends one after it, the run of six a's surrounds the second, and the two halves of the
    // emoji lie on either side of the third. Matches do not overlap: "aa" is found three times in
    // the run, the middle one right across the seam, and "aaaa" only once.
    const raw_text = `${'湖'.repeat(seam - 3)}Pond${'.'.repeat(seam - 4)}aaaaaa${'.'.repeat(seam - 4)}😀!`
    await resetTools({ books: [{ id: 'long0000' }], rows: { content_raw: [{ book_id: 'long0000', raw_text }] } })
    const offsets = async (query: string) =>
      hitsOf(await search(query)).flatMap(({ snippets }) => snippets.map(({ offset }: Answer) => offset))
    expect(await offsets('pond 😀')).toEqual([seam - 3, 3 * seam - 1])
    expect(await offsets('aa')).toEqual([2 * seam - 3, 2 * seam - 1, 2 * seam + 1])
    expect(await offsets('aaaa')).toEqual([2 * seam - 3])
  })

  // Line breaks and repeated spaces in a text count as one space, and between Chinese characters
  // they may be missing from the query. A space that the query does ask for must be there, so
  // "quiet lake" does not match "quietlake". Radical forms equal the usual characters, and
  // composed accents equal decomposed ones. The expected offset counts in the raw text, before any
  // such folding.
  test.each([
    ['"quiet lake under the hill"', 'the quiet\r\n  lake under\nthe hill', 4],
    ['"quiet lake"', 'the quietlake', undefined],
    ['注意力机制', '他说注意\n力机 制很重要', 2],
    ['"在2017年，使用Transformer模型"', '在 2017 \n年，使用 Transformer 模型', 0],
    ['"湖水 (a+b)"', '湖\n水\n(a+b)', 0],
    ['"湖 水"', '湖水', undefined],
    ['用户打开这一页', '请\u2f64\u2f3e打开这 \u2f00 \u2eda', 1],
    ['"Café, cre\u0300me"', 'Im Cafe\u0301, crème', 3],
  ])('%s in the lines of %o begins at %o', async (query, raw_text, offset) => {
    await resetTools({ books: [{ id: 'wrapped0' }], rows: { content_raw: [{ book_id: 'wrapped0', raw_text }] } })
    const [hit] = hitsOf(await search(query))
    expect(hit?.snippets[0].offset).toBe(offset)
  })

  // The topic name is taken from the first hit and handed back unchanged, so the label for
  // unsorted pages must work as input for both `search` and `read`.
  test('a page that a hit calls unsorted is found and read under that name', async () => {
    await resetTools({ ...lakes, files: { ...lakes.files, 'concepts/Stray.md': 'A pond of nobody.' } })
    const topic = hitsOf(await search('nobody'))[0]?.topic
    expect(titlesOf(hitsOf(await search('pond', { topic })))).toEqual(['Stray'])
    expect(await read('Stray', { topic })).toMatchObject({ text: 'A pond of nobody.' })
  })

  // Source s0 holds the word 21 times and s20 only once, so the order by number of hits equals the
  // order of the ids, and s20 is the one cut off. The counts still add up to 21: s0 in Lakes and
  // the other 20 unsorted.
  test('the best of more than twenty hits are shown, and the counts by topic include all', async () => {
    const ids = range(21).map((n) => `s${n}`)
    await resetTools({
      files: { 'questions/Lakes.md': topic('未解答', ['s0']) },
      books: ids.map((id) => ({ id })),
      rows: { content_raw: ids.map((id, n) => ({ book_id: id, raw_text: 'mud '.repeat(21 - n) })) },
    })
    const answer = await search('mud')
    expect(titlesOf(hitsOf(answer))).toEqual(ids.slice(0, 20))
    expect(answer).toMatchObject({
      count: 21,
      truncated: expect.stringMatching(/^Showing the first 20, 1 more; add kind or topic to narrow it down\. by_topic/),
      by_topic: [
        { topic: 'Unsorted', count: 20 },
        { topic: 'Lakes', count: 1 },
      ],
      by_kind: [{ kind: '原文', count: 21 }],
    })
  })

  test('a page that cannot be read is still listed and found by its title, but fails to be read', async () => {
    const wiki = await resetTools(lakes)
    await list()
    wiki.fail('wiki_read_file', '输出/Phosphorus.md')
    // The entry keeps its title and time but loses the books and the summary, which come from the
    // text that can no longer be read. The match on "phosph" needs only the title.
    expect((await list({ topic: 'Lakes' })).summaries).toEqual([
      { kind: '总结', title: 'Phosphorus', updated_at: someTime },
    ])
    expect(titlesOf(hitsOf(await search('phosph')))).toEqual(['Phosphorus'])
    await expect(read('Phosphorus')).rejects.toThrow('disk failure')
  })
})

describe('read', () => {
  test('a page comes with module placeholders and the pages that link to it; a module with its source', async () => {
    await resetTools(lakes)
    // The older parameter name `page` still works, and `renamed` says which one to use. Lakes
    // counts as a referrer although its own page has no body, because Turnover names it as its
    // topic. The order of the referrers is left open.
    expect(await browse({ action: 'read', page: 'turnover' })).toEqual({
      kind: '概念',
      title: 'Turnover',
      path: 'concepts/Turnover.md',
      topic: 'Lakes',
      updated_at: someTime,
      text: 'Twice a year the pond turns.',
      offset: 0,
      returned_chars: 28,
      total_chars: 28,
      has_more: false,
      referenced_by: {
        count: 2,
        items: expect.arrayContaining([
          { kind: '主题', title: 'Lakes' },
          { kind: '总结', title: 'Phosphorus' },
        ]),
      },
      note: expect.stringMatching(/^Concise mode/),
      renamed: expect.stringContaining('renamed to title'),
    })
    // The two formats differ only in the block id: splitting at it gives two parts, so it occurs
    // exactly once in the detailed text, and removing it there must give the concise text.
    const [concise, detailed] = [await read('Phosphorus'), await read('输出/Phosphorus.md', { format: 'detailed' })]
    expect(detailed.text).toContain('[quillmere-module m1: Chart (react, code omitted)]')
    expect(detailed.text.split(' ^ab12')).toHaveLength(2)
    expect(concise.text).toBe(detailed.text.replace(' ^ab12', ''))

    // A bare number stands for the module id, so '1' means m1. A module's code is cut like any
    // other text: 5 of its 20 characters are returned, and reading goes on at offset 5.
    expect(await read('Phosphorus', { module: '1', max_chars: 5 })).toEqual({
      page: 'Phosphorus',
      path: '输出/Phosphorus.md',
      module: 'm1',
      title: 'Chart',
      format: 'react',
      state: {},
      texts: {},
      code: 'const',
      offset: 0,
      returned_chars: 5,
      total_chars: 20,
      has_more: true,
      next_offset: 5,
      note: expect.stringContaining('to keep reading. To change this module'),
    })
  })

  // A briefing can be read but not edited as a page. Once an ordinary page has the same date as
  // its title, that page wins.
  test('a briefing is read under its date, unless a page has that title', async () => {
    const digest = { 'digests/2026-10-16.md': '---\nkind: digest\n---\n\nIce is late.\n' }
    await resetTools({ files: digest })
    expect(await read('2026-10-16')).toMatchObject({ date: '2026-10-16', exists: true, body: 'Ice is late.' })
    expect(await read('latest', { kind: '速递' })).toMatchObject({ body: 'Ice is late.' })
    await expect(read('2026-10-17')).rejects.toThrow('No source or page named')
    const editing = callTool('edit_page', { action: 'delete', title: '2026-10-16' })
    await expect(editing).rejects.toThrow('A briefing is generated')
    await resetTools({ files: { ...digest, '输出/2026-10-16.md': 'My day.\n' } })
    expect(await read('2026-10-16')).toMatchObject({ text: 'My day.' })
  })

  // The first read leaves most of the 300,001 characters unread, so its note asks for the next
  // part and for notes. From offset 290,000 only 10,001 remain; they fit into one answer, and the
  // note is gone.
  test('an assistant that reads a book too long for one conversation is told to take notes, until its end', async () => {
    const raw_text = '湖'.repeat(300_001)
    await resetTools({
      books: [{ id: 'long0000', title: 'Long' }],
      rows: { content_raw: [{ book_id: 'long0000', raw_text }] },
    })
    expect((await read('Long')).note).toMatch(
      /^Not finished yet; .* to keep reading\. .* write down what you will need/,
    )
    expect(await read('Long', { offset: 290_000 })).not.toHaveProperty('note')
  })

  test('a source without a stored text is read by its chapters, or says why it cannot be', async () => {
    const passage = { id: 'c', book_id: 'old' }
    await resetTools({
      books: [{ id: 'old' }, { id: 'scan' }, { id: 'talk', format: 'transcript' }],
      rows: {
        chapter_chunks: [{ ...passage, chapter_href: '1', chapter_title: 'One', created_at: 1, updated_at: 1 }],
        paragraph_chunks: [{ ...passage, chapter_chunk_id: 'c', text: 'A long pond.' }],
      },
    })
    // Without a stored text, the book is put together from its chapters, each with its title on
    // top. Six characters are "One", two line breaks and "A". The 12 characters in the table of
    // contents count only the paragraph, while the offset 0 points at the title.
    expect(await read('old', { max_chars: 6 })).toMatchObject({
      toc: [{ title: 'One', offset: 0, chars: 12 }],
      text: 'One\n\nA',
      note: expect.stringMatching(/^This book is stored by chapter.* Not finished yet/),
    })
    expect([(await read('scan')).status, (await read('talk')).status]).toEqual([
      'No readable text',
      'No transcript yet',
    ])
  })

  test('a source whose text is still being stored after its import is not called empty', async () => {
    await resetTools({ books: [{ id: 'fresh000', title: 'Fresh' }] })
    const whole = Promise.withResolvers<DeepParseResult>()
    const input = { type: 'path', path: '/fresh.pdf' } as const
    // Not awaited, because the parse cannot finish before `whole` is resolved further down. Until
    // then the source is in the state that this test is about: imported, but without its text.
    void deepParse('fresh000', input, { supportedExtensions: [], quickParse: vi.fn(), deepParse: () => whole.promise })
    const impatient = { ...appToolDeps, isTextStored: (id: string) => appToolDeps.isTextStored(id, 5) }
    expect(await browseTopics({ action: 'read', title: 'Fresh' }, impatient)).toMatchObject({
      status: 'Text still being read',
      note: expect.stringContaining('Read it again'),
    })
    expect(await search('pond')).toMatchObject({ count: 0, data_note: expect.stringContaining('text of 1 source(s)') })

    // The read starts while the text is still missing and is awaited only after the parse has
    // delivered it. It must therefore wait for the text instead of answering at once that there is
    // none.
    const answer = read('Fresh')
    whole.resolve({ totalChars: 7, rawText: 'A pond.' })
    expect(await answer).toMatchObject({ text: 'A pond.' })
    expect((await search('pond')).data_note).toBeUndefined()
  })

  test('a source can be read and mapped by the link that pages use for it, which `read` returns', async () => {
    await resetTools(lakes)
    for (const link of [
      '[[book:walden00]]',
      'book:walden00',
      '[[book:b_walden|Walden]]',
      '[[book:walden00?pos=a%5B1]]',
    ]) {
      // Whatever form the link had, the short id, a label or a position, the answer gives it with
      // the full id.
      expect(await read(link)).toMatchObject({ title: 'Walden', link: '[[book:walden00]]' })
      expect(await map(link)).toMatchObject({ center: { title: 'Walden' } })
    }
    await expect(read('[[book:gone0000]]')).rejects.toThrow('No source or page named')
  })

  test.each(['read', 'map'])('%s takes a title before an id, and tells equal short ids apart', async (action) => {
    const titles = { '1984abcd-1': 'Tides', '1984abcd-2': 'Waves', ffff: '1984' }
    await resetTools({
      files: { 'questions/All.md': topic('未解答', Object.keys(titles)) },
      books: Object.entries(titles).map(([id, title]) => ({ id, title })),
    })
    // `map` puts the item under `center`, while `read` answers with the item itself. Looking up
    // 1984 must find the book with that title, although two other ids begin with the same digits.
    // The short id `b_1984ab` fits both of those, so it is refused and longer ids are offered.
    const found = (title: string) => browse({ action, title }).then((answer) => (answer.center ?? answer).title)
    expect([await found('1984'), await found('B_1984ABCD-2')]).toEqual(['1984', 'Waves'])
    await expect(found('b_1984ab')).rejects.toThrow('b_1984abcd-1 (Tides)')
  })

  // "Mud" is only part of two page titles, while "Ice" is the full title of two books. Both are
  // refused, and the message gives what tells the items apart: topic, links and path for a page,
  // topic, import time and id for a source.
  test.each(['read', 'map'])('%s describes the items that share a name', async (action) => {
    await resetTools({
      files: {
        'questions/Lakes.md': topic('未解答', ['aaaaaa']),
        'questions/Seas.md': topic('未解答', ['bbbbbb']),
        'concepts/Mud one.md': pageOf('Lakes', 'See [[Mud two]].'),
        'concepts/Mud two.md': pageOf('Seas', 'Soft. And brown.'),
      },
      books: ['aaaaaa', 'bbbbbb'].map((id) => ({ id, title: 'Ice' })),
    })
    await expect(browse({ action, title: 'Mud' })).rejects.toThrow(
      'Mud one · in topic Lakes · linked to "Mud two" · path concepts/Mud one.md',
    )
    await expect(browse({ action, title: 'Ice' })).rejects.toThrow(/Ice · in topic Seas · .* imported .*ID b_bbbbbb/)
  })
})

describe('map', () => {
  test('a source without relations stands alone', async () => {
    await resetTools(lakes)
    expect(await map('Notes', { kind: 'source' })).toMatchObject({
      center: { title: 'Notes' },
      node_count: 1,
      edges: [],
    })
  })

  test('relations keep their direction, and reach as far as the hops', async () => {
    await resetTools({ ...lakes, language: 'zh' })
    const near = await map('Walden notes', { kind: 'EXCERPT', format: 'detailed', topic: 'Lakes' })
    const center = { title: 'Walden notes', type: '摘录', path: 'excerpts/Walden notes.md' }
    expect(near).toEqual({
      center,
      hops: 1,
      node_count: 2,
      nodes: [
        { ...center, hops: 0 },
        { title: 'Walden', type: '原文', book_id: 'b_walden', hops: 1 },
      ],
      edges: [{ kind: '摘录挂原文', count: 1, relations: ['「Walden notes」摘自原文「Walden」'] }],
      note: expect.stringContaining('这是子图本身'),
      ignored: expect.stringContaining('topic'),
    })
    // The hops are read from a string and rounded down, so 2.9 counts as 2, whereas a plain 3 is
    // refused. Lakes is now reached by way of Walden. It stands before Walden although it is
    // farther away, so the nodes are not sorted by distance.
    const { nodes, edges } = await map('Walden notes', { hops: '2.9' })
    expect(nodes.map(({ title, hops }: Answer) => `${title} ${hops}`).slice(0, 2)).toEqual([
      'Walden notes 0',
      'Lakes 2',
    ])
    expect(edges.map(({ kind }: Answer) => kind)).toEqual(['主题收录', '正文链接', '摘录挂原文'])
    expect(edges[1].relations).toEqual(['「Phosphorus」在正文中链接「Walden」'])
  })

  test('the best connected of too many neighbours stay, with only the relations among them', async () => {
    const ids = range(70).map((n) => `s${n}`)
    await resetTools({
      files: { 'questions/Big.md': topic('未解答', ids), 'concepts/Far.md': '[[book:s9]]' },
      books: ids.map((id) => ({ id })),
    })
    // The map counts Big and its 70 sources, 71 in all. Far is two hops away and not counted, but
    // its link makes s9 the best connected source, so s9 comes first after the center. The 50
    // nodes shown are Big and 49 sources, which leaves 49 relations.
    const { node_count, nodes, edges, truncated } = await map('Big')
    expect([node_count, nodes.length, nodes[1].title, edges[0].count]).toEqual([71, 50, 's9', 49])
    expect(truncated).toMatch(/^Showing the first 50, 21 more/)
  })
})

test('a call that cannot be answered says what to do instead', async () => {
  await resetTools(lakes)
  // Each row pairs a call with a part of its refusal. Some hold a second mistake or a special
  // value: "constructor" must not pass as a kind just because every object has a property of that
  // name, and a query that is too short is reported before the wrong kind.
  const refusals: Array<[Row, string]> = [
    [{ action: 'lists' }, 'Unrecognized browse_topics action "lists"'],
    [{ action: 'list', kind: 'constructor' }, 'Unrecognized kind "constructor". Options: 主题 /'],
    [{ action: 'list', status: 'answered' }, 'Unrecognized status "answered"'],
    [{ action: 'list', topic: 'Lakse' }, 'No topic named "Lakse". Similar names: Lakes'],
    [{ action: 'search', query: 42 }, 'action=search needs query, for example {"action":"search"'],
    [{ action: 'search', query: '"a"', kind: 'wrong' }, 'is too short'],
    [{ action: 'read', title: ['Walden'] }, 'action=read needs title'],
    [{ action: 'read', title: '../../etc/passwd' }, 'No source or page named'],
    [{ action: 'read', title: 'Walden', topic: 'C#' }, 'No source or page named'],
    [{ action: 'read', title: 'Lakes' }, '"Lakes" is a topic'],
    [{ action: 'read', title: 'lakes', kind: '总结' }, '"Lakes" is a topic'],
    [{ action: 'read', title: 'lak', kind: 'topic' }, '"Lakes" is a topic'],
    [{ action: 'read', title: 'Walden', module: 'm1' }, 'sources have no custom modules'],
    [{ action: 'read', title: 'Walden', module: 'Guide' }, '"interactive-modules" skill'],
    [{ action: 'read', title: 'Phosphorus', module: 'x' }, 'no module "x". Modules on this page: m1 "Chart", m2. Pass'],
    [{ action: 'read', title: 'Phosphorus', module: 'm2' }, 'module m2 is malformed'],
    [{ action: 'map', center: 'Lakes', hops: 3 }, 'hops is at most 2'],
    [{ action: 'map', title: 'Lakes', kind: ' note ' }, 'Unrecognized kind "note". Options: Topic /'],
  ]
  // The arguments serve as the message of the expectation, so a failure shows which row it was.
  for (const [args, text] of refusals) await expect(browse(args), JSON.stringify(args)).rejects.toThrow(text)
})

test('without the application the older groups stand in for topics, and every answer says what is missing', async () => {
  await resetTools(lakes)
  // Leaves out the three functions that need the application, so the tool must notice that they
  // are absent. Walden gets the only group, which leaves the other four books uncategorized.
  const { listWikiPages: _pages, readWikiPage: _read, getRelationMap: _map, ...shared } = appToolDeps
  const books = (await shared.listBooks()).map((book) => ({ ...book, topicId: book.id === 'walden00' ? 't' : null }))
  const group = { id: 't', name: 'Ponds', summary: 'Small lakes', source: 'user' } as const
  const deps = { ...shared, listBooks: async () => books, listTopics: async () => [group] }
  const call = (args: Row): Promise<Answer> => browseTopics(args, deps)

  // The status of a group is unknown without the application, so the filter is dropped instead of
  // hiding every topic.
  expect(await call({ action: 'list', status: '研究中' })).toMatchObject({
    filter: undefined,
    groups: [{ status: 'Status unavailable', topics: [{ topic: 'Ponds', intro: 'Small lakes', books: 1 }] }],
    uncategorized: 4,
    data_note: expect.stringMatching(/^The Quillmere app is not running.*in the app\. Topic status/),
  })
  expect(await call({ action: 'list', kind: '概念' })).toMatchObject({
    count: 0,
    items: [],
    data_note: expect.stringContaining('does not mean there are none'),
  })
  // Ponds is found by its own name and Walden by its text. On Ice also mentions a pond but belongs
  // to no group, so the topic filter keeps it out.
  const found = await call({ action: 'search', query: 'pond', topic: 'ponds' })
  expect([titlesOf(hitsOf(found)), found.data_note]).toEqual([
    ['Walden', 'Ponds'],
    expect.stringMatching(/only source texts and topics\.$/),
  ])
  expect(await call({ action: 'read', title: 'Walden' })).toMatchObject({ topic: 'Ponds', author: 'Thoreau' })
  await expect(call({ action: 'read', title: 'Turnover' })).rejects.toThrow(
    /not running.* only sources were searched: No/,
  )
  await expect(call({ action: 'read', title: 'Walden', kind: '概念' })).rejects.toThrow(/can still be read\.$/)
  await expect(call({ action: 'map', title: 'Walden' })).rejects.toThrow('The relation map needs the Quillmere app')
})
