/*
 * Runs the tools' wiki functions as the app puts them together, on a test folder, a test database
 * and the real stores. Each test starts from the same few linked pages or from its own files,
 * calls the functions as a tool would, and then looks at the files, the index, the review state or
 * the library. Failures and changes by other programs are set off at a chosen command, so that
 * they fall between two steps of a call.
 */
import { refuseUnusedArgs } from '@quillmere/core/tools/refuseUnusedArgs.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { onDigestWritten } from '../../feeds/digestFiles.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { deletePageForUser } from '../../wiki/pages/pageWrites.ts'
import { noteUserSave } from '../../wiki/pages/typedWords.ts'
import { refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { markUserEdited, readReviewState } from '../../wiki/review/pageState.ts'
import { useTopicPinsStore } from '../../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { setWikiRoot } from '../../wiki/wikiService.ts'
import { database, resetTools } from '../testing/testTools.ts'
import { appToolDeps as deps } from './appToolDeps.ts'

const [LAKES, RIVERS, SILT, NOTES] = ['questions/Lakes.md', 'questions/Rivers.md', 'concepts/Silt.md', '输出/Notes.md']
/**
 * The details matter to the tests: `gone` is no book of the library, Silt cites `ponds` twice,
 * once with a position, and Notes names its topic by a link with another label.
 */
const files = {
  [LAKES]: '---\nstatus: 部分回答\nbook_ids: [ponds, gone]\n---\n',
  [RIVERS]: '---\nbook_ids: []\n---\n',
  [SILT]: '---\ntopic: Lakes\n---\n\n[[book:ponds?pos=page%3A2]] [[book:ponds]] [[Silt]] [[Lakes]]\n',
  [NOTES]: '---\ntopic: "[[Lakes|the lakes]]"\n---\n\nSee [[Silt]] and [[Lakes]].\n',
}
const start = () => resetTools({ files, books: [{ id: 'ponds' }] })
/**
 * The deletions below take this as their second argument.
 */
const PERMIT = refuseUnusedArgs({}, [], 'en')
/**
 * Sorted, so that the order of the index does not matter.
 */
const titles = async () => (await deps.listWikiPages()).map(({ title }) => title).sort()

test('calls just after the start wait for the folder and its scan', async () => {
  await start()
  // Puts the store back to the moment before the folder is known, so each of the three calls has
  // to wait for it.
  useWikiStore.setState({ root: null, isRootKnown: false })
  const [pages, topics, summaries] = await Promise.all([
    deps.listWikiPages(),
    deps.listResearchTopics(),
    deps.listTopicSummaries(),
  ])
  // `gone` is missing from the material because the library has no such book, and the two links to
  // `ponds` count once.
  expect(Object.fromEntries(pages.map((page) => [page.rel, page]))).toMatchObject({
    [LAKES]: { status: '部分回答', materialBookIds: ['ponds'] },
    [SILT]: { bookIds: ['ponds'], topicNames: ['Lakes'] },
    [NOTES]: { type: 'output', topicNames: ['Lakes'] },
  })
  expect([topics, summaries]).toEqual([['Lakes', 'Rivers'], [{ title: 'Notes', topics: ['Lakes'] }]])
})

test('a folder that cannot be read is a failure and no empty wiki; a running scan is waited for', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const wiki = await start()
  // The listing fails until `mend` is called. An empty list at this point would tell the model
  // that the user has no pages.
  const mend = wiki.fail('wiki_list_tree')
  await expect(deps.listWikiPages()).rejects.toThrow('disk failure')
  mend()
  expect(await titles()).toEqual(['Lakes', 'Notes', 'Rivers', 'Silt'])
  wiki.write('entities/Ada.md', '')
  // The scan is deliberately not awaited. The index is still young enough to be reused, so Ada
  // shows only if the call waits for the running scan.
  void useWikiIndexStore.getState().refresh()
  expect(await titles()).toContain('Ada')
})

test('without a folder there are no pages, and a change asks the user to choose one', async () => {
  await start()
  await setWikiRoot('')
  await useWikiStore.getState().loadRoot()
  // Reading without a folder gives an empty index, but creating a page needs a root and fails with
  // the request to choose one.
  expect(await deps.listWikiPages()).toEqual([])
  await expect(deps.createWikiPage({ kind: 'output', title: 'A', body: '' })).rejects.toThrow('还没有设置知识库目录')
})

test("a page is created whole in one write, as the assistant's", async () => {
  const wiki = await start()
  // In a replacement string of `String.replace`, `$&` stands for the match and `$$` for one dollar
  // sign. The body must come through unchanged.
  const body = '\nCosts $& and $$.\n\n'
  expect(await deps.createWikiPage({ kind: 'output', title: 'Notes', topic: 'Lakes', body })).toEqual({
    rel: '输出/Notes 2.md',
    title: 'Notes 2',
  })
  const { rel } = await deps.createWikiPage({ kind: 'entity', title: 'Ada', topic: 'Lakes', bookIds: ['ponds'], body })
  expect(wiki.read('输出/Notes 2.md')).toBe('---\ntopic: Lakes\n---\n\nCosts $& and $$.\n')
  expect(wiki.read(rel)).toMatch(/\ntopic: Lakes\n---\n\n\[\[book:ponds\]\]\n\nCosts \$& and \$\$\.\n$/)
  // No write follows the creation, so nobody can see the page without its text.
  expect(wiki.calls.filter(({ command }) => command === 'wiki_write_file')).toEqual([])
  expect((await readReviewState(wiki.root, rel))?.editedByUser).toBeFalsy()
  expect(await titles()).toEqual(expect.arrayContaining(['Ada', 'Notes 2']))
})

// The last column but one is the text that the new page is compared with. After the user's own
// deletion there is none; after a tool's deletion the user's words "Mine." are kept for it. In the
// third case Notes goes along with Lakes, its only topic.
test.each([
  ['the user', null, (root: string) => deletePageForUser(root, NOTES)],
  ['a tool', 'Mine.', () => deps.deleteWikiPage(NOTES, PERMIT)],
  ['a tool with its topic', 'Mine.', () => deps.deleteTopic({ rel: LAKES, topicId: null }, PERMIT)],
])("the assistant's new page in place of one that %s deleted is reviewed against: %s", async (_by, text, remove) => {
  const { root } = await start()
  await markUserEdited(root, NOTES, 'Mine.')
  await remove(root)
  // The index and the tree must both lose the page, or its name would still count as taken and the
  // new page would become "Notes 2".
  await refreshWikiTreeAndIndex()
  const page = { kind: 'output', title: 'Notes', topic: 'Rivers', body: 'New.' } as const
  expect((await deps.createWikiPage(page)).rel).toBe(NOTES)
  expect((await readReviewState(root, NOTES))?.reviewSnapshot ?? null).toBe(text)
})

test('a write is refused when the page has changed, also at the last moment', async () => {
  const wiki = await start()
  // Another program writes just before the tool does. The text matched the base at first, so only
  // a second look can refuse it.
  const stop = wiki.before('wiki_write_file', () => wiki.write(SILT, 'Theirs.\n'))
  expect([await deps.writeWikiPage(SILT, 'Ours.\n', files[SILT] ?? '', 'all'), wiki.read(SILT)]).toEqual([
    false,
    'Theirs.\n',
  ])
  // Without this, the hook would overwrite the page again at the next write.
  stop()
  expect([await deps.writeWikiPage(SILT, 'Both.\n', 'Theirs.\n', 'all'), wiki.read(SILT)]).toEqual([true, 'Both.\n'])
  // A missing page is not an empty one: the base is an empty string here, and the call still
  // fails.
  await expect(deps.writeWikiPage('concepts/Gone.md', 'New.\n', '', 'all')).rejects.toThrow('Gone.md')
  expect(await deps.deleteWikiPage(NOTES, PERMIT)).toEqual({ affected: [] })
})

test('a briefing is announced; it replaces all of the one before, which is committed first', async () => {
  // One name is no real day and the other file lies in a sub-folder, so the list at the end has
  // neither.
  const wiki = await resetTools({ files: { 'digests/2024-02-30.md': '', 'digests/old/2024-01-01.md': '' } })
  const announced = vi.fn()
  onTestFinished(onDigestWritten(announced))
  await expect(deps.writeDigest('2024-1-5', 'x')).rejects.toThrow('不是 YYYY-MM-DD')
  expect(await deps.readDigest('2024-01-05')).toBeNull()
  await deps.writeDigest('2024-01-05', 'First.\n')
  const commits = wiki.commits().length
  wiki.write('digests/2024-01-05.md', 'Mine.\n')
  // Marks the text as the user's own. The next briefing then makes two commits, one for "Mine."
  // and one for "Second.".
  noteUserSave(wiki.root, 'digests/2024-01-05.md', { before: 'First.\n', after: 'Mine.\n' })
  await deps.writeDigest('2024-01-05', 'Second.\n')
  expect([wiki.commits().length - commits, await deps.readDigest('2024-01-05')]).toEqual([2, 'Second.\n'])
  expect(await deps.listDigests()).toMatchObject([{ date: '2024-01-05' }])
  // One announcement for each briefing written, and none for the refused date.
  expect(announced.mock.calls).toEqual([['2024-01-05'], ['2024-01-05']])
})

test('a new topic takes sources from the others, in its page and in the library, or nothing changes', async () => {
  const wiki = await start()
  const { rel, topicId } = await deps.createTopic('Tides', '未解答', 'Why they turn')
  const move = () => deps.moveBooksToTopic({ bookIds: ['ponds'], topicId, addRel: rel, removeRels: [] })
  const filing = async () => [
    (await deps.listWikiPages()).filter((page) => page.materialBookIds?.length).map(({ title }) => title),
    useBookStore.getState().books[0]?.topicId,
  ]
  // Only the write to Lakes fails, the page that has to give the source up. Neither the pages nor
  // the library may then show the move.
  const mend = wiki.fail('wiki_write_file', LAKES)
  await expect(move()).rejects.toThrow('disk failure')
  expect(await filing()).toEqual([['Lakes'], null])
  mend()
  await move()
  expect(await filing()).toEqual([['Tides'], (await deps.listTopics())[0]?.id])
  expect(await deps.readTopicIntro()).toContain('Why they turn')
  // The name differs only in its capitals, so the older table refuses the row. The topic is still
  // created, with `null` as its id.
  expect((await deps.createTopic('TIDES', '未解答', '')).topicId).toBeNull()
})

test('a renamed topic keeps its database row and its pin, and the result names the pages whose links could not follow', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const wiki = await start()
  await database.insert('topics', [{ id: 'row', name: 'Lakes', created_at: 1, updated_at: 1 }])
  useTopicPinsStore.getState().pin(wiki.root, LAKES)
  // Silt and Notes both refer to Lakes. With Silt's write failing, one of the two follows, hence
  // `backlinks: 1`.
  wiki.fail('wiki_write_file', SILT)
  const rel = 'questions/Meres.md'
  expect(await deps.renameTopic({ rel: LAKES, topicId: 'row' }, 'Meres')).toEqual({
    rel,
    backlinks: 1,
    failedRels: [SILT],
  })
  expect([await deps.listTopics(), useTopicPinsStore.getState().pins[wiki.root]]).toMatchObject([
    [{ name: 'Meres' }],
    [rel],
  ])
})

test('deleting a topic spares a page that another program has just moved to another topic', async () => {
  const wiki = await start()
  // Fills the index while Notes still belongs to Lakes. The deletion must read the folder again,
  // or it would take Notes along by this older state.
  await deps.listWikiPages()
  wiki.write(NOTES, '---\ntopic: Rivers\n---\n\nMoved.\n')
  // The one page counted is Silt; Lakes itself is gone too but is not in the number.
  expect(await deps.deleteTopic({ rel: LAKES, topicId: null }, PERMIT)).toEqual({ removedPages: 1 })
  expect(await titles()).toEqual(['Notes', 'Rivers'])
})
