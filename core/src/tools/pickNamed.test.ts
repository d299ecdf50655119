/*
 * Runs `pickNamed` with the real `wikiPageFacts` on three pages that share one title, so that a
 * name alone never decides. The calls go from differing types, to one type with a description of
 * each page, to a path, and last to a name that matches nothing.
 */
import { expect, test } from 'vitest'
import { wikiPageFacts } from './pageFacts.ts'
import { type PickSpec, pickNamed } from './pickNamed.ts'
import type { WikiPageInfo } from './records.ts'

/**
 * The first body leaves four names: `[[notes]]` is the page's own title and `[[one]]` repeats
 * `[[One]]`. Three are shown, then the total. The second has no links, so its time and first
 * sentence are shown.
 */
const BODIES: Record<string, string> = {
  'a/Notes.md': '[[One]] [[notes]] [[x/Two.md#intro|see]] [[one]] [[Three]] [[Four]]',
  'b/Notes.md': '# Title\n\n- [x] Done it. More',
}
const PAGES: WikiPageInfo[] = [
  { rel: 'a/Notes.md', type: 'concept', title: 'Notes', topicNames: ['Sea', 'Moon'] },
  { rel: 'b/Notes.md', type: 'concept', title: 'Notes', updatedAt: new Date(2026, 0, 2, 3, 4).getTime() },
  { rel: 'c/Notes.md', type: 'excerpt', title: 'Notes', bookId: 'b1' },
]
const spec: PickSpec<WikiPageInfo> = {
  use: 'read',
  noun: '页面',
  param: 'title',
  title: ({ title }) => title,
  typeLabel: ({ type }) => (type === 'concept' ? '概念' : '摘录'),
  handle: ({ rel }) => rel,
  handleName: () => '路径',
  facts: (page) => wikiPageFacts(page, { books: [], pages: PAGES }, async ({ rel }) => BODIES[rel] ?? ''),
}

test('pages with the same name can be told apart by kind and by path, and the error describes each', async () => {
  await expect(pickNamed('notes', PAGES, spec)).rejects.toThrow(
    '「notes」匹配到多个页面：Notes（概念）×2、Notes（摘录），请让用户指明是哪一个。确定是哪一类之后',
  )
  const concepts = { ...spec, kind: { value: '概念', matches: ({ type }: WikiPageInfo) => type === 'concept' } }
  await expect(pickNamed('notes', PAGES, concepts)).rejects.toThrow(
    [
      '「notes」匹配到 2 张概念页，请让用户选：',
      '① Notes · 属于 Sea、Moon 主题 · 关联了《One》《Two》《Three》 等 4 个 · 路径 a/Notes.md',
      '② Notes · 不属于任何主题 · 没有关联页面 · 2026-01-02 03:04 修改 · 「Done it.」 · 路径 b/Notes.md',
      '请让用户按所属和关联选一个，再把选中项的路径原样填回 title；路径只用于回传，不必念给用户',
    ].join('\n'),
  )
  // Paths are compared before `kind` filters, so the excerpt is found even among concepts.
  expect(await pickNamed(' c/Notes.md ', PAGES, concepts)).toBe(PAGES[2])
  await expect(pickNamed('Nodes', PAGES, concepts)).rejects.toThrow(/^没有叫「Nodes」的概念，相近的有：Notes（概念）$/)
})
