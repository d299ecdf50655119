/*
 * Checks which names new pages get, what their files hold at first, and whether the review state
 * counts them as the user's. The name tests call functions that need no disk, with an index or a
 * list of taken titles. The others begin with a reset wiki, create pages through the program's own
 * functions, and read back files, calls and review states. A failure set with `wiki.fail` applies
 * to the creations after it.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { readPageMeta } from '../format/frontmatter.ts'
import { readReviewStates } from '../review/pageState.ts'
import { testIndex } from '../testing/testIndex.ts'
import { resetWiki } from '../testing/testWiki.ts'
import { createTopicFile } from '../topics/topicFiles.ts'
import { createTopicOutput, isUntitledOutputTitle } from '../topics/topicOutputs.ts'
import { createLegacySourcePage } from './bookPages.ts'
import { checkKnowledgeName, createKnowledgePage } from './knowledgePages.ts'
import { formatDay } from './pageDates.ts'
import { bookPageFileName } from './pageNames.ts'

beforeAll(() => i18n.changeLanguage('en'))

/**
 * A failure to record is swallowed by `createPage`, so only the review states themselves show
 * whether a page was marked.
 */
const markedAsTheUsers = async (root: string) => [...(await readReviewStates(root)).keys()].sort()

// The name is trimmed before its checks, so " .hidden" meets the rule on leading dots. "𠮷" is two
// UTF-16 units but counts as one character: 80 of them pass, 81 don't.
test.each([
  ['concept', ' ', 'empty', 'identity'],
  ['concept', 'a|b', 'invalid', "can't contain"],
  ['concept', ' .hidden', 'invalid', "can't contain"],
  ['concept', '𠮷'.repeat(81), 'invalid', 'up to 80'],
  ['concept', '𠮷'.repeat(80), 'new', 'A new concept'],
  ['concept', 'Claude', 'invalid', 'reserved'],
  ['concept', ' ai ', 'exists', 'Concept “AI” already exists.'],
  ['entity', 'ai', 'taken', '“AI” is already used by an existing concept.'],
  ['entity', 'x', 'taken', 'existing topic'],
] as const)('the %s name "%s" is %s', (kind, name, state, message) => {
  // "X" is both a topic and an output. The message names the type that comes first in
  // `INDEXED_PAGE_TYPES`.
  const index = testIndex('concepts/AI.md', '输出/X.md', 'questions/X.md')
  expect(checkKnowledgeName(index, kind, name)).toMatchObject({ state, message: expect.stringContaining(message) })
})

// The cut at 80 characters leaves 79 "湖" and a space, which is trimmed. Sixty "🐟" take 240 bytes,
// and one more would pass the byte limit.
test.each([
  ['..A/B: C', [], 'A B C'],
  ['. . . And Then', [], 'And Then'],
  [`${'湖'.repeat(79)} and more`, [], '湖'.repeat(79)],
  ['🐟'.repeat(70), [], '🐟'.repeat(60)], // the file system counts bytes
  ['Notes', [' notes', 'Notes 2'], 'Notes 3'],
  ['Claude', [], 'Claude 2'],
  ['???', [], 'Untitled source'],
])('the page of the source "%s" gets a file name that is free', (title, taken, name) => {
  expect(bookPageFileName(title, taken)).toBe(name)
})

// The returned path ends in ".md", although the file on the disk is the ".tiptap.json" document.
test('a topic is a native document with its sources and its intro, and is made only once', async () => {
  const wiki = await resetWiki()
  const create = (title: string) =>
    createTopicFile(wiki.root, title, '部分回答', ['a', 'b'], { intro: 'Why  it\nbends' })
  expect(await create('Light')).toBe('questions/Light.md')
  await expect(create('Light')).rejects.toThrow('already exists')
  await expect(create('Why?')).rejects.toThrow("can't contain")
  expect(wiki.files()).toEqual(['CLAUDE.md', 'questions/Light.tiptap.json', '主题介绍.md'])
  expect(JSON.parse(wiki.read('questions/Light.tiptap.json'))).toEqual({
    format: 'quillmere-topic',
    version: 1,
    head: `---\nstatus: 部分回答\ncreated_at: ${formatDay()}\nbook_ids:\n  - a\n  - b\n---\n`,
    doc: { type: 'doc', content: [{ type: 'paragraph' }] },
    noResearchNote: true,
  })
  // The double space and the line break of the intro each become one space, which keeps the entry
  // on one line.
  expect(wiki.read('主题介绍.md')).toMatch(/有关。\n\n- \[\[Light\]\]：Why it bends\n$/)

  // The topic must be created and marked as the user's even when its line in the introduction
  // can't be written.
  wiki.fail('wiki_write_file', '主题介绍.md')
  await create('Sound')
  expect(await markedAsTheUsers(wiki.root)).toEqual(['questions/Light.md', 'questions/Sound.md'])
})

// The second call is told only of number 2, while the first call's file already has the plain
// name, so 3 is the first free one.
test('the first summary makes its folder, and later ones avoid names that the caller did not know', async () => {
  const wiki = await resetWiki()
  const first = await createTopicOutput(wiki.root, '[2024]', [], { body: 'Mine.\n' })
  const next = await createTopicOutput(wiki.root, 'T', ['输出/Untitled summary 2.md'], { attribution: 'none' })
  expect([first, next]).toEqual(['输出/Untitled summary.md', '输出/Untitled summary 3.md'])
  expect([readPageMeta(wiki.read(first)).topic, wiki.read(first).endsWith('---\n\nMine.\n')]).toEqual(['[2024]', true])
  expect(await markedAsTheUsers(wiki.root)).toEqual([first])

  // Names in either language count, whatever the current one is, but nothing may follow the
  // number.
  const titles = ['未命名文档', 'Untitled summary 12', 'Untitled summary 2b', 'Untitled summary ']
  expect(titles.map(isUntitledOutputTitle)).toEqual([true, true, false, false])
})

// "b 2" also blocks "B 2", since letter case is ignored. The last error is passed on as it is;
// `failureMessage` serves only for a thrown value that is no `Error`.
test('a creation that keeps failing is given up after six names', async () => {
  const wiki = await resetWiki()
  wiki.fail('wiki_create_file')
  const creation = createLegacySourcePage(wiki.root, { bookId: 'b', bookTitle: 'B', takenTitles: ['b 2'] })
  await expect(creation).rejects.toThrow('disk failure')
  expect(wiki.calls.flatMap(({ rel }) => rel ?? [])).toEqual(
    ['B', 'B 3', 'B 4', 'B 5', 'B 6', 'B 7'].map((name) => `sources/${name}.md`),
  )
})

// The blank id is dropped and " a" counts as "a", so four ids give two citations.
test('a knowledge page names its topic and cites its sources', async () => {
  const wiki = await resetWiki()
  const page = { kind: 'entity', name: ' Newton ', topicTitle: 'Light', bookIds: ['a', ' ', 'b', ' a'] } as const
  expect(wiki.read(await createKnowledgePage(wiki.root, page))).toBe(
    `---\ncreated_at: ${formatDay()}\ntopic: Light\n---\n\n[[book:a]] [[book:b]]\n`,
  )
  expect(await markedAsTheUsers(wiki.root)).toEqual(['entities/Newton.md'])
})
