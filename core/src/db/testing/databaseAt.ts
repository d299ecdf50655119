// For tests: a real database of the newest schema, or as it stood at an older version, to be brought forward.

import type { DbConnection, Row } from '../connection.ts'
import { migrate } from '../migrate.ts'
import { latestSchemaVersion, MIGRATIONS } from '../migrations.ts'
import { openNodeSqlite } from '../node.ts'

export interface TestDatabase {
  readonly connection: DbConnection
  insert(table: string, rows: readonly Row[]): Promise<void>
  /** Returns all rows of a table, in the order of its first columns. */
  rows(table: string): Promise<Row[]>
  migrateTo(version: number): Promise<void>
}

export function newestDatabase(path?: string): Promise<TestDatabase> {
  return databaseAt(latestSchemaVersion(), path)
}

export async function databaseAt(version: number, path = ':memory:'): Promise<TestDatabase> {
  const connection = openNodeSqlite(path)
  const database: TestDatabase = {
    connection,
    async insert(table, rows) {
      for (const row of rows) {
        const columns = Object.keys(row)
        const values = columns.map(() => '?').join(', ')
        await connection.execute(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${values})`, Object.values(row))
      }
    },
    async rows(table) {
      const columns = await connection.select(`PRAGMA table_info(${table})`)
      const order = columns.length > 1 ? '1, 2' : '1'
      const rows = await connection.select(`SELECT * FROM ${table} ORDER BY ${order}`)
      return rows.map((row) => ({ ...row }))
    },
    migrateTo: (target) =>
      migrate(
        connection,
        MIGRATIONS.filter((migration) => migration.version <= target),
      ),
  }
  await database.migrateTo(version)
  return database
}
