/*
 * Checks the store of the chosen folder and the path rules of the service beneath it. A test wiki
 * stands in for the folder, and calling `resetWiki` again is how a test switches to another one.
 * The store and its set of dirty owners are shared by the tests, so each has to take back the
 * dirty marks it sets.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { resetWiki } from './testing/testWiki.ts'
import { type ExternalWrite, onExternalWrite, useWikiStore } from './useWikiStore.ts'
import { getWikiRoot, readFile, sortWikiTree, validateWikiRel } from './wikiService.ts'

const store = useWikiStore.getState

test('a chosen folder is remembered, seeded and listed; cancelling or declining changes nothing', async () => {
  const chosen = await resetWiki({ 'b.md': '', 'a.md': '' })
  // Comes second, so this folder is the chosen one and the other merely exists.
  const first = await resetWiki()
  // One answer for each `chooseRoot`: cancelled, declined, accepted, then the same folder once
  // more. The last finds it already seeded and asks nothing, so two consents are enough.
  const answers = [null, [chosen.root], [chosen.root], [chosen.root]]
  const consents = [false, true]
  const asked: string[] = []
  setPlatform({
    ...currentPlatform(),
    openDialog: async () => answers.shift() ?? null,
    async confirmDialog(message) {
      asked.push(message)
      return consents.shift() ?? false
    },
  })
  await store().chooseRoot()
  await store().chooseRoot()
  expect([store().root, chosen.files()]).toEqual([first.root, ['a.md', 'b.md']])
  await store().chooseRoot()
  await store().chooseRoot()
  expect(asked).toEqual([expect.stringContaining(chosen.root), expect.stringContaining(chosen.root)])
  expect([store().root, await getWikiRoot(), sortWikiTree(store().tree).map(({ name }) => name)]).toEqual([
    chosen.root,
    chosen.root,
    ['concepts', 'entities', 'excerpts', 'questions', 'sources', 'CLAUDE.md', 'a.md', 'b.md'],
  ])
})

test('the listing of a folder that the user has left is not shown', async () => {
  const left = await resetWiki({ 'left.md': '' })
  const { promise, resolve } = Promise.withResolvers<void>()
  // Holds the old folder's listing until the other is chosen; its result is then dropped because
  // the root has changed.
  left.before('wiki_list_tree', () => promise)
  const listing = store().refreshTree()
  await resetWiki({ 'chosen.md': '' })
  resolve()
  await listing
  expect(store().tree.map(({ name }) => name)).toEqual(['chosen.md'])
})

test('the listener is called once for each write by others, also for several in one millisecond', () => {
  // The clock stands still, so the three notes share one `Date.now()` and differ only because each
  // time is at least 1 above the last.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const heard: ExternalWrite[] = []
  const stop = onExternalWrite((write) => heard.push(write))
  for (const rel of ['a.md', 'a.md', 'b.md']) store().noteExternalWrite(rel)
  // Changes the store without a new note, which must not call the listener again.
  store().setDirty(false)
  stop()
  expect([heard.map(({ rel }) => rel), new Set(heard.map(({ at }) => at)).size]).toEqual([['a.md', 'a.md', 'b.md'], 3])
})

test('dirty stays set until the last view has saved', () => {
  const steps = [
    [true, 'left'],
    [true, 'right'],
    [false, 'left'],
    [false, 'right'],
  ] as const
  const flags = steps.map(([dirty, owner]) => {
    store().setDirty(dirty, owner)
    return store().dirty
  })
  // The third step stays true because "right" still has unsaved edits.
  expect(flags).toEqual([true, true, true, false])
})

test('a bad page path never reaches the main process', async () => {
  const wiki = await resetWiki()
  const bad = ['', '   ', '/a.md', '\\a.md', 'C:/a.md', 'a.txt', 'a//b.md', './a.md', 'a/../b.md', 'a\\b.md']
  for (const rel of bad) await expect(readFile(wiki.root, rel)).rejects.toThrow()
  // Spaces and an extension in capitals are allowed.
  expect([wiki.calls, ['questions/a.md', 'concepts/x y.MD', 'a.md'].every(validateWikiRel)]).toEqual([[], true])
})
