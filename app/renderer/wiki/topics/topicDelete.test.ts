/*
 * Deletes a topic with its pages, restores it from the returned backups, and compares the whole
 * wiki before and after. The store is scanned once in the setup, and several tests then change
 * files behind its back, since a deletion has to go by a fresh scan. Hooks on the wiki's commands
 * make a read, a write or a deletion fail or meet a change at a chosen moment. The last two tests
 * go through the Undo notice, because retrying and quitting depend on how it runs the restore.
 */
import { type Action, toast } from 'sonner'
import { beforeEach, expect, test, vi } from 'vitest'
import { finishWork } from '../../platform/ending.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { registerPageWriter } from '../pageWriteHolds.ts'
import { markUserEdited, readReviewState } from '../review/pageState.ts'
import { topicFilesOf } from '../testing/testTopics.ts'
import { resetWiki, type TestWiki } from '../testing/testWiki.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { deleteTopicFiles, restoreTopicFiles } from './topicDelete.ts'

/**
 * The topic goes by its .md path, though its document is stored as .tiptap.json.
 */
const TOPIC = 'questions/C.md'
const pageOf = (topic: string, body = 'Text.') => `---\ntopic: ${topic}\n---\n\n${body}\n`
/**
 * What is left after C is deleted, in the sorted order of wiki.files(). The title C# basics begins
 * with C, so a match by prefix would take too much.
 */
const OTHERS = ['questions/C# basics.tiptap.json', '主题介绍.md', '输出/Sharp.md']
let wiki: TestWiki

const contents = () => Object.fromEntries(wiki.files().map((rel) => [rel, wiki.read(rel)]))

beforeEach(async () => {
  wiki = await resetWiki({
    ...topicFilesOf({ C: ['b1'], 'C# basics': [] }),
    '主题介绍.md': '- [[C]]：plain\n- [[C# basics]]：sharp\n',
    '输出/Sharp.md': pageOf('C# basics'),
    '输出/Young.md': pageOf('C'),
    'concepts/Pointer.md': pageOf('C'),
  })
  wiki.write('输出/Old.md', pageOf('C'), 1000)
  await useWikiIndexStore.getState().refresh()
})

test('a topic is deleted with its pages and intro line, and comes back with the changes still to review', async () => {
  wiki.write(TOPIC, 'The older markdown.')
  // The snapshot includes the older markdown, so the restore must bring back both files of the
  // topic.
  const before = contents()
  // The page on disk still says Text. while the reviewed version says Reviewed., which leaves a
  // change to review.
  await markUserEdited(wiki.root, '输出/Old.md', pageOf('C', 'Reviewed.'))
  const { backups, intros } = await deleteTopicFiles(wiki.root, TOPIC)
  expect(backups?.map(({ rel }) => rel)).toEqual([TOPIC, '输出/Young.md', '输出/Old.md', 'concepts/Pointer.md'])
  expect([wiki.files(), wiki.read('主题介绍.md')]).toEqual([OTHERS, '- [[C# basics]]：sharp\n'])

  // Git deletes a folder with its last page.
  wiki.remove('concepts')
  await restoreTopicFiles(wiki.root, backups ?? [], intros)
  expect(contents()).toEqual(before)
  expect((await readReviewState(wiki.root, '输出/Old.md'))?.reviewSnapshot).toBe(pageOf('C', 'Reviewed.'))
})

test('a deletion is one commit, and so is its Undo', async () => {
  const { backups } = await deleteTopicFiles(wiki.root, TOPIC)
  await restoreTopicFiles(wiki.root, backups ?? [])
  // Four pages go and come back, yet each way makes one commit, named after the first page. The
  // filter leaves out other commits, such as the one that keeps pending words before a deletion.
  expect(wiki.commits().filter((message) => /删除|新建/.test(message))).toEqual([
    `wiki: 删除 ${TOPIC}`,
    `wiki: 新建 ${TOPIC}`,
  ])
  expect(wiki.git('status', '--porcelain')).toBe('')
})

test('the intro line stays while a topic in another folder has the same title', async () => {
  const before = contents()
  // No refresh is needed after this write, as the deletion scans for itself.
  wiki.write('questions/old/C.md', '')
  await deleteTopicFiles(wiki.root, 'questions/old/C.md')
  expect(contents()).toEqual(before)
})

test('a page that has moved to another topic since the last scan stays', async () => {
  // The store still lists this page under C; only the fresh scan sees the move.
  wiki.write('输出/Old.md', pageOf('C# basics'))
  await deleteTopicFiles(wiki.root, TOPIC)
  expect(wiki.files()).toEqual([...OTHERS, '输出/Old.md'].sort())
})

test('the last words of an open page are in the backup and in the history', async () => {
  const [rel, typed] = ['输出/Old.md', pageOf('C', 'Just typed.')]
  // Holding the pages has to run this save before their texts are read, or the backup would
  // contain the old body.
  const save = async () => {
    wiki.write(rel, typed)
    return true
  }
  const stop = registerPageWriter({ root: wiki.root, rel, save, onHoldChange() {} })
  const { backups } = await deleteTopicFiles(wiki.root, TOPIC).finally(stop)
  expect([backups, wiki.git('log', '-p')]).toEqual([
    expect.arrayContaining([{ rel, text: typed }]),
    expect.stringContaining('Just typed.'),
  ])
})

test('a deletion that meets a page changed meanwhile puts back what it deleted', async () => {
  const before = contents()
  // The change comes after the texts were read, so the deletion of Pointer no longer matches its
  // base. Pointer is last in order, so three pages are already gone and must return.
  wiki.before('wiki_delete_file', () => wiki.write('concepts/Pointer.md', 'Written meanwhile.'))
  await expect(deleteTopicFiles(wiki.root, TOPIC)).rejects.toThrow('concepts/Pointer.md')
  expect(contents()).toEqual({ ...before, 'concepts/Pointer.md': 'Written meanwhile.' })
})

test('a topic with an unreadable page is deleted without Undo, even if the intro file cannot be written', async () => {
  wiki.fail('wiki_read_file', '输出/Old.md')
  wiki.fail('wiki_write_file', '主题介绍.md')
  // The unreadable page is deleted all the same, but three backups for four pages make the result
  // null. The failed intro write is only logged, and its line stays.
  expect([await deleteTopicFiles(wiki.root, TOPIC), wiki.files()]).toEqual([{ backups: null, intros: [] }, OTHERS])
})

test('a restore leaves a new page of the same name alone, and brings back the old one once the name is free', async () => {
  const before = contents()
  const { backups, intros } = await deleteTopicFiles(wiki.root, TOPIC)
  const [offered, failed] = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'error')]
  const restore = () => restoreTopicFiles(wiki.root, backups ?? [], intros)
  showUndoNotice({ message: '', undo: restore, holdsDeletedText: true })
  // Takes the button from the latest toast of the given kind: the offer is a success toast, the
  // retry an error toast.
  const undo = async (notice: typeof offered) => {
    const action = notice.mock.lastCall?.[1]?.action as Action
    await action.onClick(null as never)
  }
  wiki.write('输出/Young.md', 'New.')
  await undo(offered)
  expect(failed.mock.lastCall?.[0]).toContain('输出/Young.md')
  expect(contents()).toEqual({ ...before, '输出/Young.md': 'New.' })
  wiki.remove('输出/Young.md')
  await undo(failed)
  // On the second run the other pages are already there with the same text, which does not count
  // as a failure, so no further error is shown.
  expect([contents(), failed.mock.calls.length]).toEqual([before, 1])
})

test('quitting waits for a deletion, and for its Undo', async () => {
  const before = contents()
  const deletion = deleteTopicFiles(wiki.root, TOPIC)
  // The deletion is deliberately not awaited before this: finishWork alone has to wait for it.
  await finishWork()
  expect(wiki.files()).toEqual(OTHERS)

  const { backups, intros } = await deletion
  const notice = vi.spyOn(toast, 'success')
  const restore = () => restoreTopicFiles(wiki.root, backups ?? [], intros)
  showUndoNotice({ message: '', undo: restore, holdsDeletedText: true })
  const undo = notice.mock.lastCall?.[1]?.action as Action
  // The result of the click is dropped, as it is when a user clicks and quits at once.
  undo.onClick(null as never)
  await finishWork()
  expect(contents()).toEqual(before)
})
