/*
 * Checks how a written link is reduced to a path and a name, and which page of an index it then
 * means. The tables of links and topic names share one title index, which they only read; the last
 * test builds its own.
 */
import { expect, test } from 'vitest'
import {
  buildTitleIndex,
  linkNameOf,
  mergedFromPages,
  normalizeRelLink,
  relatedConceptPages,
  resolveTopicName,
  resolveWikiLink,
} from './links.ts'
import { testEntry, testIndex } from './testing/testIndex.ts'
import type { WikiPageType } from './wikiIndex.ts'

// Where no usable path is left, the name still is: `../concepts/AI.MD` gives null and `AI`.
test.each([
  ['[[concepts/AI|label]]', 'concepts/AI', 'AI'],
  ['[[concepts/AI.md#part|x]]', 'concepts/AI.md', 'AI'],
  ['concepts/A%20I#^abc123', 'concepts/A I', 'A I'],
  ['[[AI\\|in a table]]', null, 'AI'],
  ['concepts//AI', null, 'AI'],
  ['../concepts/AI.MD', null, 'AI'],
  ['/concepts/100%', null, '100%'],
])('the link target %s has the path %s and the name %s', (target, path, name) => {
  expect([normalizeRelLink(target), linkNameOf(target)]).toEqual([path, name])
})

/**
 * NFD splits the é into a letter and a combining accent, while the links below use one character.
 * `Thé` covers the reverse.
 */
const fromMac = 'concepts/Café#1.md'.normalize('NFD')

const titles = buildTitleIndex(
  testIndex(
    'entities/AI.md',
    'concepts/AI.md',
    'questions/Ice 100%.md',
    'concepts/50%25.md',
    'questions/C.md',
    'questions/C# basics.md',
    'questions/F# basics.md',
    'questions/this|that.md',
    'questions/Thé.md',
    fromMac,
  ),
)

// The type decides between namesakes, but an exact path outweighs it. A `#` may belong to the
// title: `C# basics` is found whole, while `C#part` falls back to `C`.
test.each<[string, WikiPageType | undefined, string | undefined]>([
  ['[[AI]]', undefined, 'concepts/AI.md'],
  ['[[AI|the page]]', 'entity', 'entities/AI.md'],
  ['entities/AI.md#part', 'concept', 'entities/AI.md'],
  ['entities/AI', undefined, 'entities/AI.md'],
  ['elsewhere/AI', undefined, 'concepts/AI.md'],
  ['Ice%20100%25', undefined, 'questions/Ice 100%.md'],
  ['Ice 100%', undefined, 'questions/Ice 100%.md'],
  ['50%25', undefined, 'concepts/50%25.md'],
  ['Water', undefined, undefined],
  ['#part', undefined, undefined],
  ['C# basics', undefined, 'questions/C# basics.md'],
  ['[[C# basics#^abc123|see]]', undefined, 'questions/C# basics.md'],
  ['questions/C%23%20basics.md#part', undefined, 'questions/C# basics.md'],
  ['C#part', undefined, 'questions/C.md'],
  ['F', undefined, undefined],
  ['this|that', undefined, 'questions/this|that.md'],
  ['[[Café#1#part|see]]', undefined, fromMac],
  ['concepts/Caf%C3%A9%231.md', undefined, fromMac],
  ['Thé'.normalize('NFD'), undefined, 'questions/Thé.md'],
])('the link %s, seen from a page of type %s, means %s', (target, type, rel) => {
  expect(resolveWikiLink(titles, target, type)?.rel).toBe(rel)
})

// A bare name is taken whole, so `C# for experts` must not end up at `C`. In brackets, the part is
// cut off.
test.each([
  ['C# basics', 'questions/C# basics.md'],
  ['C# for experts', undefined],
  ['[[C#part]]', 'questions/C.md'],
])('the topic "%s" in a header means the page %s', (name, rel) => {
  expect(resolveTopicName(titles, name)?.rel).toBe(rel)
})

test('a page knows the concepts around it, and the pages that were merged into it', () => {
  const index = testIndex(
    testEntry('concepts/冰.md', { linkNames: ['冰', '雪', '湖', 'Thoreau'], mergedFrom: ['雪', 'Gone'] }),
    testEntry('concepts/雪.md', { linkNames: ['冰'] }),
    testEntry('concepts/潮.md', { linkNames: ['冰'] }),
    'concepts/湖.md',
    'entities/Thoreau.md',
    'questions/雪.md',
  )
  const [ice = testEntry('')] = index.byRel.values()
  // `冰` itself and the entity drop out, and `雪`, linked both ways, comes once. By code unit, `湖`
  // would precede `潮`.
  expect(relatedConceptPages(ice, index).map(({ title }) => title)).toEqual(['潮', '湖', '雪'])
  expect(mergedFromPages(ice, buildTitleIndex(index))).toEqual([
    { name: '雪', page: index.byRel.get('concepts/雪.md') },
    { name: 'Gone', page: null },
  ])
})
