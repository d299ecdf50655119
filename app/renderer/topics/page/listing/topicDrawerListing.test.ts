/*
 * Checks the drawer listing of one topic against a small wiki built in memory. The books and pages
 * become a relation map, the listing is computed once with a summary as the focused page, and each
 * test reads one half of that shared result. Rows are flattened to text lines, so that order,
 * labels and nesting are compared together.
 */
import { expect, test } from 'vitest'
import { i18n } from '../../../i18n/index.ts'
import { type Book, booksById } from '../../../library/book.ts'
import { buildRelationMap, pageNodeId } from '../../../wiki/relationMap.ts'
import { testEntry, testIndex } from '../../../wiki/testing/testIndex.ts'
import { type DrawerRow, topicDrawerListing } from './topicDrawerListing.ts'

/**
 * The later date wins: "new" was created at 9, after "read" was last read at 5, so it is expected
 * first.
 */
const BOOKS = [
  { id: 'read', createdAt: 1, progress: { lastReadAt: 5 } },
  { id: 'new', createdAt: 9 },
  { id: 'shared', createdAt: 1 },
  { id: 'loose', createdAt: 1 },
].map((book) => ({ ...book, title: book.id }) as Book)

/**
 * "shared" is listed by two topics, "loose" and Stray by none, and "deleted" has no entry in
 * BOOKS.
 */
const INDEX = testIndex(
  testEntry('questions/Lakes.md', { bookIds: ['read', 'new'] }),
  testEntry('questions/Zeta.md', { bookIds: ['shared'] }),
  testEntry('questions/Alpha.md', { bookIds: ['shared'] }),
  testEntry('questions/Tides.md'),
  testEntry('excerpts/Quote.md', { bookId: 'read', mtimeMs: 99 }),
  testEntry('entities/Walden.md', { topic: 'Lakes', mtimeMs: 99 }),
  testEntry('concepts/Turnover.md', { topic: 'Lakes', mtimeMs: 50 }),
  testEntry('concepts/Stray.md', { mtimeMs: 99 }),
  testEntry('concepts/Ebb.md', { topic: 'Zeta' }),
  testEntry('输出/Old.md', { topic: 'Lakes', mtimeMs: 1, linkNames: ['Stray', 'Ebb', 'Tides', 'Lakes'] }),
  testEntry('输出/Mud.md', {
    topic: 'Lakes',
    mtimeMs: 2,
    linkNames: ['Turnover', 'book:new', 'book:shared', 'book:loose', 'book:deleted'],
  }),
)

/**
 * The language is set before the listing is computed, because the labels are translated while the
 * rows are built.
 */
const { members, linked } = await i18n
  .changeLanguage('en')
  .then(() =>
    topicDrawerListing(
      buildRelationMap(INDEX, BOOKS),
      pageNodeId('questions/Lakes.md'),
      pageNodeId('输出/Mud.md'),
      booksById(BOOKS),
    ),
  )
const linesOf = (rows: DrawerRow[], indent = ''): string[] =>
  rows.flatMap(({ title, label, satellites }) => [`${indent}${title}: ${label}`, ...linesOf(satellites, '  ')])

// Kind outranks recency: Mud and Old, with times 2 and 1, still precede Turnover with 50.
test('sources come first with their excerpts, then each kind of page, the most recent first', () => {
  expect(linesOf(members)).toEqual([
    'new: Cited here · Source',
    'read: Source',
    '  Quote: Excerpt',
    'Mud: This page',
    'Old: Summary',
    'Turnover: Cited here · Concept',
    'Walden: Entity',
  ])
})

// Tides has no rows because only the topic itself is linked. Lakes is linked by Old too, but is
// the listed topic and so left out.
test('linked pages and sources are grouped by their first topic, the others last, without deleted sources', () => {
  expect(linked.map(({ title, cited, rows }) => [title, cited, ...linesOf(rows)])).toEqual([
    ['Alpha', false, 'shared: Source'],
    ['Tides', true],
    ['Zeta', false, 'Ebb: Concept'],
    ['Other', false, 'loose: Source', 'Stray: Concept'],
  ])
})
