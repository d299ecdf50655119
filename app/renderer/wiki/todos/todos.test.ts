/*
 * Drives the to-do store against a test wiki folder and compares the file's text, the listed items
 * and the returned receipts. `withTodos` starts a case by writing the list and loading it, and the
 * tests then change it through the store or by hand. The topic test also carries an index baseline
 * from one scan to the next, because only a change between two scans checks anything off.
 */
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { formatDay } from '../pages/pageDates.ts'
import { resetWiki } from '../testing/testWiki.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { parseTodoTail, TODO_FILE_REL } from './todoFile.ts'
import { useTodoStore } from './useTodoStore.ts'
import { autoCompleteTopicTodos, diffTopicStatuses } from './useTodoTopicSync.ts'

/**
 * The getter itself, to be called anew for each look: the store replaces its state on a change, so
 * a state object that is kept would show old items.
 */
const todos = useTodoStore.getState
const today = formatDay()

/**
 * `null` stands for a folder without a to-do file. `setRoot` starts a reload that cannot be
 * awaited, so a second one is queued behind it; once that ends, the items are there.
 */
async function withTodos(text: string | Uint8Array | null, pages: Record<string, string> = {}) {
  const wiki = await resetWiki(text === null ? pages : { ...pages, [TODO_FILE_REL]: text })
  todos().setRoot(wiki.root)
  await todos().reload()
  return { ...wiki, text: () => wiki.read(TODO_FILE_REL) }
}
const idOf = (at: number) => todos().items[at]?.id ?? ''

test.each([
  ['read [[Light|it]] ✅ 2026-01-02 #随主题', ['read', 'Light|it', '2026-01-02', true]],
  ['read #随主题 ✅\uFE0F2026-01-02\t[[Light]]', ['read', 'Light', '2026-01-02', true]],
  ['[[A]] [[B]]', ['[[A]]', 'B', null, false]],
  ['glued#随主题', ['glued#随主题', null, null, false]],
  [`a${' '.repeat(50_000)}b`, [`a${' '.repeat(50_000)}b`, null, null, false]],
])('link, date and marker are taken off the end of a task line (%#)', (tail, fields) => {
  // `Object.values` ties the expected arrays to the order of the parser's keys: text, link, date,
  // marker.
  expect(Object.values(parseTodoTail(tail))).toEqual(fields)
})

// Each row gives the text before and after; a null `after` means that the task lands at the very
// end. In the last row the shorter fence does not close the longer one, so the new task has to go
// above it to stay outside the code.
test.each([
  ['no file', null, '- [ ] new\n'],
  ['CRLF with a byte-order mark', '\uFEFF# List\r\n* [X] old\r\n', '\uFEFF# List\r\n- [ ] new\r\n* [X] old\r\n'],
  ['no line break at the end', 'Notes', 'Notes\n- [ ] new'],
  ['only what looks like tasks', '```\n- [ ] a\n```\n  - [ ] b\n- [ ] ✅ 2026-01-02\n', null],
  ['a line that begins with code', '```x``` first\n- [ ] a\n', '```x``` first\n- [ ] new\n- [ ] a\n'],
  ['a fence that is never closed', 'Notes\n````\n```\n- [ ] a\n', 'Notes\n- [ ] new\n````\n```\n- [ ] a\n'],
])('a task is added to %s, and undone', async (_case, before, after) => {
  const wiki = await withTodos(before)
  const receipt = await todos().add(' new\n')
  expect(wiki.text()).toBe(after ?? `${before}- [ ] new\n`)
  expect(todos().items[0]?.text).toBe('new')
  expect(receipt && (await todos().restore(receipt))).toBe(true)
  // Where there was no file, Undo has to delete the one that was made, not leave it empty.
  expect(wiki.files().includes(TODO_FILE_REL) ? wiki.text() : null).toBe(before)
})

test('quick changes to identical tasks each reach the right one, also after an edit by hand', async () => {
  const wiki = await withTodos('+ [ ] twin\n+ [ ] twin\n* [X] last')
  const [second, last] = [idOf(1), idOf(2)]
  // The store is not told of this edit. It has to carry the ids over to the shifted lines when the
  // next change reads the file.
  wiki.write(TODO_FILE_REL, `By hand\n${wiki.text()}`)
  const [receipt] = await Promise.all([todos().toggle(second), todos().remove(last)])
  expect([wiki.text(), idOf(1)]).toEqual([`By hand\n+ [ ] twin\n+ [x] twin ✅ ${today}`, second])
  // The removal came after the toggle's receipt, so that receipt no longer fits the file and
  // restoring it gives false.
  expect([receipt && (await todos().restore(receipt)), await todos().toggle(last)]).toEqual([false, null])
})

test('a file that cannot be read is reported and never written', async () => {
  const wiki = await withTodos(Uint8Array.of(0x2d, 0x20, 0xff, 0xfe))
  await expect(todos().add('new')).rejects.toThrow()
  expect([todos().status, wiki.calls.filter(({ content }) => content)]).toEqual(['error', []])
})

test('a topic that becomes answered checks off its own open to-dos', async () => {
  const list = '- [ ] a [[Light]]\n- [ ] b [[Dark]]\n- [x] c [[Light]] ✅ 2020-01-01\n- [ ] d\n'
  const answered = '---\nstatus: 已回答\n---\n'
  const wiki = await withTodos(list, { 'questions/Light.md': '', 'questions/Dark.md': '' })
  const scan = async () => {
    await useWikiIndexStore.getState().refresh()
    return useWikiIndexStore.getState().index
  }
  const { baseline } = diffTopicStatuses(null, wiki.root, await scan())
  // Linking needs the scan above, since the link's name is worked out from the index.
  await todos().linkTopic(idOf(3), 'questions/Light.md')
  wiki.write('questions/Light.md', answered)
  wiki.write('questions/New.md', answered)
  // Light was in the baseline as not answered and counts; New was not in it and does not, hence
  // one topic and one notice for two to-dos.
  const { jumped } = diffTopicStatuses(baseline, wiki.root, await scan())
  const notice = vi.spyOn(toast, 'success')
  for (const topic of jumped) await autoCompleteTopicTodos(wiki.root, topic)

  const done = `[[Light]] ✅ ${today} #随主题`
  expect(wiki.text()).toBe(`- [x] a ${done}\n- [ ] b [[Dark]]\n- [x] c [[Light]] ✅ 2020-01-01\n- [x] d ${done}\n`)
  expect([jumped.length, notice.mock.calls.length]).toEqual([1, 1])
})

test('an answered topic without to-dos changes nothing: no list is made, and no notice offers to undo it', async () => {
  const wiki = await withTodos(null, { 'questions/Light.md': '' })
  expect(await todos().completeByTopic('questions/Light.md')).toBeNull()
  expect(wiki.files()).toEqual(['questions/Light.md'])
})
