/*
 * Checks which blocks of a text count as cited, and which new names a summary is refused. The
 * first test needs only a title index built in memory, while the second works on the shared
 * stores, so it resets the wiki and refreshes the index before it renames.
 */
import { expect, test } from 'vitest'
import { buildTitleIndex } from '../wiki/links.ts'
import { testIndex } from '../wiki/testing/testIndex.ts'
import { resetWiki } from '../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { outputCitedBlocks, renameOutputDoc } from './outputDocument.ts'

test('the cited blocks are those of pages, each once, in the order of the text', () => {
  const names = buildTitleIndex(testIndex('concepts/Some Page.md', 'concepts/C# basics.md'))
  const text = `[[Some Page#^zz99]] [[Some Page#^ab12|here]] [[Some Page#^zz99]] [[Some Page#^no]] [[Some Page]]
    [[C# basics#^cd34]] [[book:b1#^ef56]] [[Missing#^gh78]]`
  // `zz99` is cited twice but keeps its first place; the book link and the link to a missing page
  // add no entry.
  expect([...outputCitedBlocks(text, names)]).toEqual([
    ['concepts/Some Page.md', ['zz99', 'ab12']],
    ['concepts/C# basics.md', ['cd34']],
  ])
})

test('a title is refused with the reason, and no file changes', async () => {
  const rel = '输出/Lakes.md'
  const wiki = await resetWiki({ [rel]: 'Mine.\n', 'concepts/Light.md': 'Waves.\n' })
  await useWikiIndexStore.getState().refresh()
  expect(await renameOutputDoc(rel, ' Lakes ')).toBe(rel)
  const refusals = await Promise.all(
    ['  ', 'a/b', '.hidden', 'LAKES', 'light', 'claude'].map((title) =>
      renameOutputDoc(rel, title).then(
        () => null,
        (error: Error) => error.message,
      ),
    ),
  )
  // A rename that went through would give null and be filtered out, so the sizes agree only if all
  // six titles fail, each with its own message.
  expect(new Set(refusals.filter(Boolean)).size).toBe(refusals.length)
  expect(wiki.files()).toEqual(['concepts/Light.md', rel])
})
