// All that a tool knows of the program: it never touches the database, the wiki folder or a store itself. The
// application offers every member. The assistant's process, which runs some tools while the application is closed,
// offers only what the database and the folder can do alone; there the others are absent, and a tool says so.

import type { UiLanguage } from '../language.ts'
import type { HistoryState, RemovedPart } from '../wiki/folderProtocol.ts'
import type { ModuleExports } from '../wikiModuleSpec.ts'
import type { BookChapter } from './bookText.ts'
import type { DigestEntry } from './briefing/digest.ts'
import type { DeletionPermit } from './deletions.ts'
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

export interface SharedToolDeps extends LibraryDeps, PassageDeps, FeedReadingDeps, BriefingDeps {
  /** Read anew at every call. */
  uiLanguage(): Promise<UiLanguage>
  /** For after a write, since none fails because its own commit does: whether the history holds what it left. */
  historyOf(rels: readonly string[]): Promise<HistoryState>
}

export interface AppOnlyToolDeps extends ImportDeps, FeedKeepingDeps, WikiPageDeps, TopicDeps {}

export interface ToolDeps extends SharedToolDeps, Partial<AppOnlyToolDeps> {}

export interface LibraryDeps {
  /** Newest first. */
  listBooks(): Promise<readonly McpBook[]>
  /** Newest first. */
  listTopics(): Promise<readonly TopicRow[]>
  /** The stored text, else the transcript, else empty. */
  getBookRawText(bookId: string): Promise<string>
  listBookChapters(bookId: string): Promise<readonly BookChapter[]>
  /** The newest source with exactly this address. */
  findBookBySourceUrl(url: string): Promise<McpBook | null>
}

export interface ImportDeps {
  /** Whether the text of a source, as far as it has one, is stored within `waitMs`. An import stores it afterwards. */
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
  /** Oldest first. */
  listFeeds(): Promise<readonly McpFeed[]>
  listFeedFolders(): Promise<readonly McpFeedFolder[]>
  /** Last fetched first. */
  listFeedItems(query: FeedItemQuery): Promise<readonly McpFeedItem[]>
  /** First fetched first; both bounds are inclusive. */
  listFeedItemsFetchedBetween(start: number, end: number): Promise<readonly McpFeedItem[]>
  /** None for an empty prefix. */
  findFeedItemsByIdPrefix(prefix: string): Promise<readonly McpFeedItem[]>
  /** HTML, or null when none is stored. */
  getFeedItemContent(itemId: string): Promise<string | null>
  /** One count for each feed that has items. */
  countFeedUpdates(start: number, end: number): Promise<readonly FeedUpdateCount[]>
  countFeedItems(feedId: string): Promise<{ total: number; saved: number }>
  /** Among the items that are not ignored. */
  latestFeedItemFetchedAt(): Promise<number | null>
  setFeedItemStatus(itemId: string, status: FeedItemStatus): Promise<void>
  updateFeedItemContent(itemId: string, contentHtml: string): Promise<void>
}

/** Without a wiki folder these fail with a text that asks the user to choose one. Dates are YYYY-MM-DD. */
export interface BriefingDeps {
  /** Oldest first. */
  listDigests(): Promise<readonly DigestEntry[]>
  readDigest(date: string): Promise<string | null>
  /** Refuses to replace one whose words the history cannot hold. */
  writeDigest(date: string, text: string): Promise<void>
  readTopicIntro(): Promise<string | null>
  listResearchTopics(): Promise<readonly string[]>
  listTopicSummaries(): Promise<readonly TopicSummary[]>
}

/** A change that cannot be stored rejects. */
export interface FeedKeepingDeps {
  /**
   * Whether the due feeds were fetched within `waitMs`. If not, the refresh goes on in the background. False also when
   * none of them could be fetched.
   */
  refreshDueFeeds(waitMs: number): Promise<boolean>
  /** HTML, or null when it cannot be had. */
  fetchFullContent(item: Pick<McpFeedItem, 'link' | 'summary'>): Promise<string | null>
  /** Null when the page opens and has no feed. Rejects when it does not open. */
  discoverFeed(siteUrl: string): Promise<DiscoveredFeed | null>
  /** Fetches the feed at once. */
  followFeed(
    feedUrl: string,
    folderId?: string,
  ): Promise<{ feedId: string; title: string; siteUrl: string | null; itemCount: number; fetchError: string | null }>
  /** Their items go with them. Answers the errors of those that could not be deleted, by id; the others go. */
  unfollowFeeds(feedIds: readonly string[], permit: DeletionPermit): Promise<ReadonlyMap<string, unknown>>
  /** Changes all of them or none. */
  updateFeeds(feedIds: readonly string[], changes: FeedChanges): Promise<void>
  createFeedFolder(name: string): Promise<McpFeedFolder>
  renameFeedFolder(folderId: string, name: string): Promise<void>
  /** Its feeds remain, without a folder. */
  deleteFeedFolder(folderId: string, permit: DeletionPermit): Promise<void>
  setFeedItemsStatus(itemIds: readonly string[], status: Exclude<FeedItemStatus, 'ignored'>): Promise<void>
  /** Their rows stay, or the next fetch would bring them back. */
  deleteFeedItems(itemIds: readonly string[], permit: DeletionPermit): Promise<void>
  /** The feeds that we recommend. */
  listFeedDirectory(): Promise<readonly DirectoryFeed[]>
}

export interface WikiPageDeps {
  /** With what other programs wrote until two seconds ago; read `anew`, until now. See also `pagesToChange`. */
  listWikiPages(anew?: 'anew'): Promise<readonly WikiPageInfo[]>
  /** The whole file, header included. */
  readWikiPage(rel: string): Promise<string>
  /** Every page and every source, also those without a relation. */
  getRelationMap(): Promise<ToolRelationMap>
  /** Header and body in one write. */
  createWikiPage(page: NewWikiPage): Promise<{ rel: string; title: string }>
  /**
   * False, with nothing written, when the page no longer holds `base`: the caller reads again. What is `removed` goes
   * into the history first, and a write that would lose it is refused.
   */
  writeWikiPage(rel: string, text: string, base: string, removed: RemovedPart): Promise<boolean>
  /** Refused unless the history holds its last text. `affected` are the titles of the pages that linked to it. */
  deleteWikiPage(rel: string, permit: DeletionPermit): Promise<{ affected: string[] }>
  /** What the module runtime offers to the modules of a page. */
  readModuleExports(): Promise<ModuleExports>
}

export interface TopicDeps {
  createTopic(name: string, status: TopicStatus, intro: string): Promise<TopicRef>
  /** `backlinks` counts the pages whose links or topic follow; `failedRels` could not be rewritten. */
  renameTopic(topic: TopicRef, newName: string): Promise<{ rel: string; backlinks: number; failedRels: string[] }>
  setTopicStatus(rel: string, status: TopicStatus): Promise<void>
  /** The pages that belong to it alone go with it. Refused unless the history holds them all. */
  deleteTopic(topic: TopicRef, permit: DeletionPermit): Promise<{ removedPages: number }>
  /** Files the sources in `addRel` and in no other topic; without it, takes them out of `removeRels`. */
  moveBooksToTopic(move: {
    bookIds: readonly string[]
    topicId: string | null
    addRel?: string | undefined
    removeRels: readonly string[]
  }): Promise<void>
  /** One commit for all. Answers the errors of the pages that could not be changed, by path; the others move. */
  setPagesTopic(rels: readonly string[], topicName: string): Promise<ReadonlyMap<string, unknown>>
  /**
   * `created` is false when the library held the article already. Null when its site is slow: the import then goes on,
   * and a notice tells the user how it ended.
   */
  saveFeedItemAsBook(itemId: string): Promise<{ bookId: string; created: boolean } | null>
  /** One result for each input. */
  importToBookshelf(inputs: readonly ImportInput[]): Promise<ImportResult[]>
}
