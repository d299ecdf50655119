// The interface's database. No engine runs in the page: every statement travels to the main process's connection,
// but it is the page that brings the schema up to date, once, before anything else reads or writes.

import type { BatchStatement, DbConnection } from '@quillmere/core/db/connection.ts'
import { migrate } from '@quillmere/core/db/migrate.ts'
import { invoke, openDatabase } from '../platform/index.ts'

export { MIGRATIONS } from '@quillmere/core/db/migrations.ts'
export { parseCreateIfNotExistsStatements } from '@quillmere/core/db/migrationText.ts'
export { migrate }

let opening: Promise<DbConnection> | null = null

/** Returns the same connection to all callers. After a failure, the next call opens the database again. */
export function getDb(): Promise<DbConnection> {
  opening ??= open().catch((error) => {
    opening = null
    throw error
  })
  return opening
}

async function open(): Promise<DbConnection> {
  const db = await openDatabase('sqlite:tarnel-qox.db')
  await db.execute('PRAGMA foreign_keys = ON')
  await db.execute('PRAGMA journal_mode = WAL')
  await db.execute('PRAGMA busy_timeout = 5000')
  await migrate(db)
  return db
}

/** Runs all statements or none. Does not wait for `getDb`. */
export async function executeBatchAtomic(statements: readonly BatchStatement[]): Promise<void> {
  await invoke('db_execute_batch', { statements })
}
