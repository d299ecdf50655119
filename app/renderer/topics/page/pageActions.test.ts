/*
 * Checks that `createSummary` ignores a call while an earlier one for the same topic is still
 * running, and accepts a new one once that has finished.
 */
import { expect, test } from 'vitest'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { createSummary } from './pageActions.ts'

test('a second choice of "New summary" during the first makes no second page', async () => {
  const wiki = await resetWiki({ 'questions/Lakes.md': '' })
  const topic = { root: wiki.root, rel: 'questions/Lakes.md' }
  await Promise.all([createSummary(topic), createSummary(topic)])
  expect(wiki.files().filter((rel) => rel.startsWith('输出/'))).toHaveLength(1)
  await createSummary(topic)
  expect(wiki.files().filter((rel) => rel.startsWith('输出/'))).toHaveLength(2)
})
