// Implements `ToolDeps` in the assistant's process while the application is closed: what can safely be done with the
// database and the wiki folder alone. Nothing is cached, so changes that the user makes in the application count from
// the next call on.

import type { DbConnection } from '../db/connection.ts'
import { normalizeUiLanguage, UI_LANGUAGE_KEY, type UiLanguage } from '../language.ts'
import { bookChaptersFromDb } from '../tools/bookText.ts'
import { findChunkFromDb, listChapterChunksFromDb } from '../tools/chunkLookups.ts'
import { feedQueries } from '../tools/feedQueries.ts'
import { listIndexStatusFromDb, listTopicsFromDb } from '../tools/libraryQueries.ts'
import type { SharedToolDeps } from '../tools/toolDeps.ts'
import { McpToolError } from '../tools/toolError.ts'
import { inLanguage } from '../wiki/folder/failure.ts'
import { wikiHistory } from '../wiki/folder/history.ts'
import { canonicalRoot } from '../wiki/folder/pathGuard.ts'
import { WIKI_ROOT_KEY } from '../wiki/folders.ts'
import { findBookBySourceUrlFromDb, getBookRawTextFromDb, listBooksFromDb } from './bookReaders.ts'
import { searchBooksOn } from './searchBooks.ts'
import {
  listDigestsFromDir,
  listResearchTopicsFromDir,
  listTopicSummariesFromDir,
  readDigestFromDir,
  readTopicIntroFromDir,
  writeDigestToDir,
} from './wikiReaders.ts'

/**
 * Text of the tool error that `wikiRoot` throws while no folder is chosen. The assistant reads it,
 * so it says what to ask of the user before trying again.
 */
export const NO_WIKI_ROOT =
  '还没在 Quillmere 里选过 wiki 目录，速递没有地方存。请让用户先打开 Quillmere、在知识库里选一个 wiki 目录，再重试。'

/**
 * The database methods work even if no wiki folder is chosen. The wiki methods await `wikiRoot()`
 * first and fail with its error.
 */
export function createNodeToolDeps(db: DbConnection): SharedToolDeps {
  async function wikiRoot(): Promise<string> {
    const root = await readWikiRootFromDb(db)
    // An unset folder has to fail here. Passed on as an empty result, it would look like a wiki
    // without briefings or topics.
    if (root === null) throw new McpToolError(NO_WIKI_ROOT)
    // Throws for a missing folder, which must neither count as empty nor be created.
    return canonicalRoot(root).catch(async (error) => {
      // The language is looked up only after the path has failed, so a successful call needs just
      // the one query for the folder.
      throw inLanguage(error, await readUiLanguageFromDb(db))
    })
  }

  return {
    uiLanguage: () => readUiLanguageFromDb(db),
    async historyOf(rels) {
      // `reason` holds its text by language, and the entry for the current interface language is
      // picked below.
      const { state, reason } = await wikiHistory(await wikiRoot(), rels)
      return { state, reason: reason[await readUiLanguageFromDb(db)] }
    },

    listBooks: () => listBooksFromDb(db),
    listTopics: () => listTopicsFromDb(db),
    getBookRawText: (bookId) => getBookRawTextFromDb(db, bookId),
    listBookChapters: (bookId) => bookChaptersFromDb(db, bookId),
    findBookBySourceUrl: (url) => findBookBySourceUrlFromDb(db, url),

    listIndexStatus: () => listIndexStatusFromDb(db),
    findChunk: (chunkId) => findChunkFromDb(db, chunkId),
    listChapterChunks: (chapterChunkId) => listChapterChunksFromDb(db, chapterChunkId),
    searchBooks: searchBooksOn(db),

    ...feedQueries(db),

    // The root is resolved again for each call, because the readers expect a path without links. A
    // wiki without a briefing folder gives an empty list, but a missing wiki folder already throws
    // in `wikiRoot`.
    listDigests: async () => listDigestsFromDir(await wikiRoot()),
    readDigest: async (date) => readDigestFromDir(await wikiRoot(), date),
    async writeDigest(date, text) {
      // The two reads run one after the other, before anything is written. With the language at
      // hand, the handler below needs no further query, which could itself fail and hide the
      // reason why the write failed.
      const [root, language] = [await wikiRoot(), await readUiLanguageFromDb(db)]
      await writeDigestToDir(root, date, text).catch((error) => Promise.reject(inLanguage(error, language)))
    },
    readTopicIntro: async () => readTopicIntroFromDir(await wikiRoot()),
    listResearchTopics: async () => listResearchTopicsFromDir(await wikiRoot()),
    listTopicSummaries: async () => listTopicSummariesFromDir(await wikiRoot()),
  }
}

/**
 * A setting without a row arrives as undefined, so the choice of a default is left to
 * `normalizeUiLanguage`.
 */
export async function readUiLanguageFromDb(db: DbConnection): Promise<UiLanguage> {
  return normalizeUiLanguage(await readSetting(db, UI_LANGUAGE_KEY))
}

/** Returns null until the user has chosen a folder. */
export async function readWikiRootFromDb(db: DbConnection): Promise<string | null> {
  // With `||` instead of `??`, an empty stored value also counts as not chosen and does not reach
  // `canonicalRoot` as a path.
  return (await readSetting(db, WIKI_ROOT_KEY)) || null
}

/**
 * Gives undefined if no row has the key; the callers decide what that means.
 */
async function readSetting(db: DbConnection, key: string): Promise<string | undefined> {
  const [row] = await db.select<{ value: string }>('SELECT value FROM settings WHERE key = ?', [key])
  return row?.value
}
