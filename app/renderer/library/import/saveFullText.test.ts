/*
 * Saves three times for one book, to check what a later save replaces and what it leaves.
 */
import { expect, test } from 'vitest'
import { getContentRawText } from '../articles/contentRaw.ts'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import { saveFullText } from './saveFullText.ts'

test('a long text is stored as it is, with no character cut in two, and stays when a later parse has none', async () => {
  await resetLibrary([{ id: 'long' }])
  // The leading "a" puts the first half of each emoji at an odd index, so index 524287, where the
  // first piece would end, falls within a character.
  const text = `a${'😀'.repeat(300_000)}\0${'湖𠀀'.repeat(400_000)}z`
  await saveFullText('long', 1, 'Before')
  await saveFullText('long', 2, text)
  await saveFullText('long', 3)
  // The texts are compared here, so that a failure does not print them.
  expect((await getContentRawText('long')) === text).toBe(true)
  expect(await database.rows('books')).toMatchObject([{ total_chars: 3 }])
})
