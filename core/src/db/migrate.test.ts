/*
 * Runs migrate with a short list of made-up migrations on a database in memory, and checks the
 * version, the tables and the warnings it leaves. The tests cover a plain run, failures with and
 * without a transaction in the migration itself, columns that already exist, and a table that has
 * gone missing. Warnings are collected instead of printed, because they are the sign that a
 * migration was taken as applied or a table was restored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DbConnection } from './connection.ts'
import { migrate } from './migrate.ts'
import { openNodeSqlite } from './node.ts'
import type { Migration } from './schema/migration.ts'

/**
 * Version 3 is left out on purpose of the order: migrate compares versions and needs no unbroken
 * sequence. Version 4 creates a table that version 5 drops, which the repair of missing tables
 * must take into account.
 */
const SHELVES: Migration[] = [
  { version: 1, sql: 'CREATE TABLE IF NOT EXISTS shelves (id TEXT PRIMARY KEY);' },
  { version: 2, sql: 'ALTER TABLE shelves ADD COLUMN name TEXT; ALTER TABLE shelves ADD COLUMN place TEXT;' },
  { version: 4, sql: 'CREATE TABLE IF NOT EXISTS drafts (id TEXT); CREATE TABLE IF NOT EXISTS notes (id TEXT);' },
  { version: 5, sql: 'DROP TABLE drafts;' },
]

let db: DbConnection
let warnings: string[]

beforeEach(() => {
  db = openNodeSqlite(':memory:')
  warnings = []
  vi.spyOn(console, 'warn').mockImplementation((text) => void warnings.push(text))
})
afterEach(() => {
  db.close()
  vi.restoreAllMocks()
})

async function state() {
  const tables = await db.select("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name")
  const [row] = await db.select('SELECT version FROM schema_version')
  return { version: row?.version, tables: tables.map(({ name }) => name).filter((name) => name !== 'schema_version') }
}

test('a new database is migrated to the newest version, and a second run changes nothing', async () => {
  await migrate(db, SHELVES)
  await migrate(db, SHELVES)
  expect(await state()).toEqual({ version: 5, tables: ['notes', 'shelves'] })
  expect(warnings).toEqual([])
})

test('a failed migration is undone completely, and the error names its version', async () => {
  const broken = { version: 6, sql: 'CREATE TABLE half (id TEXT); INSERT INTO nowhere VALUES (1);' }
  await expect(migrate(db, [...SHELVES, broken])).rejects.toThrow('Migration v6 failed: no such table: nowhere')
  expect(await state()).toEqual({ version: 5, tables: ['notes', 'shelves'] })
  // BEGIN fails inside an open transaction, so this line proves that the failed migration left
  // none.
  await db.execute('BEGIN IMMEDIATE; COMMIT;')
})

test('a failing migration with a transaction of its own leaves foreign keys enforced', async () => {
  const sql = 'PRAGMA foreign_keys = OFF; BEGIN; CREATE TABLE half (id TEXT); INSERT INTO nowhere VALUES (1); COMMIT;'
  // The anchors show that the engine's error arrives unchanged, without the prefix 'Migration v6
  // failed' that the test above expects.
  await expect(migrate(db, [...SHELVES, { version: 6, sql }])).rejects.toThrow(/^no such table: nowhere$/)
  expect(await state()).toEqual({ version: 5, tables: ['notes', 'shelves'] })
  expect({ ...(await db.select('PRAGMA foreign_keys'))[0] }).toEqual({ foreign_keys: 1 })
})

test('a migration counts as applied if all its columns exist, but not if only some do', async () => {
  await migrate(db, SHELVES.slice(0, 1))
  await db.execute('ALTER TABLE shelves ADD COLUMN name TEXT')
  // `name` exists but `place` does not, so version 2 cannot count as applied. The failed script
  // leaves the version at 1.
  await expect(migrate(db, SHELVES)).rejects.toThrow('Migration v2 failed: duplicate column name: name')
  await db.execute('ALTER TABLE shelves ADD COLUMN place TEXT')
  // Now both columns exist: version 2 is recorded with a warning, and versions 4 and 5 run as
  // usual.
  await migrate(db, SHELVES)
  expect((await state()).version).toBe(5)
  expect(warnings).toEqual(['[migrate] v2 列已存在（重放场景），视为已应用: duplicate column name: name'])
})

test('a missing table is created again, unless a migration dropped it', async () => {
  await migrate(db, SHELVES)
  await db.execute('DROP TABLE notes')
  await migrate(db, SHELVES)
  // 'drafts' is missing too but is not reported, since its drop in version 5 is later than version
  // 4.
  expect(warnings).toEqual(['[migrate] v4 漂移自愈：补建表 notes'])
  expect((await state()).tables).toContain('notes')
})
