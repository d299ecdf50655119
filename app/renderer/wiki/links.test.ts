import { expect, test } from 'vitest'
import { buildTitleIndex, resolveWikiLink } from './links.ts'
import { emptyWikiIndex, type WikiPageEntry, type WikiPageType } from './wikiIndex.ts'

const page = (rel: string, type: WikiPageType) =>
  ({ rel, type, title: rel.replace(/.*\/|\.md$/g, '') }) as WikiPageEntry

const pages = [
  page('entities/AI.md', 'entity'),
  page('concepts/AI.md', 'concept'),
  page('questions/Ice 100%.md', 'question'),
]
const titles = buildTitleIndex({ ...emptyWikiIndex(), byRel: new Map(pages.map((entry) => [entry.rel, entry])) })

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
