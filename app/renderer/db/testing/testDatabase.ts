// For tests: a real database of the newest schema, made by the code that makes every test's database.

import type { DbConnection, Row } from '@quillmere/core/db/connection.ts'

export interface TestDatabase {
  connection: DbConnection
  insert(table: string, rows: Row[]): Promise<void>
  rows(table: string): Promise<Row[]>
}

// The module's name is a variable, so that Node's types stay out of the interface's.
const databaseModule = '@quillmere/core/db/testing/databaseAt.ts'

export async function openTestDatabase(): Promise<TestDatabase> {
  const { newestDatabase } = await import(databaseModule)
  return newestDatabase()
}
