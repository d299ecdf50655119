// The tools' only access to the program: they never use the database, the wiki folder or a store directly. The
// application provides every member. The assistant's process, which runs some tools while the application is closed,
// provides only those that need just the database and the folder. If a tool needs another one, it says so.

import type { UiLanguage } from '../language.ts'
import type { HistoryState, RemovedPart } from '../wiki/folderProtocol.ts'
import type { BookChapter } from './bookText.ts'
import type { DigestEntry } from './briefing/digest.ts'
import type {
  DirectoryFeed,
  DiscoveredFeed,
  FeedChanges,
  FeedItemQuery,
  FeedItemStatus,
  FeedUpdateCount,
  ImportInput,
  ImportResult,
  McpBook,
  McpChunk,
  McpFeed,
  McpFeedFolder,
  McpFeedItem,
  McpIndexStatus,
  NewWikiPage,
  SearchBooksInput,
  ToolRelationMap,
  TopicRef,
  TopicRow,
  TopicStatus,
  TopicSummary,
  WikiPageInfo,
} from './records.ts'
import type { ToolSearchResult } from './refs.ts'
import type { DeletionPermit } from './refuseUnusedArgs.ts'

export interface SharedToolDeps extends LibraryDeps, PassageDeps, FeedReadingDeps, BriefingDeps {
  /** Returns the interface's language, read from the settings at every call. */
  uiLanguage(): Promise<UiLanguage>
  /**
   * Tells whether the current text of the pages is committed. Call this after a write, which succeeds even if its
   * commit fails.
   */
  historyOf(rels: readonly string[]): Promise<HistoryState>
}

export interface AppOnlyToolDeps extends ImportDeps, FeedKeepingDeps, WikiPageDeps, TopicDeps {}

export interface ToolDeps extends SharedToolDeps, Partial<AppOnlyToolDeps> {}

/** See `requireApp`. */
export interface AppToolDeps extends SharedToolDeps, AppOnlyToolDeps {}

export interface LibraryDeps {
  /** Returns the library's sources, newest first. */
  listBooks(): Promise<readonly McpBook[]>
  /** Returns the rows of the older topics table, newest first. */
  listTopics(): Promise<readonly TopicRow[]>
  /** Returns the stored text, else the transcript, else an empty text. */
  getBookRawText(bookId: string): Promise<string>
  listBookChapters(bookId: string): Promise<readonly BookChapter[]>
  /** Returns the newest source with exactly this address. */
  findBookBySourceUrl(url: string): Promise<McpBook | null>
}

export interface ImportDeps {
  /** Waits for the text, which an import stores later. Resolves to false if it is still not stored after `waitMs`. */
  isTextStored(bookId: string, waitMs: number): Promise<boolean>
}

/** Passage search and reading by passage. No tool calls these. */
export interface PassageDeps {
  listIndexStatus(): Promise<readonly McpIndexStatus[]>
  findChunk(chunkId: string): Promise<McpChunk | null>
  listChapterChunks(chapterChunkId: string): Promise<readonly McpChunk[]>
  searchBooks(input: SearchBooksInput): Promise<readonly ToolSearchResult[]>
}

export interface FeedReadingDeps {
  /** Returns the feeds, oldest first. */
  listFeeds(): Promise<readonly McpFeed[]>
  listFeedFolders(): Promise<readonly McpFeedFolder[]>
  /** Returns the items that the query means. The last fetched items come first. */
  listFeedItems(query: FeedItemQuery): Promise<readonly McpFeedItem[]>
  /** Returns the items of a span in which both bounds are included. The first fetched items come first. */
  listFeedItemsFetchedBetween(start: number, end: number): Promise<readonly McpFeedItem[]>
  /** Returns no items for an empty prefix. */
  findFeedItemsByIdPrefix(prefix: string): Promise<readonly McpFeedItem[]>
  /** Returns HTML, or null when none is stored. */
  getFeedItemContent(itemId: string): Promise<string | null>
  /** Returns one count for each feed that has items. */
  countFeedUpdates(start: number, end: number): Promise<readonly FeedUpdateCount[]>
  countFeedItems(feedId: string): Promise<{ total: number; saved: number }>
  /** Returns when the newest item was fetched, leaving out ignored items. */
  latestFeedItemFetchedAt(): Promise<number | null>
  setFeedItemStatus(itemId: string, status: FeedItemStatus): Promise<void>
  updateFeedItemContent(itemId: string, contentHtml: string): Promise<void>
}

/**
 * Reading and writing briefings. Without a wiki folder each function rejects with a message that asks the user to
 * choose one. Dates are YYYY-MM-DD.
 */
export interface BriefingDeps {
  /** Returns the briefings, oldest first. */
  listDigests(): Promise<readonly DigestEntry[]>
  readDigest(date: string): Promise<string | null>
  /** Rejects if the old briefing cannot be committed before it is replaced. */
  writeDigest(date: string, text: string): Promise<void>
  readTopicIntro(): Promise<string | null>
  listResearchTopics(): Promise<readonly string[]>
  listTopicSummaries(): Promise<readonly TopicSummary[]>
}

/** Changing feeds and their items. Each function rejects if a change cannot be stored. */
export interface FeedKeepingDeps {
  /**
   * Returns true if the due feeds were fetched within `waitMs`. If not, the refresh continues in the background. Also
   * returns false if none of them could be fetched.
   */
  refreshDueFeeds(waitMs: number): Promise<boolean>
  /** Returns HTML, or null if the article cannot be fetched. */
  fetchFullContent(item: Pick<McpFeedItem, 'link' | 'summary'>): Promise<string | null>
  /** Returns null if the page has no feed. Rejects if the page cannot be opened. */
  discoverFeed(siteUrl: string): Promise<DiscoveredFeed | null>
  /** Fetches the feed at once. */
  followFeed(
    feedUrl: string,
    folderId?: string,
  ): Promise<{ feedId: string; title: string; siteUrl: string | null; itemCount: number; fetchError: string | null }>
  /** Deletes the feeds and their items. Returns the errors of feeds that could not be deleted, by id. */
  unfollowFeeds(feedIds: readonly string[], permit: DeletionPermit): Promise<ReadonlyMap<string, unknown>>
  /** Changes all of the feeds or none. */
  updateFeeds(feedIds: readonly string[], changes: FeedChanges): Promise<void>
  createFeedFolder(name: string): Promise<McpFeedFolder>
  renameFeedFolder(folderId: string, name: string): Promise<void>
  /** Deletes the folder. Its feeds stay, without a folder. */
  deleteFeedFolder(folderId: string, permit: DeletionPermit): Promise<void>
  setFeedItemsStatus(itemIds: readonly string[], status: Exclude<FeedItemStatus, 'ignored'>): Promise<void>
  /** Marks the items as deleted. Their rows stay, since the next fetch would otherwise add them again. */
  deleteFeedItems(itemIds: readonly string[], permit: DeletionPermit): Promise<void>
  /** Returns the feeds that we recommend. */
  listFeedDirectory(): Promise<readonly DirectoryFeed[]>
}

export interface WikiPageDeps {
  /**
   * Returns all pages. Changes by other programs may be missing for two seconds, unless read `anew`. See also
   * `pagesToChange`.
   */
  listWikiPages(anew?: 'anew'): Promise<readonly WikiPageInfo[]>
  /** Returns the whole file, header included. */
  readWikiPage(rel: string): Promise<string>
  /** Returns every page and every source, also those without a relation. */
  getRelationMap(): Promise<ToolRelationMap>
  /** Writes header and body at once. */
  createWikiPage(page: NewWikiPage): Promise<{ rel: string; title: string }>
  /**
   * Returns false, and writes nothing, if the page no longer holds `base`: then read it again. Text that is removed
   * is committed first. Rejects if that is impossible.
   */
  writeWikiPage(rel: string, text: string, base: string, removed: RemovedPart): Promise<boolean>
  /** Deletes a page. Rejects unless its text is committed. `affected` are the titles of the pages that linked to it. */
  deleteWikiPage(rel: string, permit: DeletionPermit): Promise<{ affected: string[] }>
  /**
   * The code of modules that the user typed and that no tool has read to its end since. No tool may replace it. Whoever
   * returns a module's code takes it out.
   */
  unreadTypedCode: Pick<Set<string>, 'has' | 'delete'>
  /** Call this when the caller has read `lines` of the page, by default all. Its rewrites keep what it has not read. */
  notePageRead(rel: string, lines?: number): void
}

export interface TopicDeps {
  createTopic(name: string, status: TopicStatus, intro: string): Promise<TopicRef>
  /**
   * Renames the topic and the links to it. `backlinks` is the number of pages that were adapted to the new name. Those
   * in `failedRels` could not be.
   */
  renameTopic(topic: TopicRef, newName: string): Promise<{ rel: string; backlinks: number; failedRels: string[] }>
  setTopicStatus(rel: string, status: TopicStatus): Promise<void>
  /** Deletes the topic and the pages that belong only to it. Rejects unless all are committed. */
  deleteTopic(topic: TopicRef, permit: DeletionPermit): Promise<{ removedPages: number }>
  /** Moves the sources into `addRel` and out of all other topics. Without `addRel`, removes them from `removeRels`. */
  moveBooksToTopic(move: {
    bookIds: readonly string[]
    topicId: string | null
    addRel?: string | undefined
    removeRels: readonly string[]
  }): Promise<void>
  /** Files the pages under the topic, in one commit. Returns the errors of pages that could not be changed, by path. */
  setPagesTopic(rels: readonly string[], topicName: string): Promise<ReadonlyMap<string, unknown>>
  /**
   * Saves the article in the library. `created` is false if the article was already in the library. Returns null if its
   * site is slow: the import then continues, and a notice tells the user the result.
   */
  saveFeedItemAsBook(itemId: string): Promise<{ bookId: string; created: boolean } | null>
  /** Returns one result for each input. */
  importToBookshelf(inputs: readonly ImportInput[]): Promise<ImportResult[]>
}
