/*
 * Runs the topic actions on a small wiki that is rebuilt before each test, and judges them by what
 * a user would find afterwards: files, index, pins, recent entries and toasts. The helpers read
 * this state anew at each call, so a test takes a snapshot first, acts, and compares. Undo mostly
 * goes through the button of a toast, but a creation returns its own undo function. Index, toasts
 * and pins live in modules that the tests share, which is why the setup clears the old toasts and
 * scans the new wiki before a test starts.
 */
import { toast } from 'sonner'
import { beforeEach, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { finishWork } from '../../platform/ending.ts'
import { buildTitleIndex } from '../links.ts'
import { registerPageWriter } from '../pageWriteHolds.ts'
import { pushRecentEntry, readRecentEntries } from '../recentEntries.ts'
import { topicFilesOf } from '../testing/testTopics.ts'
import { resetWiki, type TestWiki } from '../testing/testWiki.ts'
import { topicOfTodoLink, useTodoStore } from '../todos/useTodoStore.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { moveBooksToTopic } from './bookTopics.ts'
import { createTopicPage, deleteTopics, renameTopicPage, setTopicsStatus } from './topicActions.ts'
import { topicRelOf } from './topicFiles.ts'
import { useTopicPinsStore } from './useTopicPinsStore.ts'

const [BIRDS, LAKES, TIDES] = ['Birds', 'Lakes', 'Tides'].map(topicRelOf) as [string, string, string]
/**
 * Moss has a line here although its page lies in a sub-folder: intro lines name a topic by title,
 * not by path.
 */
const INTROS = '- [[Birds]]：fly\n- [[Lakes]]：lie\n- [[Moss]]：grows\n- [[Tides]]：turn\n'
let wiki: TestWiki

/**
 * This is the index as the store holds it, not the disk, so a change shows here only after the
 * action has refreshed.
 */
const topics = () => useWikiIndexStore.getState().index.byType.question
const statuses = () => Object.fromEntries(topics().map(({ title, status }) => [title, status]))
const contents = () => Object.fromEntries(wiki.files().map((rel) => [rel, wiki.read(rel)]))
const pins = () => useTopicPinsStore.getState().pins[wiki.root]

type Notice = { title?: unknown; action?: { onClick(): Promise<void> } }
const notices = () => toast.getToasts() as Notice[]
const said = () => notices().map(({ title }) => title)
/**
 * The search runs from the newest toast and skips those without a button, since an error toast can
 * follow the one that offers Undo.
 */
const undo = () =>
  notices()
    .findLast(({ action }) => action)
    ?.action?.onClick()

beforeEach(async () => {
  await i18n.changeLanguage('en')
  // Toasts outlive a test, and the exact lists expected from said() would otherwise include those
  // of the test before.
  for (const { id } of toast.getToasts()) toast.dismiss(id)
  wiki = await resetWiki({
    ...topicFilesOf({ Birds: ['a'], Tides: [] }),
    [LAKES]: '---\nstatus: 部分回答\n---\n\nA note.\n',
    'questions/old/Moss.md': '---\nstatus: 已回答\n---\n',
    '输出/Mud.md': '---\ntopic: Lakes\n---\n\nMud remembers.\n',
    '主题介绍.md': INTROS,
  })
  // The actions validate titles and find a topic's pages through the store, so it must know these
  // files first.
  await useWikiIndexStore.getState().refresh()
})

test('a status that one topic refuses is set on the others, and Undo gives each its own back', async () => {
  const before = contents()
  wiki.fail('wiki_write_file', BIRDS)
  // Moss already has the status and is no target. Of the other three, Birds fails without stopping
  // Lakes and Tides.
  expect(await setTopicsStatus(wiki.root, topics(), '已回答')).toEqual([LAKES, TIDES])
  // The first message is in the plural because it counts the three targets, not the two that
  // changed.
  expect([statuses(), said()]).toEqual([
    { Birds: '未解答', Lakes: '已回答', Moss: '已回答', Tides: '已回答' },
    ['Selected topics set to Done for now', "Some topics weren't updated. Try again."],
  ])
  await undo()
  expect(contents()).toEqual(before)
})

test('undoing a status keeps what was written since, and does not bring back a deleted file', async () => {
  await setTopicsStatus(wiki.root, topics(), '已回答')
  wiki.remove('questions/Birds.tiptap.json')
  wiki.write(LAKES, `${wiki.read(LAKES)}Written since.\n`)
  await undo()
  // Undo rewrites only the status in the present text, so the added sentence stays. Birds is gone
  // from the disk, which turns its failure into the general message.
  expect([wiki.read(LAKES), statuses(), said().at(-1)]).toEqual([
    '---\nstatus: 部分回答\n---\n\nA note.\nWritten since.\n',
    { Lakes: '部分回答', Moss: '已回答', Tides: '未解答' },
    "Couldn't undo",
  ])
})

test('setting the status that a topic already has writes nothing, and a failed change offers no Undo', async () => {
  wiki.fail('wiki_write_file')
  await setTopicsStatus(wiki.root, topics().slice(0, 1), '未解答')
  await setTopicsStatus(wiki.root, topics().slice(0, 1), '已回答')
  // One toast accounts for both calls: the first has no targets and is silent, the second changed
  // nothing and so shows only the error.
  expect(said()).toEqual(['disk failure'])
})

test('deleted topics come back with their pages, their intro lines and their places among the pins', async () => {
  const [before, pinned] = [contents(), [TIDES, 'questions/old/Moss.md', BIRDS, LAKES]]
  // The places are Tides 0, Moss 1, Birds 2, Lakes 3, while the deletion runs Birds, Tides, Lakes.
  // Undo pins in ascending order of place: Tides goes to 0 before Moss, then Birds to 2 and Lakes
  // to 3. In the order of deletion, Birds would be put at 2 in a list that is still too short.
  useTopicPinsStore.getState().setRels(wiki.root, pinned)
  await deleteTopics(wiki.root, [BIRDS, TIDES, LAKES])
  // Mud went as well, since it is filed under Lakes alone.
  expect([contents(), pins(), said()]).toEqual([
    { 'questions/old/Moss.md': before['questions/old/Moss.md'], '主题介绍.md': '- [[Moss]]：grows\n' },
    ['questions/old/Moss.md'],
    ['Deleted 3 topics. Their sources are still in your library.'],
  ])
  await undo()
  expect([contents(), pins(), topics().length]).toEqual([before, pinned, 4])
})

test('after a deletion that fails halfway, Undo restores what went, and the rest can be deleted again', async () => {
  const before = contents()
  const mend = wiki.fail('wiki_delete_file', '输出/Mud.md')
  // Lakes itself is deleted before Mud fails, and is put back, so only Birds counts as gone. Tides
  // is not reached. The error comes first because it is shown in the catch, ahead of the notice
  // with Undo.
  expect([await deleteTopics(wiki.root, [BIRDS, LAKES, TIDES]), said()]).toEqual([
    [BIRDS],
    ['disk failure', 'Deleted topic “Birds”. Its sources are still in your library.'],
  ])
  await undo()
  expect(contents()).toEqual(before)
  mend()
  expect(await deleteTopics(wiki.root, [LAKES, TIDES])).toEqual([LAKES, TIDES])
})

test('a topic with words that cannot be saved is not deleted', async () => {
  // The unsaved page is Mud, not the topic: one filed page whose save returns false is enough to
  // stop the deletion before any file goes.
  const stop = registerPageWriter({ root: wiki.root, rel: '输出/Mud.md', save: async () => false, onHoldChange() {} })
  expect([await deleteTopics(wiki.root, [LAKES]).finally(stop), said()]).toEqual([
    [],
    ["Couldn't save the body. Try again, then delete."],
  ])
})

test('Undo of a new topic removes its intro line, and a title that a sub-folder has is refused', async () => {
  const created = await createTopicPage(wiki.root, { title: 'C# [1] 🌊', status: '已回答', intro: 'sharp' })
  expect([statuses()['C# [1] 🌊'], wiki.read('主题介绍.md')]).toEqual(['已回答', `${INTROS}- [[C# [1] 🌊]]：sharp\n`])
  await created?.undo()
  expect([topics().length, wiki.read('主题介绍.md')]).toEqual([4, INTROS])

  // The path for a new Moss would be free, as the existing one lies in questions/old. The title
  // decides, because pages name their topic by it.
  expect([await createTopicPage(wiki.root, { title: 'Moss', status: '未解答' }), said()]).toEqual([
    null,
    ['A topic named “Moss” already exists'],
  ])
})

test("a topic does not take another page's name, and with it the links to that page", async () => {
  wiki.write('concepts/Peat.md', '')
  await useWikiIndexStore.getState().refresh()
  // The names differ only in case, and still count as the same.
  expect([await createTopicPage(wiki.root, { title: 'peat', status: '未解答' }), said()]).toEqual([
    null,
    ['A page named “peat” already exists'],
  ])
  // Renaming throws its message for the caller to show, where creating shows a toast and returns
  // null.
  await expect(renameTopicPage(wiki.root, LAKES, 'Peat')).rejects.toThrow('A page named “Peat” already exists')
})

test('a title that no file can have is refused in plain words', async () => {
  const create = (title: string) => createTopicPage(wiki.root, { title, status: '未解答' })
  // Each of these characters takes 3 bytes in UTF-8, and the ending .tiptap.json takes 12. With 81
  // the file name has 243 + 12 = 255 bytes, the usual limit of file systems; with 82 it has 258.
  expect([await create('湖'.repeat(82)), said()]).toEqual([null, ['This title is too long. Shorten it.']])
  expect(await create('湖'.repeat(81))).not.toBeNull()
})

test.each(['未归类', 'UNSORTED'])('no topic can be called %s, which stands for the sources in none', async (title) => {
  // The Chinese name is refused too, although the language is set to English.
  expect(await createTopicPage(wiki.root, { title, status: '未解答' })).toBeNull()
  expect(said()).toEqual([expect.stringContaining('reserved for sources in no topic')])
})

test('a topic with a lone bracket in its title is deleted with its intro line, and a to-do can link to it', async () => {
  const rel = (await createTopicPage(wiki.root, { title: '(0,1]', status: '未解答', intro: 'half open' }))?.rel ?? ''
  const todos = useTodoStore.getState
  todos().setRoot(wiki.root)
  await todos().add('Prove it')
  await todos().linkTopic(todos().items[0]?.id ?? '', rel)
  const names = buildTitleIndex(useWikiIndexStore.getState().index)
  // The link is resolved back through the title index, which shows that the bracket survives the
  // way from path to link and back.
  expect(todos().items.map(({ text, link }) => [text, topicOfTodoLink(link, names)?.rel])).toEqual([['Prove it', rel]])
  await deleteTopics(wiki.root, [rel])
  expect(wiki.read('主题介绍.md')).toBe(INTROS)
})

test('the Undo of a new topic spares an intro line that was there before, or was changed since', async () => {
  const older = `${INTROS}- [[Ice]]：my older words\n`
  wiki.write('主题介绍.md', older)
  const ice = await createTopicPage(wiki.root, { title: 'Ice', status: '未解答', intro: 'cold' })
  // The older line wins, and the notice carries the new words so that they are not lost.
  expect(notices()).toMatchObject([{ title: expect.stringContaining('already has an intro'), description: 'cold' }])
  const fog = await createTopicPage(wiki.root, { title: 'Fog', status: '未解答', intro: 'grey' })
  // The line no longer reads as it did when Fog was created, so the Undo must not take it for its
  // own.
  wiki.write('主题介绍.md', wiki.read('主题介绍.md').replace('grey', 'grey and wet'))
  await ice?.undo()
  await fog?.undo()
  expect([topics().length, wiki.read('主题介绍.md')]).toEqual([4, `${older}- [[Fog]]：grey and wet\n`])
})

test('a new status and a filed source show while git is still committing, and quitting waits for git', async () => {
  const git = Promise.withResolvers<void>()
  wiki.before('wiki_commit', () => git.promise)
  // Git is released only further down. If this action or the next waited for its commit, the test
  // would hang here.
  await setTopicsStatus(wiki.root, topics().slice(0, 1), '已回答')
  await moveBooksToTopic(wiki.root, ['a'], TIDES)
  expect([statuses().Birds, topics().at(-1)?.bookIds, wiki.commits()]).toEqual(['已回答', ['a'], []])
  git.resolve()
  // This returns only once the background commits are through.
  await finishWork()
  expect(wiki.commits()).not.toEqual([])
})

test('a renamed topic keeps its place among the pins and in the recent list', async () => {
  useTopicPinsStore.getState().setRels(wiki.root, [LAKES, BIRDS])
  for (const key of [LAKES, BIRDS]) pushRecentEntry(wiki.root, { kind: 'wiki', key })
  const rel = await renameTopicPage(wiki.root, LAKES, 'Ponds')
  // The recent list has the newest first, so Birds leads it. The new path takes over the old one's
  // place in both lists, and does not count as a new visit.
  expect([pins(), readRecentEntries(wiki.root).map(({ key }) => key)]).toEqual([
    [rel, BIRDS],
    [BIRDS, rel],
  ])
})
