/*
 * Runs buildAppContext over a table of routes, tab sets and briefings, and clipSelection over
 * texts around its limit. A row names only the sources that differ from an empty start and the
 * facts they should add; the fields common to all answers are added at the assertion. The lookups
 * come from the small constants below instead of the stores, so no application state is needed.
 */
import { expect, test } from 'vitest'
import type { RouteEntry } from '../navigation/routes.ts'
import type { WikiPageType } from '../wiki/wikiIndex.ts'
import { type AppContextSources, buildAppContext, clipSelection } from './buildAppContext.ts'

/**
 * The type, not the name, decides the view: Lakes is a question and gives a topic, Notes an output
 * and gives a document. "Gone" has no entry, so it stands for a page that the index does not know.
 */
const PAGES: Record<string, WikiPageType> = { Lakes: 'question', Silt: 'concept', Notes: 'output' }
const BOOK = { title: 'Ponds', short_id: 'b_012345' }
const ITEM = { title: 'Ice', short_id: 'abcdefgh' }
/**
 * Tabs hold the full ID while the context gives the short one: 0123456789 becomes b_012345, and
 * abcdefghij becomes abcdefgh.
 */
const [BOOK_TAB, ITEM_TAB] = ['book:0123456789', 'feed:abcdefghij']
const FEEDS: RouteEntry = { page: 'tab', tab: 'feeds' }

/** Returns the tabs of one workspace. The first is the main tab. */
const tabs = (focusedRel: string, ...rels: [string, ...string[]]) => [
  { mainRel: rels[0], focusedRel, tabs: rels.map((rel) => ({ rel, main: rel === rels[0] })) },
]

test.each<[string, Partial<AppContextSources>, object]>([
  ['no route yet', { selection: ' words ' }, { selection: 'words' }],
  ['the topics home', { route: { page: 'tab', tab: 'questions' } }, { view: 'other' }],
  [
    'an unknown page',
    { route: { page: 'wiki', rel: 'Gone' }, tabSets: tabs('Silt', 'Gone', 'Silt') },
    { view: 'other' },
  ],
  [
    'a reader opened from a topic',
    { route: { page: 'reader', bookId: '0123456789', from: { topic: 'Lakes' } } },
    { view: 'reader', book: BOOK, topic: 'Lakes' },
  ],
  [
    'a reader of a deleted source',
    { route: { page: 'reader', bookId: 'gone', from: 'materials' } },
    { view: 'reader' },
  ],
  [
    'a topic alone',
    { route: { page: 'wiki', rel: 'Lakes' }, tabSets: tabs('Lakes', 'Lakes') },
    { view: 'topic', topic: 'Lakes' },
  ],
  [
    'a source beside a topic',
    { route: { page: 'wiki', rel: 'Lakes' }, tabSets: tabs(BOOK_TAB, 'Lakes', BOOK_TAB, 'Gone', 'Silt') },
    {
      view: 'topic',
      topic: 'Lakes',
      book: BOOK,
      open_tabs: [
        { title: 'Ponds', kind: '原文' },
        { title: 'Silt', kind: '概念' },
      ],
    },
  ],
  [
    "a summary without tabs, while another page's are still registered",
    { route: { page: 'outputDoc', rel: 'Notes' }, tabSets: tabs('Silt', 'Lakes', 'Silt') },
    { view: 'document', page: { title: 'Notes', kind: '总结', path: 'Notes' } },
  ],
  [
    'a briefing with an item behind it',
    { route: FEEDS, digest: '2025-01-05', tabSets: tabs('digest:2025-01-05', 'digest', 'digest:2025-01-05', ITEM_TAB) },
    { view: 'digest', digest: '2025-01-05', open_tabs: [{ title: 'Ice', kind: '订阅文章' }] },
  ],
  [
    'an unknown item in front',
    { route: FEEDS, digest: '2025-01-05', tabSets: tabs('feed:gone', 'items', 'feed:gone') },
    { view: 'feed_item' },
  ],
  [
    'an item on its own page',
    { route: { page: 'feedItem', itemId: 'abcdefghij' } },
    { view: 'feed_item', feed_item: ITEM },
  ],
])('the context is complete for %s', (_name, given, facts) => {
  const context = buildAppContext({
    route: null,
    tabSets: [],
    digest: null,
    uiLanguage: 'en' as const,
    capturedAt: 'now',
    selection: null,
    // The guard makes an unknown page undefined. Without it the page would have a title, and the
    // "Gone" rows would fail.
    pageByRel: (rel) => PAGES[rel] && { title: rel, type: PAGES[rel] },
    bookById: (id) => (BOOK_TAB === `book:${id}` ? BOOK : undefined),
    feedItemById: (id) => (ITEM_TAB === `feed:${id}` ? ITEM : undefined),
    ...given,
  })
  // The strict comparison also fails on a key whose value is undefined, so facts that are not
  // known must be absent.
  expect(context).toStrictEqual({ app_running: true, captured_at: 'now', ui_language: 'en', ...facts })
})

test('a selection is cut after 2,000 characters, and no character in half', () => {
  // This character takes two UTF-16 units, so a cut by string length would show up here.
  const [fitting, longer] = ['𠮷'.repeat(2000), '𠮷'.repeat(2001)]
  expect([' \n', fitting, longer].map(clipSelection)).toEqual([undefined, fitting, `${fitting}…`])
})
