import { expect, test, vi } from 'vitest'
import { saveSetting } from '../db/settings.ts'
import { database, resetLibrary } from '../library/testing/testLibrary.ts'
import { findKeptText, isKeptTextInMemoryOnly, keepText } from './keptTexts.ts'

const kept = (rel: string) => ({ root: '/wiki', rel, text: `Typed in ${rel}`, base: '' })

test('a text that is kept while the database cannot be read replaces none of those from before', async () => {
  await resetLibrary()
  await saveSetting('wiki_kept_texts', JSON.stringify([kept('a.md'), kept('b.md')]))
  const reading = vi.spyOn(database.connection, 'select').mockRejectedValue(new Error('disk failure'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await keepText(kept('c.md'))
  expect([await findKeptText('/wiki', 'c.md'), isKeptTextInMemoryOnly()]).toEqual([kept('c.md'), true])

  reading.mockRestore()
  await keepText({ ...kept('b.md'), text: 'Newer' })
  const [row] = await database.connection.select("SELECT value FROM settings WHERE key = 'wiki_kept_texts'")
  expect(JSON.parse(String(row?.value))).toEqual([kept('a.md'), kept('c.md'), { ...kept('b.md'), text: 'Newer' }])
  expect(isKeptTextInMemoryOnly()).toBe(false)
})
