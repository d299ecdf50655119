/*
 * Checks both lookups on one small index, whose pages are each related to Algae in a different way
 * or not at all.
 */
import { expect, test } from 'vitest'
import { testEntry, testIndex } from '../wiki/testing/testIndex.ts'
import { relatedBookIdsOfPage, topicsUsingPage } from './relatedPages.ts'

const index = testIndex(
  testEntry('questions/A links.md', { linkNames: ['Algae'] }),
  ...['B owns', 'C by summary', 'D by entity', 'E by excerpt'].map((title) => `questions/${title}.md`),
  testEntry('concepts/Algae.md', { topic: 'B owns', linkNames: ['book:own', 'book:second', 'Linked to'] }),
  testEntry('输出/A summary.md', { topic: 'C by summary', linkNames: ['Algae', 'book:first'] }),
  testEntry('输出/Linked to.md', { linkNames: ['book:second'] }),
  testEntry('输出/Unrelated.md', { linkNames: ['book:other'] }),
  testEntry('entities/Walden.md', { topic: 'D by entity', linkNames: ['Algae', 'book:other'] }),
  testEntry('excerpts/Quote.md', { topic: 'E by excerpt', linkNames: ['Algae'] }),
  'concepts/Alone.md',
)

test('a concept is used by the topics that link to it, own it, or have a page of their own that links to it', () => {
  // "E by excerpt" is missing although its excerpt links to Algae: ownedByTopic does not count
  // excerpts.
  expect(topicsUsingPage(index, 'concepts/Algae.md')).toEqual(
    ['A links', 'B owns', 'C by summary', 'D by entity'].map((title) => `questions/${title}.md`),
  )
  // A summary is no knowledge page, so the type check returns early although a topic owns it.
  expect(topicsUsingPage(index, '输出/A summary.md')).toEqual([])
})

test("a concept's sources are those of the summaries linked with it, then its own", () => {
  // "A summary" links to Algae and gives first; Algae links to "Linked to", which gives second.
  // Its own second is a repeat, so only own follows. Walden cites other but is no summary.
  expect(relatedBookIdsOfPage(index, 'concepts/Algae.md')).toEqual(['first', 'second', 'own'])
  expect(relatedBookIdsOfPage(index, 'concepts/Alone.md')).toEqual([])
})
