/*
 * Checks which kept texts come back as notices, and what a notice's two buttons do to the folder
 * and the database. Each test starts a fresh wiki, keeps texts in it and reads the notices through
 * `offered`; a button is clicked by calling its handler.
 */
import { type Action, toast } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { findKeptText, keepText } from './keptTexts.ts'
import { resetWiki } from './testing/testWiki.ts'
import { offerTextsOfDeletedPages } from './textsOfDeletedPages.ts'

async function offered() {
  // Spying again yields the same spy, so earlier notices must be cleared or a second call would
  // count them too.
  const notice = vi.spyOn(toast, 'warning').mockClear()
  await offerTextsOfDeletedPages()
  return notice.mock.calls.map(([title, options]) => ({ title, ...(options as { action: Action; cancel: Action }) }))
}

test('the unsaved text of a page that is gone is offered at each start until the user takes or discards it', async () => {
  // Both folders of "Taken" have gone with their last page.
  const [present, taken, discarded] = ['输出/Present.md', 'concepts/lakes/Taken.md', '输出/Discarded.md']
  const wiki = await resetWiki({ [present]: 'Old.' })
  for (const rel of [present, taken, discarded]) await keepText({ root: wiki.root, rel, text: 'Typed.', base: 'Old.' })
  expect((await offered()).map(({ title }) => title)).toEqual(['Taken', 'Discarded'])
  // Showing a notice uses nothing up: both texts are offered again.
  const [first, second] = await offered()
  await first?.action.onClick(null as never)
  await second?.cancel.onClick(null as never)
  expect([await offered(), wiki.files(), wiki.read(taken)]).toEqual([[], [taken, present], 'Typed.'])
})

test('"Discard" leaves what was typed into a new page of the same name since', async () => {
  const { root } = await resetWiki()
  const old = { root, rel: '输出/Page.md', text: 'Old.', base: '' }
  await keepText(old)
  const [offer] = await offered()
  // The offer still holds the record with "Old.", so its discard must spare this newer text under
  // the same path.
  await keepText({ ...old, text: 'New.' })
  await offer?.cancel.onClick(null as never)
  expect((await findKeptText(root, old.rel))?.text).toBe('New.')
})

test('a page in a folder that cannot be read does not count as deleted', async () => {
  const { root } = await resetWiki()
  await keepText({ root, rel: '输出/Page.md', text: 'Typed.', base: '' })
  const platform = currentPlatform()
  onTestFinished(() => setPlatform(platform))
  // A non-null `failure` on "输出" covers every path that starts with "输出/", so the page may still
  // exist.
  const unreadable = { relPath: '输出', name: '输出', isDir: true, mtimeMs: null, failure: { zh: '', en: '' } }
  setPlatform({
    ...platform,
    invoke: (command, args) =>
      command === 'wiki_list_tree' ? Promise.resolve([unreadable] as never) : platform.invoke(command, args),
  })
  expect(await offered()).toEqual([])
})
