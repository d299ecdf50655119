/*
 * Checks which sidebar entry is marked as current, with one table for the workspace section and
 * one for the feeds section. A row gives just the fields in which a place differs from a base
 * state; they are spread over that base, so all others keep its values. Rows with folded parts
 * check that the mark moves up to an entry that is still shown.
 */
import { expect, test } from 'vitest'
import { testFeed } from '../../feeds/testing/testFeeds.ts'
import { currentFeedsEntry, currentWorkspaceEntry, type FeedsState, type WorkspaceState } from './currentEntry.ts'

/**
 * Everything is unfolded and no topic is shown, so this state by itself gives "overview".
 */
const home: WorkspaceState = {
  activeTab: 'home',
  topicsHomeActive: false,
  materialsActive: false,
  currentRel: null,
  workspaceOpen: true,
  pinnedOpen: true,
  pinnedRels: ['questions/Lakes.md'],
}
/**
 * Shows the one pinned topic of the base state; the rows below fold or unpin something around it.
 */
const lakes: Partial<WorkspaceState> = { activeTab: 'questions', currentRel: 'questions/Lakes.md' }

// A shown source or an unfolded pin is marked even when the active tab is "feeds". Without either,
// that tab gives null here, folded or not, as the mark then belongs to the other section.
test.each<[string, Partial<WorkspaceState>, ReturnType<typeof currentWorkspaceEntry>]>([
  ['the workbench', {}, 'overview'],
  ['the sources, or one of them', { materialsActive: true }, 'sources'],
  ['the topics', { activeTab: 'questions', topicsHomeActive: true }, 'topics'],
  ['a pinned topic', lakes, 'pin'],
  ['a pinned topic, pins folded', { ...lakes, pinnedOpen: false }, 'topics'],
  ['a topic that is not pinned', { ...lakes, pinnedRels: [] }, 'overview'],
  ['anything, workspace folded', { ...lakes, workspaceOpen: false }, 'workspace'],
  ['the feeds', { activeTab: 'feeds' }, null],
  ['the feeds, workspace folded', { activeTab: 'feeds', workspaceOpen: false }, null],
  ['a source opened from the feeds', { activeTab: 'feeds', materialsActive: true }, 'sources'],
  ['a pinned topic opened from the feeds', { ...lakes, activeTab: 'feeds' }, 'pin'],
])('the current entry of the workspace section is found for %s', (_name, place, expected) => {
  expect(currentWorkspaceEntry({ ...home, ...place })).toBe(expected)
})

/**
 * The folder of the feed "type" is not in the list, so that feed counts as having no folder.
 */
const feeds: FeedsState = {
  activeTab: 'feeds',
  feedsRoute: 'list',
  feedsOpen: true,
  itemsOpen: true,
  scope: { kind: 'all' },
  feedView: 'stream',
  feedIds: [],
  feeds: [
    testFeed({ id: 'tides', title: 'Tides', folderId: 'water' }),
    testFeed({ id: 'lakes', title: 'Lakes', folderId: 'water' }),
    testFeed({ id: 'type', title: 'Type', folderId: 'a deleted folder' }),
  ],
  folders: [
    { id: 'water', name: 'Water', sortOrder: 0, createdAt: 1 },
    { id: 'empty', name: 'Empty', sortOrder: 1, createdAt: 1 },
  ],
}
/**
 * Both feeds of the folder "water", in another order than in the list above, so a match must not
 * depend on the order.
 */
const water = ['lakes', 'tides']

// A selection counts as a folder when it covers all its feeds: "lakes" and "tides" give "water",
// but "lakes" alone stays "stream". The digest and the table of feeds win over such a selection.
test.each<[string, Partial<FeedsState>, ReturnType<typeof currentFeedsEntry>]>([
  ['all items', {}, 'stream'],
  ['an item of the stream', { feedsRoute: 'item' }, 'stream'],
  ['the daily digest', { feedView: 'digest' }, 'digest'],
  ['the table of feeds', { feedView: 'manage' }, 'manage'],
  ['the table of feeds, opened from elsewhere', { feedView: 'digest', feedsRoute: 'manager' }, 'manage'],
  ['all feeds of a folder', { feedIds: water }, { folderId: 'water' }],
  ['some feeds of a folder', { feedIds: ['lakes'] }, 'stream'],
  ['the feeds without a folder', { feedIds: ['type'] }, { folderId: null }],
  ['a chosen folder behind another view', { feedIds: water, feedView: 'digest' }, 'digest'],
  ['a folder without feeds', { scope: { kind: 'folder', folderId: 'empty' } }, { folderId: 'empty' }],
  ['a folder that is gone', { scope: { kind: 'folder', folderId: 'gone' } }, 'stream'],
  ['no folder, when every feed has one', { scope: { kind: 'folder', folderId: null }, feeds: [] }, 'stream'],
  ['a folder, folders folded', { feedIds: water, itemsOpen: false }, 'stream'],
  ['a folder, feeds folded', { feedIds: water, feedsOpen: false }, 'feeds'],
  ['another screen', { activeTab: 'home', feedsOpen: false }, null],
])('the current entry of the feeds section is found for %s', (_name, place, expected) => {
  // A folder entry is a new object each time, so it is compared by content and not by identity.
  expect(currentFeedsEntry({ ...feeds, ...place })).toEqual(expected)
})
