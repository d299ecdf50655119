/*
 * Renames topics and summaries in a small test wiki and compares the files, the review states, the
 * map layout and the warnings that result. Each test lays out its own files with `resetWiki`, runs
 * the real rename and reads the pages back. Hooks on the wiki's commands let a write fail, or slip
 * in a change by another program at a chosen moment. The spy on `toast.warning` is cleared
 * wherever its calls are checked, since calls from an earlier test would otherwise count too.
 */
import { toast } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { readRootLayout, saveRootLayout } from '../layoutStorage.ts'
import { registerPageWriter } from '../pageWriteHolds.ts'
import { freshWikiIndex } from '../refreshWiki.ts'
import { markUserEdited, readReviewState } from '../review/pageState.ts'
import { resetWiki } from '../testing/testWiki.ts'
import { topicFileContent } from '../topics/topicFiles.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { noteBegunRename, readBegunRename } from './begunRename.ts'
import { finishCutOffRename } from './finishRename.ts'
import { renameOutput, renameTopic, validateKnowledgeName } from './renamePage.ts'

const SUMMARY = '输出/Notes.md'
const header = (lines: string) => `---\n${lines}\n---\n`

// In these texts the old name occurs only in references, so replacing it everywhere gives the
// expected page, and any other byte that changes fails the test.
test.each([
  [
    'wiki links',
    'Old',
    'New',
    '[[Old]] [[ Old |x]] [[Old#^ab12]] [[questions/Old]] [[questions/Old.md#h|y]] | [[Old\\|z]] |',
  ],
  ['a header with a byte-order mark and CRLF', 'Old', 'New', `\uFEFF---\r\ntopic: "Old" # mine\r\n---\r\n[[Old]]\r\n`],
  [
    'the older relations',
    'Old',
    'New',
    `${header('relations:\n  related: [A, Old] # c\n  parent:\n  - "[[Old]]"')}[[Old]]`,
  ],
  [
    'older relations with a comma',
    'Old, new',
    'New',
    `${header('relations:\n  related: ["A, b", "Old, new", [[Old, new]]]')}[[Old, new]]`,
  ],
  [
    'an excerpt, and code in a link',
    'Old',
    'New',
    ':::excerpt{src=questions/Old.md block=ab12}\n[`a`](../questions/Old.md "t")\n:::',
  ],
  ['addresses with parentheses', 'Old(1)', 'New', '[x](Old(1).md)'],
  ['a linked picture', 'Old', 'New', '[![p](p.png)](Old.md)'],
  ['a link over two lines', 'Old', 'New', "[two\nlines](Old.md 'title')"],
  ['links after code in three backticks', 'Old', 'New', '```a``` and\n\n[[Old]]'],
  ['links after a code block that begins a list item', 'Old', 'New', '- ```sh\n  ls\n  ```\n\n[[Old]]'],
  ['a title with a hash sign', 'C# basics', 'F# too', `${header('topic: C# basics')}[[C# basics#^ab12|x]] [[C]]`],
])('references follow a renamed topic in the form that they had: %s', async (_case, from, to, text) => {
  // `C.md` exists so that `[[C# basics#^ab12|x]]` has two readings. The cut at the first "#",
  // index 1, would leave `C`, which is another page; the one at index 9 leaves `C# basics`, which
  // matches, so `#^ab12|x` is kept as the rest.
  const wiki = await resetWiki({ [`questions/${from}.md`]: '', 'questions/C.md': '', [SUMMARY]: text })
  await renameTopic(wiki.root, `questions/${from}.md`, to)
  expect(wiki.read(SUMMARY)).toBe(text.replaceAll(from, to))
})

// Each row has the new title, the old text and the expected one. A bare address needs blanks and
// parentheses encoded, one in angle brackets only "%" and "#". With null, just the first `Old`
// changes: code, the address of another site and a `topic:` line in the body stay.
test.each([
  ['A (b) 100%', '[x](Old.md#h) [y](<Old.md>)', '[x](A%20%28b%29%20100%25.md#h) [y](<A (b) 100%25.md>)'],
  ['光 学', '[x](%4Fld.md)', '[x](%E5%85%89%20%E5%AD%A6.md)'],
  ['[2024]', header('topic: Old'), header('topic: "[2024]"')],
  [
    'Ice, snow',
    `${header('relations:\n  related: [A, Old]')}[[Old]]`,
    `${header('relations:\n  related: [A, "Ice, snow"]')}[[Ice, snow]]`,
  ],
  ['a]]b', '[[Old]]', '[[a%5D%5Db]]'],
  ['Sets {a, b}', ':::excerpt{src=questions/Old.md}', ':::excerpt{src="questions/Sets {a, b}.md"}'],
  ['New', '[[Old]] `[[Old]]` [a](https://x.test/Old.md)\n````\n```\n[[Old]]\n````\ntopic: Old', null],
])('the name %s is written so that it is read back', async (title, text, expected) => {
  const wiki = await resetWiki({ 'questions/Old.md': '', [SUMMARY]: text })
  const rel = await renameTopic(wiki.root, 'questions/Old.md', title)
  expect(wiki.read(SUMMARY)).toBe(expected ?? text.replace('Old', title))
  // The text alone does not prove that the name can be read, so a fresh index must find the new
  // title as the topic, or the renamed page as the one outgoing link.
  const page = (await freshWikiIndex(wiki.root)).byRel.get(SUMMARY)
  expect(page?.topic === title || page?.outLinks.join() === rel).toBe(true)
})

// `concepts/Old.md` has the same title as the topic. In `concepts/Other.md` the link means that
// namesake and stays, while the `topic` field can only mean the topic and changes. Both files of
// the topic move, the native document and the older markdown.
test('a topic takes its own links, native documents, to-dos, briefings and intro along, but not the links to its namesake', async () => {
  const link = (name: string) => ({ type: 'wikiLink', attrs: { raw: `[[${name}|it]]`, target: name, alias: 'it' } })
  // The name occurs in `raw` and in `target`, and both must change, while the alias stays. The
  // files are compared as text, so the indentation by two and the last line break must survive as
  // well.
  const native = (name: string) => {
    const doc = { type: 'doc', content: [{ type: 'paragraph', content: [link(name)] }] }
    return `${JSON.stringify({ ...JSON.parse(topicFileContent('未解答')), doc }, null, 2)}\n`
  }
  const wiki = await resetWiki({
    'questions/Old.tiptap.json': native('Old'),
    'questions/Old.md': 'Older words.',
    'concepts/Old.md': '',
    'concepts/Other.md': `${header('topic: Old')}[[Old]]`,
    '待办.md': '- [ ] read [[Old]]\n',
    '主题介绍.md': '- [[Old]]：about\n',
    'digests/2026-01-02.md': 'New for [[Old]].',
  })
  await freshWikiIndex(wiki.root)
  // Written only after the index has been read; its link must follow all the same.
  wiki.write('questions/Late.tiptap.json', native('Old'))
  await renameTopic(wiki.root, 'questions/Old.md', 'New')

  expect(Object.fromEntries(wiki.files().map((rel) => [rel, wiki.read(rel)]))).toEqual({
    'questions/New.tiptap.json': native('New'),
    'questions/New.md': 'Older words.',
    'questions/Late.tiptap.json': native('New'),
    'concepts/Old.md': '',
    'concepts/Other.md': `${header('topic: New')}[[Old]]`,
    '待办.md': '- [ ] read [[New]]\n',
    '主题介绍.md': '- [[New]]：about\n',
    'digests/2026-01-02.md': 'New for [[New]].',
  })
  // One move is reported although two files were moved, and it has the `.md` path even for a topic
  // with a native document.
  expect(useWikiStore.getState().lastRelMoves?.moves).toEqual([{ from: 'questions/Old.md', to: 'questions/New.md' }])
})

// The snapshot is the text from before the changes. It moves along with the renamed page, and in a
// page that links there it gets the new name too, so that only the added words still differ.
test('changes that wait for review still wait, in the renamed page and in those that link to it', async () => {
  const wiki = await resetWiki({ [SUMMARY]: 'Mine. Added.', 'concepts/A.md': '[[Notes]]\n\nAdded.' })
  await markUserEdited(wiki.root, SUMMARY, 'Mine.')
  await markUserEdited(wiki.root, 'concepts/A.md', '[[Notes]]')
  const rel = await renameOutput(wiki.root, SUMMARY, 'Essay')
  const states = await Promise.all([rel, 'concepts/A.md'].map((page) => readReviewState(wiki.root, page)))
  expect(states.map((state) => state?.reviewSnapshot)).toEqual(['Mine.', '[[Essay]]'])
})

// The heading matches despite other capitals or a closing "#", and the blank lines below it go
// too. One stays where the rest begins with `---`, which would otherwise be read as the opening of
// a header. A heading with an anchor such as `^ab12` is kept. Null stands for an unchanged page.
test.each([
  [`${header('topic: Old')}\n# Notes\n\n# Ice\n`, `${header('topic: Old')}\n# Ice\n`],
  ['\uFEFF# notes #\r\n\r\nMine.\r\n', '\uFEFFMine.\r\n'],
  ['# Notes\n\n---\n\nIce: cold\n\n---\n', '\n---\n\nIce: cold\n\n---\n'],
  ['# Notes ^ab12\n\nMine.\n', null],
  ['# Ice\n\nMine.\n', null],
])('a rename removes the hidden heading that repeats the old title, and no other: %j', async (text, expected) => {
  const wiki = await resetWiki({ [SUMMARY]: text })
  expect(wiki.read(await renameOutput(wiki.root, SUMMARY, 'Essay'))).toBe(expected ?? text)
})

test('the user hears of the pages that keep the old name because they could not be written', async () => {
  const warning = vi.spyOn(toast, 'warning').mockClear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const wiki = await resetWiki({
    'questions/Old.md': '',
    [SUMMARY]: header('topic: Old'),
    '待办.md': '- [ ] [[Old]]\n',
  })
  // Only the rewriting of existing files fails; the renamed page itself is made with
  // `wiki_create_file`. The rename therefore ends, and a single warning, which stays until it is
  // dismissed, counts and names both pages.
  wiki.fail('wiki_write_file')
  await renameTopic(wiki.root, 'questions/Old.md', 'New')
  expect(warning.mock.calls).toEqual([
    [
      expect.stringMatching(/Old.*2/),
      expect.objectContaining({ description: expect.stringMatching(/^Notes.+待办$/), duration: Infinity }),
    ],
  ])
})

test('a rename ends although the briefings cannot be listed, and the user hears of them', async () => {
  const warning = vi.spyOn(toast, 'warning').mockClear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const wiki = await resetWiki({ [SUMMARY]: 'First' })
  // The listing breaks only once the new file is about to be made, so whatever the rename lists
  // before that still works.
  wiki.before('wiki_create_file', () => void wiki.fail('wiki_list_tree'))
  await renameOutput(wiki.root, SUMMARY, 'Essay')
  expect([wiki.files(), warning.mock.calls.length]).toEqual([['输出/Essay.md'], 1])
})

test('a page whose typed words cannot be saved keeps its name', async () => {
  const wiki = await resetWiki({ [SUMMARY]: 'First' })
  // A writer whose `save` gives false stands for an open editor that cannot store its text. It is
  // removed after the test, or it would remain registered for the later ones.
  onTestFinished(registerPageWriter({ root: wiki.root, rel: SUMMARY, save: async () => false, onHoldChange() {} }))
  await expect(renameOutput(wiki.root, SUMMARY, 'Essay')).rejects.toThrow()
  expect(wiki.files()).toEqual([SUMMARY])
})

// The other program writes just before the old file would be deleted. The rename must fail and
// leave both files, so that neither text is lost.
test('a page that another program writes during its rename is not deleted', async () => {
  const wiki = await resetWiki({ [SUMMARY]: 'First' })
  wiki.before('wiki_delete_file', () => wiki.write(SUMMARY, 'Second'))
  await expect(renameOutput(wiki.root, SUMMARY, 'Essay')).rejects.toThrow()
  expect([wiki.read(SUMMARY), wiki.read('输出/Essay.md')]).toEqual(['Second', 'First'])
})

// Each page refers to the other, so each rename has to rewrite a file that is itself being moved.
// The list of files also shows that neither old path has come back.
test('a summary and its topic that are renamed at the same moment both get their names', async () => {
  const wiki = await resetWiki({ 'questions/Old.md': '[[Notes]]', [SUMMARY]: header('topic: Old') })
  await Promise.all([renameOutput(wiki.root, SUMMARY, 'Essay'), renameTopic(wiki.root, 'questions/Old.md', 'New')])
  expect(Object.fromEntries(wiki.files().map((rel) => [rel, wiki.read(rel)]))).toEqual({
    'questions/New.md': '[[Essay]]',
    '输出/Essay.md': header('topic: New'),
  })
})

test('a name is refused before anything is written', async () => {
  const wiki = await resetWiki({ [SUMMARY]: '', '输出/Other.md': '', 'questions/A.md': '', 'questions/deep/B.md': '' })
  const index = await freshWikiIndex(wiki.root)
  // The blank after `Notes` is ignored, and `b` collides with `B` despite its capital and its
  // deeper folder. For a summary, `x/y` becomes the file name `x y`, a sentence of 215 characters
  // stays whole as the title, and an empty input gets a default name in the current language.
  const verdictOn = (input: string) => validateKnowledgeName({ index, tree: [], rel: SUMMARY, input })
  const sentence = 'The ice is a lid. '.repeat(12).trim()
  expect(['Notes ', 'NOTES', 'CLAUDE', 'b', 'x/y', sentence, ''].map(verdictOn)).toMatchObject([
    { kind: 'same' },
    { kind: 'case' },
    { kind: 'invalid' },
    { kind: 'taken', title: 'B' },
    { kind: 'rename', rel: '输出/x y.md' },
    { kind: 'rename', title: sentence },
    { kind: 'rename', title: expect.stringMatching(/^(未命名总结|Untitled summary)$/) },
  ])
  // The rename itself refuses too, even when only capitals differ. A topic may not be called
  // `x/y`, although a summary may.
  for (const title of ['notes', 'Other']) await expect(renameOutput(wiki.root, SUMMARY, title)).rejects.toThrow()
  for (const title of ['B', 'x/y', 'CLAUDE'])
    await expect(renameTopic(wiki.root, 'questions/A.md', title)).rejects.toThrow()
  // Calls that write carry a `content`, so an empty list means that no refusal came after a write.
  expect(wiki.calls.filter(({ content }) => content !== undefined)).toEqual([])
})

test('a renamed page keeps its place on the map', async () => {
  const { root } = await resetWiki({ [SUMMARY]: 'Words.' })
  await saveRootLayout(root, new Map([[`page:${SUMMARY}`, { x: 7, y: 9 }]]), [], false)
  const rel = await renameOutput(root, SUMMARY, 'Thoughts')
  expect((await readRootLayout(root)).get(`page:${rel}`)).toEqual({ x: 7, y: 9 })
})

// The new page exists beside the old one, as after a kill. `See [[New]].` is just what the rename
// makes of `See [[Old]].`, so the work can go on; `Mine.` is not, so both pages and the link stay
// and one warning appears.
test.each([
  ['is finished by the next start', 'See [[New]].', ['concepts/New.md', SUMMARY], '[[New]]', 0],
  [
    'stays, with a word, when a page has changed since',
    'Mine.',
    ['concepts/New.md', 'concepts/Old.md', SUMMARY],
    '[[Old]]',
    1,
  ],
])('a rename that was cut off %s', async (_case, newText, files, link, warnings) => {
  const warning = vi.spyOn(toast, 'warning').mockClear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const wiki = await resetWiki({ 'concepts/Old.md': 'See [[Old]].', 'concepts/New.md': newText, [SUMMARY]: '[[Old]]' })
  await markUserEdited(wiki.root, 'concepts/New.md', newText, 'With changes to review.')
  await noteBegunRename({ root: wiki.root, rel: 'concepts/Old.md', newRel: 'concepts/New.md' })
  await finishCutOffRename()
  expect([wiki.files(), wiki.read(SUMMARY), wiki.read('concepts/New.md')]).toEqual([files, link, newText])
  // In both cases the new page keeps its own review state, and the note is gone, so a later start
  // does not try again.
  expect((await readReviewState(wiki.root, 'concepts/New.md'))?.reviewSnapshot).toBe('With changes to review.')
  expect([await readBegunRename(), warning.mock.calls.length]).toEqual([null, warnings])
})

test('after a cut-off rename that changed only capitals, the page stays on a disk that ignores them', async () => {
  const warning = vi.spyOn(toast, 'warning').mockClear()
  const [rel, newRel] = ['questions/ai.md', 'questions/AI.md']
  const wiki = await resetWiki({ [rel]: topicFileContent('未解答') })
  // Imitates a disk that ignores capitals: reading or creating `AI.md` reaches `ai.md`, while the
  // listing still shows the name as written. Deleting the old page after such a rename would
  // delete the only file.
  for (const command of ['wiki_read_file', 'wiki_create_file'] as const) {
    wiki.before(command, (call) => {
      call.rel = call.rel?.toLowerCase()
    })
  }
  await noteBegunRename({ root: wiki.root, rel, newRel })
  await finishCutOffRename()
  // The first attempt has cleared the note, so it is written again. Even with the note in place, a
  // direct rename must refuse, naming the old path, and not take the one file for two.
  await noteBegunRename({ root: wiki.root, rel, newRel })
  await expect(renameTopic(wiki.root, rel, 'AI')).rejects.toThrow(rel)
  expect([wiki.files(), warning.mock.calls]).toEqual([[rel], []])
})
