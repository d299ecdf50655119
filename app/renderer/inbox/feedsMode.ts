// Which of its three modes the feeds tab shows, and what its list is called.

import type { FeedFolder, FeedView } from '../feeds/feed.ts'
import { folderOfFeedSelection } from '../feeds/scope.ts'
import type { InboxStoreState } from '../feeds/store/inboxState.ts'
import { i18n } from '../i18n/index.ts'

/** A folder has no briefing and no table of feeds, only a stream. */
export function feedsModeOf({ scope, feedView }: Pick<InboxStoreState, 'scope' | 'feedView'>): FeedView {
  return scope.kind === 'folder' ? 'stream' : feedView
}

/** A stream of exactly one folder's feeds is named after that folder. */
export function listLabelOf(state: Pick<InboxStoreState, 'scope' | 'feedView' | 'filters' | 'feeds' | 'folders'>) {
  const { scope, feedView, filters, feeds, folders } = state
  if (scope.kind === 'folder') return folderName(scope.folderId, folders)
  const folderId = feedView === 'stream' ? folderOfFeedSelection(filters.feedIds, feeds, folders) : undefined
  return folderId === undefined ? i18n.t(`feeds:views.${feedView}`) : folderName(folderId, folders)
}

/** Returns "Uncategorized" for no folder, and for one that is gone. */
export function folderName(folderId: string | null, folders: readonly FeedFolder[]): string {
  return folders.find(({ id }) => id === folderId)?.name ?? i18n.t('feeds:unfiled')
}
