import { expect, test } from 'vitest'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { loadWikiIndex } from './wikiAccess.ts'

test('a tool does not wait for ever for the scan of a folder that was left', async () => {
  const listing = Promise.withResolvers<void>()
  const left = await resetWiki({ 'concepts/Old.md': 'Old.\n' })
  left.before('wiki_list_tree', () => listing.promise)
  const scanning = useWikiIndexStore.getState().refresh()
  await expect.poll(() => left.calls.some(({ command }) => command === 'wiki_list_tree')).toBe(true)
  await resetWiki({ 'concepts/New.md': 'New.\n' })
  listing.resolve()
  await scanning
  expect([...(await loadWikiIndex()).byRel.keys()]).toEqual(['concepts/New.md'])
})
