/*
 * Pushes, renames and reads entries, with the stored list as the only state between the calls.
 */
import { expect, test } from 'vitest'
import { pushRecentEntry, type RecentEntry, readRecentEntries, renameRecentEntry } from './recentEntries.ts'

test('the page opened last comes first and only once, and twenty are kept', () => {
  const source = (key: string): RecentEntry => ({ kind: 'reader', key })
  for (let n = 1; n <= 21; n++) pushRecentEntry(null, source(`${n}`))
  // After 21 pushes the list runs from 21 down to 2. This moves 2 from the end to the front, so 3
  // becomes the last.
  pushRecentEntry(null, source('2'))
  expect(readRecentEntries(null).map(({ key }) => key)).toEqual([
    '2',
    ...Array.from({ length: 19 }, (_, n) => `${21 - n}`),
  ])
  expect(readRecentEntries('/w')).toEqual([])
})

test('a renamed page keeps its position in the list, and damaged entries are left out', () => {
  // The source shares the key "a" with the page, yet the rename must leave it alone.
  const stored = [{ kind: 'reader', key: 'a' }, { kind: 'wiki', key: 'a', more: 1 }, { kind: 'wiki', key: '' }, 7, null]
  localStorage.setItem('velto.recent:/w', JSON.stringify(stored))
  renameRecentEntry('/w', 'a', { kind: 'outputDoc', key: 'b' })
  expect(readRecentEntries('/w')).toEqual([
    { kind: 'reader', key: 'a' },
    { kind: 'outputDoc', key: 'b' },
  ])
  localStorage.setItem('velto.recent:/w', '{')
  expect(readRecentEntries('/w')).toEqual([])
})
