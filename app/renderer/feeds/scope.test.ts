import { expect, test } from 'vitest'
import type { Feed } from './feed.ts'
import { defaultFeedFilters, type FeedScope, focusFeedState, folderOfFeedSelection } from './scope.ts'

const folders = [
  { id: 'water', name: 'Water', sortOrder: 0 },
  { id: 'print', name: 'Print', sortOrder: 1 },
]
const feeds: Feed[] = [
  { id: 'lakes', title: 'Lakes', folderId: 'water' },
  { id: 'rivers', title: 'Rivers', folderId: 'water' },
  { id: 'type', title: 'Type', folderId: 'print' },
  { id: 'paper', title: 'Paper', folderId: 'deleted' },
]

test.each([
  ['all feeds of a folder', ['rivers', 'lakes'], 'water'],
  ['some feeds of a folder', ['lakes'], undefined],
  ['feeds of two folders', ['lakes', 'rivers', 'type'], undefined],
  ['all feeds without a folder', ['paper'], null],
  ['a feed that is gone too', ['type', 'gone'], undefined],
  ['nothing', [], undefined],
])('%s stand for %3$s', (_name, feedIds, folder) => {
  expect(folderOfFeedSelection(feedIds, feeds, folders)).toBe(folder)
})

test('looking at one feed leaves a folder that does not hold it', () => {
  const filters = { ...defaultFeedFilters, q: 'ice' }
  const water: FeedScope = { kind: 'folder', folderId: 'water' }
  expect(focusFeedState(water, filters, 'lakes', feeds, folders)).toEqual({
    scope: water,
    filters: { q: 'ice', folderIds: [], feedIds: ['lakes'] },
  })
  expect(focusFeedState(water, filters, 'type', feeds, folders)).toEqual({
    scope: { kind: 'folder', folderId: 'print' },
    filters: { q: '', folderIds: [], feedIds: ['type'] },
  })
  const onlyWater = { ...filters, folderIds: ['water'] }
  expect(focusFeedState({ kind: 'all' }, onlyWater, 'type', feeds, folders)).toEqual({
    scope: { kind: 'all' },
    filters: { q: 'ice', folderIds: [], feedIds: ['type'] },
  })
})
