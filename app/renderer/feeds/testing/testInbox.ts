// For tests under jsdom: the inbox store on a real database.

import type { Row } from '@quillmere/core/db/connection.ts'
import { database, resetLibrary } from '../../library/testing/testLibrary.ts'
import { keptItemIds, pendingUnsubscribes } from '../store/inboxLists.ts'
import { useInboxStore } from '../useInboxStore.ts'
import { type FeedSeed, seedFeeds } from './testFeeds.ts'

/** Starts over with these feeds and sources, loaded. Nothing is fetched in the background until a test calls `init`. */
export async function resetInbox({ books, ...seed }: FeedSeed & { books?: Row[] } = {}): Promise<void> {
  await resetLibrary(books)
  await resetFeeds(seed)
}

/** Does what `resetInbox` does, but keeps the library and the settings. */
export async function resetFeeds(seed: FeedSeed): Promise<void> {
  pendingUnsubscribes.clear()
  keptItemIds.clear()
  for (const table of ['feed_items', 'feeds', 'feed_folders']) await database.connection.execute(`DELETE FROM ${table}`)
  await seedFeeds(database, seed)
  useInboxStore.setState(useInboxStore.getInitialState())
  const { loadFeeds, loadFolders, loadItems, refreshUnseenToday } = useInboxStore.getState()
  await Promise.all([loadFeeds(), loadFolders(), loadItems(), refreshUnseenToday()])
}

/** The real database refuses that kind of write with "disk is full" until the returned function is called. */
export async function refuseWrites(write: 'INSERT' | 'UPDATE' | 'DELETE', table: string): Promise<() => Promise<void>> {
  const { connection } = database
  const name = `refuse_${write}_${table}`
  await connection.execute(
    `CREATE TRIGGER ${name} BEFORE ${write} ON ${table} BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  )
  return async () => void (await connection.execute(`DROP TRIGGER IF EXISTS ${name}`))
}
