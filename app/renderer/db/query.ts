// Runs statements on the database. In a plain browser page, which has none, reads find nothing and writes do nothing.

import type { BatchStatement, ExecuteResult, Row } from '@quillmere/core/db/connection.ts'
import { isDesktop } from '../platform/index.ts'
import { executeBatchAtomic, getDb } from './index.ts'

export async function select<R = Row>(sql: string, params?: readonly unknown[]): Promise<R[]> {
  return isDesktop() ? (await getDb()).select<R>(sql, params) : []
}

export async function execute(sql: string, params?: readonly unknown[]): Promise<ExecuteResult> {
  return isDesktop() ? (await getDb()).execute(sql, params) : { rowsAffected: 0, lastInsertId: 0 }
}

/** Runs all statements, or none. */
export async function executeAll(statements: readonly BatchStatement[]): Promise<void> {
  if (!isDesktop()) return
  await getDb()
  await executeBatchAtomic(statements)
}
