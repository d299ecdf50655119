/*
 * Checks that an index built from page texts lists, links and reports its pages correctly, whether
 * it comes from a whole scan or from single updates. The pages live in plain records that a small
 * helper passes to `scanWiki` as if they were a folder. Whole scans serve as the measure for
 * updates: both must give the same index.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { expect, test } from 'vitest'
import type { WikiIndex } from '../wikiIndex.ts'
import { indexWithLegacySources, scanWiki, updateIndexPage } from './scanWiki.ts'

/**
 * This text can be read but not understood: parsing it throws, which `inputFromText` turns into a
 * failed input.
 */
const DAMAGED_TOPIC = JSON.stringify({
  format: 'quillmere-topic',
  version: 1,
  head: '',
  doc: { type: 'doc', content: [] },
  materials: { folders: 'none' },
})

/** Scans these pages. One without a text cannot be read. */
function scan(pages: Record<string, string | null>): Promise<WikiIndex> {
  return scanWiki({
    listTree: async () => Object.keys(pages).map((relPath) => ({ relPath, name: '', isDir: false, mtimeMs: null })),
    // Only null or a missing page rejects. An empty string passes `??` and is a readable page
    // without content.
    readFile: async (rel) => pages[rel] ?? Promise.reject(new Error('disk failure')),
  })
}

/**
 * Gives for each page a pair: the paths its links resolve to, then the names that resolve to
 * nothing.
 */
const linksOf = ({ byRel }: WikiIndex) =>
  Object.fromEntries([...byRel].map(([rel, { outLinks, danglingLinks }]) => [rel, [outLinks, danglingLinks]]))

test('pages are listed by the kind of their folder, in the order of their Chinese titles', async () => {
  const rels = [
    'questions/a/b.md',
    'concepts/雪.MD',
    'concepts/冰.md',
    'concepts/湖.md',
    '输出/x.md',
    'excerpts/e.md',
    '输出/y/x.md',
    'excerpts/CLAUDE.md',
    'CLAUDE.md',
    'sources/s.md',
    'concepts/a.png',
    'conceptsX/a.md',
  ]
  const { byType, bookIdToExcerpts } = await scan(Object.fromEntries(rels.map((rel) => [rel, '---\nbook_id: b\n---'])))
  expect(Object.entries(byType).map(([type, pages]) => [type, ...pages.map(({ title }) => title)])).toEqual([
    ['question', 'b'],
    ['excerpt', 'e'],
    ['concept', '冰', '湖', '雪'],
    ['entity'],
    ['output', 'x'],
  ])
  // Every page in the list has `book_id: b`, but only the excerpt is entered under the book.
  expect(bookIdToExcerpts).toEqual(new Map([['b', ['excerpts/e.md']]]))
})

test('a link prefers a page of its own kind, and an unreadable page does not affect the others', async () => {
  const index = await scan({
    'questions/C# basics.md': '[[AI]] [[book:abc]] [[feed:item1]] [[Broken]] [[Locked#part]]',
    'questions/Broken.md': DAMAGED_TOPIC,
    'entities/AI.md': '---\nstatus: x\n---\n[[AI]] [[AI|again]] [[concepts/AI]]',
    'concepts/AI.md': '[[C# basics]]',
    'concepts/Locked.md': null,
  })
  // The same `[[AI]]` leads to the concept from a question, but to the entity from the entity's
  // own folder. Failed pages have no entry, so links to them dangle, while book and feed targets
  // appear in neither list.
  expect(linksOf(index)).toEqual({
    'questions/C# basics.md': [['concepts/AI.md'], ['Broken', 'Locked']],
    'entities/AI.md': [['entities/AI.md', 'concepts/AI.md'], []],
    'concepts/AI.md': [['questions/C# basics.md'], []],
  })
  // The entity's link to itself is among its `outLinks` but gives no backlink.
  expect(Object.fromEntries(index.backlinks)).toEqual({
    'concepts/AI.md': ['entities/AI.md', 'questions/C# basics.md'],
    'questions/C# basics.md': ['concepts/AI.md'],
  })
  expect(index.readFailures).toEqual(['questions/Broken.md', 'concepts/Locked.md'])
  expect(index.warnings).toEqual([
    'questions/Broken.md: 读取失败，已跳过',
    'entities/AI.md: status 非法值「x」，按未解答处理',
    'concepts/Locked.md: 读取失败，已跳过',
    '「AI」跨目录重名（concepts/AI.md / entities/AI.md），按同目录优先解析',
  ])
})

test('an edit leaves the entries of all other pages as they are, and a file that is no page changes nothing', async () => {
  const index = await scan({ 'concepts/A.md': '', 'concepts/B.md': '[[A]]' })
  // `toBe` demands the same object, though B links to the edited page. `haveSameTies` passes over
  // such entries without comparing their lists.
  expect(updateIndexPage(index, 'concepts/A.md', '[[B]]', 1).byRel.get('concepts/B.md')).toBe(
    index.byRel.get('concepts/B.md'),
  )
  expect(updateIndexPage(index, 'CLAUDE.md', '[[B]]', 1)).toBe(index)
})

for (const seed of seedsWith(1)) {
  test(`updating page by page gives what a new scan gives, seed ${seed}`, async () => {
    const { pick } = seededRandom(seed)
    const link = () => pick(['', '', '[[A]]', '[[B]]', '[[C]]', '[[D]]', '[[entities/A]]', '[[Nowhere]]'])
    const header = () => pick(['', '', '', '', '---\nbook_id: b\n---\n', '---\nstatus: x\n---\n'])
    // An update may report problems in another order than a scan does, so they are joined and
    // sorted before the comparison.
    const comparable = ({ warnings, readFailures, ...index }: WikiIndex) => ({
      ...index,
      problems: [...warnings, ...readFailures].sort(),
    })
    const pages: Record<string, string> = {}
    let index = await scan(pages)
    for (let step = 0; step < 300; step++) {
      // Two of the paths share the title A, so pages that come and change also make and shift a
      // clash of names.
      const rel = pick(['concepts/A.md', 'entities/A.md', 'concepts/B.md', 'excerpts/C.md', 'questions/D.md'])
      // A question can be damaged at one step and sound at a later one, so the updates must both
      // add a read failure and take it back.
      const isDamaged = rel.startsWith('questions') && pick(['', '', 'yes'])
      pages[rel] = isDamaged ? DAMAGED_TOPIC : header() + link() + link()
      // The time is null because the scan helper lists its files without one; another value would
      // make the entries differ.
      index = updateIndexPage(index, rel, pages[rel], null)
      expect(comparable(index)).toEqual(comparable(await scan(pages)))
    }
  })
}

test('an index to which the older source pages are added has the links to and from them', async () => {
  const index = await scan({ 'concepts/A.md': '[[Old]]' })
  // The second page is passed over, as its path is not that of an older source page. `[[Old]]`,
  // which had no page before, now resolves.
  const wider = indexWithLegacySources(index, [
    { rel: 'sources/Old.md', text: '[[A]]' },
    { rel: 'concepts/Other.md', text: '' },
  ])
  expect(linksOf(wider)).toEqual({
    'concepts/A.md': [['sources/Old.md'], []],
    'sources/Old.md': [['concepts/A.md'], []],
  })
  expect(wider.byType.source?.map(({ title }) => title)).toEqual(['Old'])
})
