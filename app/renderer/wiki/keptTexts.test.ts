/*
 * Drives the store of unsaved texts through a failing and then recovered database, and through
 * page renames. Both tests share that module's memory, so the second uses page names that the
 * first does not.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { saveSetting } from '../db/settings.ts'
import { database, resetLibrary } from '../library/testing/testLibrary.ts'
import { findKeptText, isKeptTextInMemoryOnly, keepText, moveKeptTextsWithPages } from './keptTexts.ts'
import { useWikiStore } from './useWikiStore.ts'

const kept = (rel: string) => ({ root: '/wiki', rel, text: `Typed in ${rel}`, base: '' })

test('a text that is kept while the database cannot be read replaces no earlier one', async () => {
  await resetLibrary()
  // Must precede the first call below: once read, the row is not read again.
  await saveSetting('wiki_kept_texts', JSON.stringify([kept('a.md'), kept('b.md')]))
  const reading = vi.spyOn(database.connection, 'select').mockRejectedValue(new Error('disk failure'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await keepText(kept('c.md'))
  expect([await findKeptText('/wiki', 'c.md'), isKeptTextInMemoryOnly()]).toEqual([kept('c.md'), true])

  reading.mockRestore()
  // Reads the row at last and replays the waiting change on it, giving a, b, c; replacing b then
  // moves it to the end.
  await keepText({ ...kept('b.md'), text: 'Newer' })
  const [row] = await database.connection.select("SELECT value FROM settings WHERE key = 'wiki_kept_texts'")
  expect(JSON.parse(String(row?.value))).toEqual([kept('a.md'), kept('c.md'), { ...kept('b.md'), text: 'Newer' }])
  expect(isKeptTextInMemoryOnly()).toBe(false)
})

test('a kept text follows its page to its new name', async () => {
  // Subscribes at once; only the returned unsubscriber waits for the test's end.
  onTestFinished(moveKeptTextsWithPages())
  await keepText(kept('old.md'))
  useWikiStore.getState().noteRelMoves('/other', [{ from: 'old.md', to: 'elsewhere.md' }])
  useWikiStore.getState().noteRelMoves('/wiki', [{ from: 'old.md', to: 'new.md' }])
  // The moves are not awaited, but these lookups queue behind them.
  const found = await Promise.all(['old.md', 'elsewhere.md', 'new.md'].map((rel) => findKeptText('/wiki', rel)))
  expect(found).toEqual([undefined, undefined, { ...kept('old.md'), rel: 'new.md' }])
})
