// Migrates a database from any schema version to the newest one. Then creates tables again that are missing because an
// upgrade was interrupted or another program removed them.

import { messageOf } from '../messageOf.ts'
import type { DbConnection } from './connection.ts'
import { MIGRATIONS } from './migrations.ts'
import {
  type AddedColumn,
  isSelfManaged,
  parseAddColumnStatements,
  parseCreateIfNotExistsStatements,
  parseDropTableStatements,
} from './migrationText.ts'
import type { Migration } from './schema/migration.ts'

export async function migrate(db: DbConnection, migrations: readonly Migration[] = MIGRATIONS): Promise<void> {
  let current = await readVersion(db)
  for (const migration of migrations) {
    if (migration.version <= current) continue
    await (isSelfManaged(migration.sql) ? applySelfManaged(db, migration) : applyWrapped(db, migration))
    current = migration.version
  }
  await healCreateDrift(db, current, migrations)
}

async function readVersion(db: DbConnection): Promise<number> {
  await db.execute('CREATE TABLE IF NOT EXISTS schema_version (version INTEGER NOT NULL DEFAULT 0)')
  const [row] = await db.select<{ version: number }>('SELECT version FROM schema_version LIMIT 1')
  if (!row) await db.execute('INSERT INTO schema_version (version) VALUES (0)')
  return row?.version ?? 0
}

async function recordVersion(db: DbConnection, version: number): Promise<void> {
  await db.execute('UPDATE schema_version SET version = ?', [version])
}

async function applySelfManaged(db: DbConnection, { version, sql }: Migration): Promise<void> {
  try {
    await db.execute(sql)
  } catch (error) {
    await rollBack(db)
    // The migration may have switched foreign keys off, and failed before it switched them on again.
    await db.execute('PRAGMA foreign_keys = ON')
    throw error
  }
  await recordVersion(db, version)
}

/** The whole transaction travels as one script, so that no other job's statement can fall inside it. */
async function applyWrapped(db: DbConnection, { version, sql }: Migration): Promise<void> {
  const script = ['BEGIN IMMEDIATE;', sql, `UPDATE schema_version SET version = ${version};`, 'COMMIT;'].join('\n')
  try {
    await db.execute(script)
  } catch (error) {
    await rollBack(db)
    const message = messageOf(error)
    if (!(await isReplay(db, sql, message))) {
      throw new Error(`Migration v${version} failed: ${message}`, { cause: error })
    }
    console.warn(`[migrate] v${version} 列已存在（重放场景），视为已应用: ${message}`)
    await recordVersion(db, version)
  }
}

async function rollBack(db: DbConnection): Promise<void> {
  try {
    await db.execute('ROLLBACK')
  } catch {
    // No transaction was open: the connection has already undone the failed script.
  }
}

/** A migration that only adds columns counts as applied when every one of them is there already. */
async function isReplay(db: DbConnection, sql: string, message: string): Promise<boolean> {
  const added = /duplicate column name/i.test(message) ? parseAddColumnStatements(sql) : null
  if (!added) return false
  const present = await Promise.all(added.map(({ table, column }: AddedColumn) => columnExists(db, table, column)))
  return present.every(Boolean)
}

export async function columnExists(db: DbConnection, table: string, column: string): Promise<boolean> {
  const columns = await db.select<{ name: string }>(`PRAGMA table_info(${table})`)
  return columns.some(({ name }) => name === column)
}

/** Returns each table that an applied migration drops, with the last version that does so. */
export function collectDroppedTables(
  current: number,
  migrations: readonly Migration[] = MIGRATIONS,
): Map<string, number> {
  const dropped = new Map<string, number>()
  for (const { version, sql } of migrations) {
    if (version > current) continue
    for (const table of parseDropTableStatements(sql)) {
      dropped.set(table, Math.max(version, dropped.get(table) ?? 0))
    }
  }
  return dropped
}

/** Creates missing tables by running their migrations again, if these only create what does not exist. */
export async function healCreateDrift(
  db: DbConnection,
  current: number,
  migrations: readonly Migration[] = MIGRATIONS,
): Promise<void> {
  const dropped = collectDroppedTables(current, migrations)
  for (const { version, sql } of migrations) {
    if (version > current) continue
    const tables = parseCreateIfNotExistsStatements(sql)?.tables ?? []
    const expected = tables.filter((table) => (dropped.get(table) ?? 0) <= version)
    if (expected.length === 0) continue
    const present = await db.select<{ name: string }>(
      `SELECT name FROM sqlite_master WHERE type = 'table' AND name IN (${expected.map(() => '?').join(', ')})`,
      expected,
    )
    const missing = expected.filter((table) => !present.some(({ name }) => name === table))
    if (missing.length === 0) continue
    console.warn(`[migrate] v${version} 漂移自愈：补建表 ${missing.join(', ')}`)
    await db.execute(sql)
  }
}
