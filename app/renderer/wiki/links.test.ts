import { expect, test } from 'vitest'
import { buildTitleIndex, resolveWikiLink } from './links.ts'
import { testIndex } from './testing/testIndex.ts'
import type { WikiPageType } from './wikiIndex.ts'

const titles = buildTitleIndex(testIndex('entities/AI.md', 'concepts/AI.md', 'questions/Ice 100%.md'))

test.each<[string, WikiPageType | undefined, string | undefined]>([
  ['[[AI]]', undefined, 'concepts/AI.md'],
  ['[[AI|the page]]', 'entity', 'entities/AI.md'],
  ['entities/AI.md#part', 'concept', 'entities/AI.md'],
  ['entities/AI', undefined, 'entities/AI.md'],
  ['elsewhere/AI', undefined, 'concepts/AI.md'],
  ['Ice%20100%25', undefined, 'questions/Ice 100%.md'],
  ['Ice 100%', undefined, 'questions/Ice 100%.md'],
  ['Water', undefined, undefined],
])('%s, seen from a page of type %s, means %s', (target, type, rel) => {
  expect(resolveWikiLink(titles, target, type)?.rel).toBe(rel)
})
