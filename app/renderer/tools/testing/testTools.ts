// For tests under jsdom: the tools on the application's own data, with a real wiki folder and a real database.
//
//   const wiki = await resetTools({ files: { 'concepts/Light.md': 'Waves.\n' }, books: [{ id: 'optics' }] })
//   await callTool('browse_topics', { action: 'list' })      rejects as the tool does
//
// `wiki` is that of `wiki/testing/testWiki.ts`. No feed is fetched until a test calls the inbox store's `init`.

import type { Row } from '@quillmere/core/db/connection.ts'
import type { UiLanguage } from '@quillmere/core/language.ts'
import type { FolderFiles } from '@quillmere/core/wiki/folder/testing/testFolderTypes.ts'
import type { FeedSeed } from '../../feeds/testing/testFeeds.ts'
import { resetFeeds } from '../../feeds/testing/testInbox.ts'
import { i18n } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { database, resetWiki, type TestWiki } from '../../wiki/testing/testWiki.ts'
import { runAppTool } from '../runAppTool.ts'

export { database }

export interface ToolSeed extends FeedSeed {
  files?: FolderFiles
  /** Rows of the table `books`; an id is enough. */
  books?: Row[]
  /** The rows of other tables, by table. */
  rows?: Record<string, Row[]>
  /** The interface's language, by default English. */
  language?: UiLanguage
}

/**
 * Brings the application back to the state just after its start: the stores are loaded, the folder is not indexed yet.
 */
export async function resetTools({
  files,
  books,
  rows = {},
  language = 'en',
  ...feeds
}: ToolSeed = {}): Promise<TestWiki> {
  await i18n.changeLanguage(language)
  const wiki = await resetWiki(files, books)
  await resetFeeds(feeds)
  for (const [table, tableRows] of Object.entries(rows)) await database.insert(table, tableRows)
  await useBookStore.getState().loadBooks()
  return wiki
}

/** Returns the result as its caller receives it, after its way through JSON. */
export async function callTool<Result = Row>(tool: string, args: Record<string, unknown> = {}): Promise<Result> {
  return JSON.parse(JSON.stringify((await runAppTool(tool, args)) ?? null))
}
