/*
 * Checks the pure functions that turn a scope, filters and a choice of feeds into what a screen
 * shows. The tests share three folders and four feeds that no function changes, so they can run in
 * any order. Between them the folders hold two feeds, one and none, and one feed names a folder
 * that does not exist.
 */
import { expect, test } from 'vitest'
import { defaultFeedFilters } from './filters.ts'
import {
  ALL_FEEDS,
  effectiveFeedFilters,
  type FeedScope,
  feedGroupsOf,
  focusFeedState,
  folderOfFeedSelection,
} from './scope.ts'
import { testFeed, testFolder } from './testing/testFeeds.ts'

const folders = ['water', 'empty', 'print'].map((id) => testFolder({ id }))
/**
 * No folder has the id "deleted", so "paper" counts as unfiled, under the folder id null.
 */
const feeds = [
  { id: 'paper', folderId: 'deleted' },
  { id: 'type', folderId: 'print' },
  { id: 'lakes', folderId: 'water' },
  { id: 'rivers', folderId: 'water' },
].map(testFeed)
const water: FeedScope = { kind: 'folder', folderId: 'water' }

// Null is a match with the unfiled feeds and undefined is no match. "type" with "gone" fails on
// the count: print holds one feed, but two ids are chosen.
test.each([
  ['all feeds of a folder', ['rivers', 'lakes'], 'water'],
  ['some feeds of a folder', ['lakes'], undefined],
  ['feeds of two folders', ['lakes', 'rivers', 'type'], undefined],
  ['all feeds without a folder', ['paper'], null],
  ['a feed that is gone too', ['type', 'gone'], undefined],
  ['nothing', [], undefined],
])('a choice of feeds counts as a folder only when it is all of one: %s', (_name, feedIds, folder) => {
  expect(folderOfFeedSelection(feedIds, feeds, folders)).toBe(folder)
})

test('showing one feed switches to its folder when another folder was open', () => {
  const filters = { ...defaultFeedFilters, q: 'ice', status: 'unseen' as const }
  expect(focusFeedState(water, filters, 'lakes', feeds, folders)).toEqual({
    scope: water,
    filters: { ...filters, feedIds: ['lakes'] },
  })
  expect(focusFeedState(water, filters, 'type', feeds, folders)).toEqual({
    scope: { kind: 'folder', folderId: 'print' },
    filters: { ...filters, q: '', feedIds: ['type'] },
  })
  // The scope can stay, but the folder filter would hide "type", which lies in print, so it is
  // emptied. The search text is kept here.
  const onlyWater = { ...filters, folderIds: ['water'] }
  expect(focusFeedState(ALL_FEEDS, onlyWater, 'type', feeds, folders)).toEqual({
    scope: ALL_FEEDS,
    filters: { ...filters, feedIds: ['type'] },
  })
})

test('feeds are grouped in the order of the folders, and the feeds of a deleted folder stand last', () => {
  const groups = (scope: FeedScope, folderIds?: Array<string | null>) =>
    feedGroupsOf(feeds, folders, scope, folderIds).map(({ name, feeds }) => `${name}: ${feeds.map(({ id }) => id)}`)
  expect(groups(ALL_FEEDS)).toEqual(['water: lakes,rivers', 'print: type', 'Uncategorized: paper'])
  expect(groups(ALL_FEEDS, [null])).toEqual(['Uncategorized: paper'])
  // A folder scope wins over `folderIds`, which only narrows "all feeds".
  expect(groups(water, ['print'])).toEqual(['water: lakes,rivers'])
})

test('chosen feeds outside the scope are dropped; when there are none, the filters stay the same object', () => {
  const filters = { ...defaultFeedFilters, feedIds: ['rivers', 'type', 'lakes'] }
  // The result keeps the order of the choice, not that of `feeds`.
  expect(effectiveFeedFilters(feeds, folders, water, filters).feedIds).toEqual(['rivers', 'lakes'])
  expect(effectiveFeedFilters(feeds, folders, ALL_FEEDS, filters)).toBe(filters)
})
