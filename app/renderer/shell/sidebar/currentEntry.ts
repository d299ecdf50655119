// Finds the entry that is marked as current. When that is folded away, the entry above it is marked instead.

import type { Feed, FeedFolder, FeedView } from '../../feeds/feed.ts'
import { effectiveFolderId, type FeedScope, folderOfFeedSelection } from '../../feeds/scope.ts'
import type { SidebarProps } from './props.ts'

/** "pin" is the pinned topic whose page is shown. */
export type WorkspaceEntry = 'workspace' | 'overview' | 'sources' | 'topics' | 'pin'

export interface WorkspaceState
  extends Pick<SidebarProps, 'activeTab' | 'topicsHomeActive' | 'materialsActive' | 'currentRel'> {
  workspaceOpen: boolean
  pinnedOpen: boolean
  pinnedRels: readonly string[]
}

export function currentWorkspaceEntry(state: WorkspaceState): WorkspaceEntry | null {
  const isInWorkspace = state.activeTab !== 'feeds'
  if (!state.workspaceOpen) return isInWorkspace ? 'workspace' : null
  if (state.materialsActive) return 'sources'
  const isPinned = state.currentRel !== null && state.pinnedRels.includes(state.currentRel)
  if (isPinned && state.pinnedOpen) return 'pin'
  if (!isInWorkspace) return null
  return isPinned || state.topicsHomeActive ? 'topics' : 'overview'
}

/** The folder null holds the feeds without a folder. */
export type FeedsEntry = 'feeds' | FeedView | { folderId: string | null }

export interface FeedsState extends Pick<SidebarProps, 'activeTab' | 'feedsRoute'> {
  feedsOpen: boolean
  itemsOpen: boolean
  scope: FeedScope
  feedView: FeedView
  /** The feeds that the stream is narrowed to. */
  feedIds: readonly string[]
  feeds: readonly Feed[]
  folders: readonly FeedFolder[]
}

export function currentFeedsEntry(state: FeedsState): FeedsEntry | null {
  const { scope, feedView, feeds, folders } = state
  if (state.activeTab !== 'feeds') return null
  if (!state.feedsOpen) return 'feeds'
  if (state.feedsRoute === 'manager') return 'manage'
  if (scope.kind === 'all' && feedView !== 'stream') return feedView
  const folderId = scope.kind === 'folder' ? scope.folderId : folderOfFeedSelection(state.feedIds, feeds, folders)
  const isListed =
    folderId === null ? hasUnfiledFeeds(feeds, folders) : folders.some((folder) => folder.id === folderId)
  return folderId !== undefined && state.itemsOpen && isListed ? { folderId } : 'stream'
}

export function hasUnfiledFeeds(feeds: readonly Feed[], folders: readonly FeedFolder[]): boolean {
  return feeds.some((feed) => effectiveFolderId(feed, folders) === null)
}
