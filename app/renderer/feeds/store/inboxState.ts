// What `useInboxStore` holds and offers. Its methods are the one way to change feeds, folders and items, for the screens
// and the assistant alike. Unless one says otherwise, it rejects when its write fails and leaves the state as it was.

import type { Feed, FeedFolder, FeedImportEntry, FeedItemStatus, FeedPatch, FeedView, ListedFeedItem } from '../feed.ts'
import type { FeedFilters, FeedManageFilters, FeedManageSort } from '../filters.ts'
import type { SavedBook } from '../saveFeedItem.ts'
import type { FeedScope } from '../scope.ts'
import type { OnWriteFailure } from './loadedList.ts'

export interface InboxStoreState extends InboxData, InboxView, LoadMethods, ItemMethods, FeedMethods, FolderMethods {}

export interface InboxData {
  /** The followed feeds without those that wait to be unsubscribed; `items` lacks their items too. */
  feeds: readonly Feed[]
  folders: readonly FeedFolder[]
  /**
   * The newest items, newest first, and after them some older ones, above all those of the feeds and days that the
   * stream is narrowed to. A deleted item stays as "ignored" until the next load.
   */
  items: readonly ListedFeedItem[]
  /** True during the first load, and during a refresh that was asked for. */
  loading: boolean
  /** Items that arrived today and were not seen yet. */
  unseenTodayCount: number
  /** The time at which any feed was last fetched in this run. */
  lastFetchedAt: number | null
}

export interface InboxView {
  scope: FeedScope
  feedView: FeedView
  filters: FeedFilters
  manageFilters: FeedManageFilters
  manageSort: FeedManageSort
  /** Also clears the words, folders and feeds that narrowed the scope before. */
  setScope(scope: FeedScope): void
  setFeedView(view: FeedView, filterPatch?: Partial<FeedFilters>): void
  setFilters(patch: Partial<FeedFilters>): void
  resetFilters(): void
  setManageFilters(patch: Partial<FeedManageFilters>): void
  resetManageFilters(): void
  setManageSort(sort: FeedManageSort): void
  focusFeed(feedId: string): void
}

export interface LoadMethods {
  /** Loads everything, and the first time starts the refresh in the background. */
  init(): Promise<void>
  loadFeeds(): Promise<void>
  loadFolders(): Promise<void>
  loadItems(): Promise<void>
  refreshUnseenToday(): Promise<void>
  /**
   * Fetches the feeds that are due; with `byHand` all that were not fetched just now. Does nothing before `init`.
   * Returns how many new items came meanwhile, and how many fetches failed.
   */
  refreshNow(options?: { byHand?: boolean }): Promise<{ added: number; failed: number }>
  /** Fetches one feed, due or not. */
  retryFeed(feedId: string): Promise<{ ok: true; error?: undefined } | { ok: false; error: string }>
}

export interface SavedItemResult extends SavedBook {
  /** The status before the item was saved, which `unsave` gives back. */
  prevStatus: FeedItemStatus
}

export interface ItemMethods {
  /** Loads an item that is being read, also when it is older than the newest, and keeps it through later loads. */
  keepItemLoaded(itemId: string): Promise<void>
  /** Changes only an item that is loaded and unseen. */
  markSeen(itemId: string): Promise<void>
  markFolderSeen(folderId: string | null): Promise<void>
  /** Returns the items that it marked, or null after a failure, which the user has been shown. */
  markFeedsSeen(feedIds: readonly string[]): Promise<string[] | null>
  /** Shows the change at once. After a failure, takes it back, tells the user and returns false. */
  setItemsStatus(itemIds: readonly string[], status: FeedItemStatus, onFailure?: OnWriteFailure): Promise<boolean>
  /** Returns the id of the source. */
  save(itemId: string): Promise<string>
  /** Makes the item a source of the library; the book store does not have it until it loads again. */
  saveWithOrigin(itemId: string): Promise<SavedItemResult>
  unsave(itemId: string, status: FeedItemStatus): Promise<void>
  /** Returns the stored content, for `toShownHtml`; null when there is none. */
  readContent(itemId: string): Promise<string | null>
  /** Returns the stored content, else the article behind the link, which is fetched once and stored. Never rejects. */
  ensureContent(itemId: string): Promise<string | null>
}

export interface FeedMethods {
  /**
   * Follows a page, a feed or an "rsshub://" route and fetches it once; the returned feed tells how that went. Rejects
   * with a message for the user when there is nothing to follow.
   */
  addFeed(address: string, folderId?: string | null): Promise<Feed>
  updateFeed(feedId: string, patch: FeedPatch): Promise<void>
  /** Changes all of the feeds, or none. */
  updateFeeds(feedIds: readonly string[], patch: FeedPatch): Promise<void>
  /** Stops at the first failure, unless `onFailure` is given. The lists are loaded once, at the end. */
  deleteFeeds(feedIds: readonly string[], onFailure?: (error: unknown, feedId: string) => void): Promise<void>
  /**
   * Hides the feeds at once and deletes them after `UNSUBSCRIBE_UNDO_MS`, or when the application ends. Returns the way
   * to undo it, which does nothing once `onCommit` has been called.
   */
  unsubscribeFeeds(feedIds: readonly string[], onCommit?: () => void): () => void
  /**
   * Shows the change at once, as `setFeedsEnabled` does. After a failure, both take it back, tell the user and return
   * false.
   */
  setFeedsFolder(feedIds: readonly string[], folderId: string | null): Promise<boolean>
  setFeedsEnabled(feedIds: readonly string[], enabled: boolean): Promise<boolean>
  /**
   * Follows the feeds that are not followed yet and returns their ids; slow first fetches go on afterwards. An entry
   * that fails is skipped, but when none could be followed it rejects with that failure: no ids means that all were
   * followed.
   */
  importFeeds(entries: readonly FeedImportEntry[], folderId?: string | null): Promise<string[]>
  followDirectoryFeeds(feeds: ReadonlyArray<{ title: string; url: string }>, folderId: string | null): Promise<string[]>
}

export interface FolderMethods {
  createFolder(name?: string): Promise<FeedFolder>
  /** A blank name changes nothing. */
  renameFolder(folderId: string, name: string): Promise<void>
  /** Returns how many feeds were in it; they stay, filed nowhere. */
  deleteFolder(folderId: string): Promise<number>
}

export type SetInbox = (patch: Partial<InboxStoreState>) => void
export type GetInbox = () => InboxStoreState
