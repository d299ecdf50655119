/*
 * Checks when the wiki index may be reused and when the folder must be read again. The tests use a
 * wiki folder for testing, whose commands can be delayed, and change its files without telling the
 * app, as another program would. They then compare the paths in the index that `loadWikiIndex`
 * returns. The clock and the platform are shared by the whole process, so a test that replaces one
 * puts it back when it ends.
 */
import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { currentUiLanguage } from '../../i18n/index.ts'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { loadWikiIndex } from './wikiAccess.ts'

test('a tool does not wait for ever for the scan of a folder that the user has left', async () => {
  const listing = Promise.withResolvers<void>()
  const left = await resetWiki({ 'concepts/Old.md': 'Old.\n' })
  left.before('wiki_list_tree', () => listing.promise)
  const scanning = useWikiIndexStore.getState().refresh()
  // The scan must have reached the first folder before the second takes its place; otherwise
  // nothing would be left running for the old one.
  await expect.poll(() => left.calls.some(({ command }) => command === 'wiki_list_tree')).toBe(true)
  await resetWiki({ 'concepts/New.md': 'New.\n' })
  listing.resolve()
  await scanning
  expect([...(await loadWikiIndex()).byRel.keys()]).toEqual(['concepts/New.md'])
})

test('a change by another program shows within two seconds, and at once to a call that asks for it', async () => {
  const start = performance.now()
  // The clock stands still, so the index does not age until the test moves it.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(start)
  onTestFinished(() => void clock.mockRestore())
  const wiki = await resetWiki({ 'concepts/Sleep and dreams.md': '' })
  const knowsSleep = async (ageMs?: number) => (await loadWikiIndex(ageMs)).byRel.has('concepts/Sleep.md')
  expect(await knowsSleep()).toBe(false)
  wiki.write('concepts/Sleep.md', '')
  // The two calls run in order: the first reuses the index and misses the new file, the second
  // allows an age of 0 and reads again.
  expect([await knowsSleep(), await knowsSleep(0)]).toEqual([false, true])
  wiki.remove('concepts/Sleep.md')
  expect(await knowsSleep()).toBe(true)
  // One millisecond past the limit of 2000, so the removed page goes without a request for age 0.
  clock.mockReturnValue(start + 2001)
  expect(await knowsSleep()).toBe(false)
})

test('a folder of pages that cannot be listed fails with its reason, and any other hides nothing', async () => {
  const wiki = await resetWiki({ 'concepts/Sleep.md': '' })
  const reason = { zh: '读取失败: 没有权限', en: 'Failed to read: permission denied' }
  const platform = currentPlatform()
  onTestFinished(() => setPlatform(platform))
  let locked = 'private'
  async function listLocked(listing: Promise<WikiTreeEntry[]>): Promise<WikiTreeEntry[]> {
    return [...(await listing), { relPath: locked, name: locked, isDir: true, mtimeMs: null, failure: reason }]
  }
  // Only the listing of the tree is altered; other commands get the platform's own answer.
  setPlatform({
    ...platform,
    invoke: (command, args) => {
      const answer = platform.invoke(command, args)
      return command === 'wiki_list_tree' ? (listLocked(answer as Promise<WikiTreeEntry[]>) as never) : answer
    },
  })
  expect([...(await loadWikiIndex(0)).byRel.keys()]).toEqual(wiki.files())
  // `entities` can hold pages, so its failure must reach the caller, while that of `private` did
  // not matter.
  locked = 'entities'
  await expect(loadWikiIndex(0)).rejects.toThrow(reason[currentUiLanguage()])
})
