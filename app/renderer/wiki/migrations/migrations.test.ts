/*
 * Brings small folders of older pages up to date and compares the files that result. The folder
 * tests lay out pages with `resetWiki` and run the migrations, often twice with a fault or a new
 * file in between, because the second run shows what the first one left remembered. The tests of a
 * topic's note call `convertResearchNote` directly and look at the summary it makes.
 */
import { toast } from 'sonner'
import { beforeAll, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { readPageMeta } from '../format/frontmatter.ts'
import { refreshWikiTreeAndIndex } from '../refreshWiki.ts'
import { markUserEdited, readReviewState } from '../review/pageState.ts'
import { pendingChanges } from '../review/pendingChanges.ts'
import { topicFilesOf } from '../testing/testTopics.ts'
import { resetWiki, type TestWiki } from '../testing/testWiki.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { failedSourceMigrations, isKnowledgeTopicMigrated } from './candidates.ts'
import { convertResearchNote } from './researchNote.ts'
import { runMigrations } from './runMigrations.ts'
import { startWikiMigrations } from './startMigrations.ts'

// The line of related links is worded in the UI language, and the expected texts have the English
// form.
beforeAll(() => i18n.changeLanguage('en'))

const page = (header: string, body = '') => `---\n${header}\n---\n${body}`
const pagesIn = (wiki: TestWiki) =>
  Object.fromEntries(wiki.files().flatMap((rel) => (rel.endsWith('.md') ? [[rel, wiki.read(rel)]] : [])))

/**
 * The candidates come from the tree and index in the stores, so a file written straight to the
 * folder counts only after a new scan.
 */
async function migrate(): Promise<void> {
  await refreshWikiTreeAndIndex()
  await runMigrations()
}

test('an old folder is brought up to date in the background, and nothing in its headers is lost', async () => {
  const old = page(
    'book_id: b1\nrelations:\n  parent: [U, C]\n  其他: ["X #1", "Y[0"]',
    '![p](pics/a%20b.png) [1](see a.txt) [s](a.mp3) [t](<b c.docx#d>) [[sources/old/T]]\n',
  )
  // `C` already cites b2, so only b1 gets a new line in its body. The `book_ids` of `E` is plain
  // text and not a list, so it must stay in the header.
  const wiki = await resetWiki({
    ...topicFilesOf({ T: ['b1'], U: [] }),
    'sources/old/T.md': old,
    'concepts/C.md': page('book_ids: [b1, b2]', '\n[[book:b2]] [[sources/old/T|it]]\n'),
    'entities/E.md': page('topic: "[[U|u]]"\nbook_ids: b1, b2\nrelations:\n  parent: [u, C]'),
    '待办.md': '- [ ] read [[sources/old/T]]\n',
  })
  const lastCommit = Promise.withResolvers<void>()
  // Set before the start, so that the commit cannot slip by unheard. The wait depends on this
  // wording: if the commit message changes, the promise stays pending.
  wiki.before('wiki_commit', ({ message }) => message?.includes('页头去掉页面关系') && lastCommit.resolve())
  const stop = startWikiMigrations()
  await refreshWikiTreeAndIndex()
  await lastCommit.promise
  // Waits for the end of the run in the background.
  await runMigrations()
  stop()

  // The summary lies one folder deep, so each moved address gets one `../` before its old path
  // from the root. `see a.txt` has a blank but no angle brackets, so it is no address and stays.
  expect(pagesIn(wiki)).toEqual({
    '输出/T 2.md': page(
      'topic: T',
      '\n[[book:b1]]\n\n![p](../sources/old/pics/a%20b.png) [1](see a.txt) [s](../sources/old/a.mp3) [t](<../sources/old/b c.docx#d>) [[输出/T 2]]\n\nRelated: [[C]]\n\nRelated: [[X #1]], [[Y%5B0]]\n',
    ),
    'concepts/C.md': page('topic: T', '\n[[book:b1]]\n\n[[book:b2]] [[输出/T 2|it]]\n'),
    'entities/E.md': page('topic: U\nbook_ids: b1, b2', '\nRelated: [[C]]\n'),
    '待办.md': '- [ ] read [[输出/T 2]]\n',
  })
  expect(useWikiStore.getState().lastRelMoves?.moves).toEqual([{ from: 'sources/old/T.md', to: '输出/T 2.md' }])
  const steps = wiki.calls.map(({ command }) => command)
  expect(steps.indexOf('wiki_commit')).toBeLessThan(steps.indexOf('wiki_create_file'))
})

test('older pages are not moved while the user has an unfinished rebase in the folder', async () => {
  const wiki = await resetWiki({ 'sources/N.md': 'One' })
  wiki.git('init')
  wiki.write('.git/rebase-merge/done', '')
  await migrate()
  expect(pagesIn(wiki)).toEqual({ 'sources/N.md': 'One' })
  // The page moves now, so the earlier refusal was not noted as a failure, which would have kept
  // it back.
  wiki.remove('.git/rebase-merge')
  await migrate()
  expect(pagesIn(wiki)).toEqual({ '输出/N.md': 'One' })
})

test('a source page that fails stays, is not tried again, and the next start makes no second summary', async () => {
  const wiki = await resetWiki({ 'sources/N.md': 'One', 'sources/more/N.md': 'Two' })
  const notice = vi.spyOn(toast, 'error')
  // The summary is written before the old page is deleted, so both exist after this failure. With
  // the fault mended, only the remembered failure keeps the second run from trying again.
  const mend = wiki.fail('wiki_delete_file', 'sources/N.md')
  await migrate()
  mend()
  await migrate()
  expect(pagesIn(wiki)).toEqual({ 'sources/N.md': 'One', '输出/N.md': 'One', '输出/N 2.md': 'Two' })
  expect(notice).toHaveBeenCalledOnce()

  // The set lives in memory, so emptying it stands for a new start. `输出/N.md` is then reused, and
  // no `N 3` appears.
  failedSourceMigrations.clear()
  await migrate()
  expect(pagesIn(wiki)).toEqual({ '输出/N.md': 'One', '输出/N 2.md': 'Two' })
})

test('a topic is guessed on the first run only, and changes that wait for review still wait', async () => {
  // `S` links to `K` and has the topic `乙`, which gives `乙` one vote and `甲` none. `Later` has the
  // same link but arrives after the first run, so it gets no topic.
  const wiki = await resetWiki({
    ...topicFilesOf({ 甲: [], 乙: [] }),
    '输出/S.md': page('topic: 乙', '[[K]] [[Later]]'),
    'concepts/K.md': 'Mine.\n\nAdded.\n',
  })
  await markUserEdited(wiki.root, 'concepts/K.md', 'Mine.\n')
  await migrate()
  wiki.write('concepts/Later.md', '')
  await migrate()
  expect([wiki.read('concepts/K.md'), wiki.read('concepts/Later.md')]).toEqual([
    page('topic: 乙', '\nMine.\n\nAdded.\n'),
    '',
  ])
  // The snapshot gets the same header as the page, which leaves `Added.` as the only difference to
  // review.
  expect((await readReviewState(wiki.root, 'concepts/K.md'))?.reviewSnapshot).toBe(page('topic: 乙', '\nMine.\n'))
})

// `S` and b1 both speak for `甲`, yet a named topic rules out guessing. `L` is still rewritten,
// because its sources must move into the body.
test('a page keeps the topic that it names while that file is missing or half written', async () => {
  const wiki = await resetWiki({
    ...topicFilesOf({ 甲: ['b1'] }),
    'questions/乙.tiptap.json': '{"type":"do',
    '输出/S.md': page('topic: 甲', '[[K]] [[L]]'),
    'concepts/K.md': page('topic: 乙'),
    'entities/L.md': page('topic: 丙\nbook_ids: [b1]'),
  })
  await migrate()
  expect([wiki.read('concepts/K.md'), wiki.read('entities/L.md')]).toEqual([
    page('topic: 乙'),
    page('topic: 丙', '\n[[book:b1]]\n'),
  ])
})

// The failed page still counts as needing a topic, which holds back the removal of `relations`,
// and the failure leaves the first-run marker unset.
test('a concept that fails keeps its relations until the next start', async () => {
  const text = page('book_ids: [b1]\nrelations:\n  related: [A]')
  const wiki = await resetWiki({ 'concepts/K.md': text })
  const mend = wiki.fail('wiki_write_file')
  await migrate()
  mend()
  await migrate()
  expect([wiki.read('concepts/K.md'), isKnowledgeTopicMigrated(wiki.root)]).toEqual([text, false])
})

test("the assistant's changes to a topic's note are still to be confirmed in its summary", async () => {
  const wiki = await resetWiki({ 'questions/T.md': page('book_ids: [b1]', 'Theirs.\n\nKept.\n') })
  await markUserEdited(wiki.root, 'questions/T.md', page('book_ids: []', 'Mine.\n\nKept.\n'))
  const rel = (await convertResearchNote(wiki.root, 'questions/T.md'))?.outputRel ?? ''
  // `toMatchObject` also compares the length of the list, so the differing `book_ids` must not
  // show up as a second change.
  expect(pendingChanges(await readReviewState(wiki.root, rel), wiki.read(rel))).toMatchObject([
    { oldText: 'Mine.', newText: 'Theirs.' },
  ])
})

test("a topic's note is not filed under a namesake in another folder", async () => {
  const wiki = await resetWiki({ 'questions/a/T.md': '', 'questions/b/T.md': 'Mine.\n' })
  const converted = await convertResearchNote(wiki.root, 'questions/b/T.md')
  // With two topics called `T`, the bare title would be ambiguous, so the header names the path.
  expect(wiki.read(converted?.outputRel ?? '')).toBe(page('topic: questions/b/T', '\nMine.\n'))
})

test("a topic's note becomes one summary as it stands, also after a failure and when asked twice", async () => {
  const note = '* starred [[book:b2]] $E[X](t)$ [1](见上文)\n\n[a]: https://x.test\n'
  const wiki = await resetWiki({ 'questions/T.md': page('book_ids: [b1]', `\n${note}`), 'questions/Empty.md': '\n' })
  const convert = (title: string) => convertResearchNote(wiki.root, `questions/${title}.md`)
  const mend = wiki.fail('wiki_write_file')
  await expect(convert('T')).rejects.toThrow()
  mend()
  // The calls start together, so the second `T` is asked for while the first is under way; it gets
  // null, as does the blank note.
  const [first, second, empty] = await Promise.all(['T', 'T', 'Empty'].map(convert))

  expect([first?.outputRel, second, empty?.outputRel]).toEqual(['输出/Research notes.md', null, null])
  expect(
    wiki
      .files()
      .filter((rel) => rel.startsWith('输出/'))
      .map(wiki.read),
  ).toEqual([page('topic: T', `\n${note}`)])
  expect(readPageMeta(wiki.read('questions/T.tiptap.json')).bookIds).toEqual(['b1', 'b2'])
})
