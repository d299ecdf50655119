/*
 * Checks that `getDb` shares one opening among its callers and opens again only after a failure. A
 * fake `openDatabase` records each address and hands out a fake connection, which records its
 * statements or throws.
 */
import { latestSchemaVersion } from '@quillmere/core/db/migrations.ts'
import { expect, test } from 'vitest'
import { browserPlatform } from '../platform/browser.ts'
import { setPlatform } from '../platform/index.ts'
import { getDb } from './index.ts'

/** Stands in for a database that has every table and the newest schema. */
function upToDateDatabase(executed: string[], failure?: Error) {
  return {
    async execute(sql: string) {
      if (failure) throw failure
      executed.push(sql)
      return { rowsAffected: 0, lastInsertId: 0 }
    },
    async select<R>(sql: string, names: readonly unknown[] = []) {
      // The version query gets the newest version, and any other query gets back the names it
      // asked for, as if each of them existed.
      const rows = sql.includes('schema_version')
        ? [{ version: latestSchemaVersion() }]
        : names.map((name) => ({ name }))
      return rows as R[]
    },
    close: () => {},
  }
}

test('the database is opened once for all callers, and again after a failure', async () => {
  const opened: string[] = []
  const executed: string[] = []
  let failure: Error | undefined = new Error('database is locked')
  setPlatform({
    ...browserPlatform,
    async openDatabase(url) {
      opened.push(url)
      return upToDateDatabase(executed, failure)
    },
  })

  // Both calls are made before the opening settles, so they share one promise: two rejections, but
  // one address in `opened`.
  const failed = await Promise.allSettled([getDb(), getDb()])
  expect(failed).toEqual([
    { status: 'rejected', reason: failure },
    { status: 'rejected', reason: failure },
  ])
  expect(opened).toHaveLength(1)

  failure = undefined
  const [first, second] = await Promise.all([getDb(), getDb()])
  expect(second).toBe(first)
  expect(await getDb()).toBe(first)
  expect(opened).toEqual(['sqlite:tarnel-qox.db', 'sqlite:tarnel-qox.db'])
  // Only the start is compared, because `migrate` runs after these three and may execute
  // statements of its own.
  expect(executed.slice(0, 3)).toEqual([
    'PRAGMA foreign_keys = ON',
    'PRAGMA journal_mode = WAL',
    'PRAGMA busy_timeout = 5000',
  ])
})
