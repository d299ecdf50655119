// The main process's one database connection, and the one queue through which every statement reaches it.

import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import type { DbConnection, ExecuteResult, Row } from '@quillmere/core/db/connection.ts'
import { openNodeSqlite } from '@quillmere/core/db/node.ts'
import type { Executor } from '@quillmere/core/db/transaction.ts'
import { dbPath } from '@quillmere/core/paths.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { rewritePlaceholders } from './placeholders.ts'

let connection: DbConnection | null = null

/** Opens the database on the first call. Later calls return the same connection. */
export function openDb(dataDir?: string): DbConnection {
  if (!connection) {
    const path = dbPath(dataDir)
    mkdirSync(dirname(path), { recursive: true })
    connection = openNodeSqlite(path)
  }
  return connection
}

export function closeDb(): void {
  connection?.close()
  connection = null
}

export function getDb(): DbConnection {
  if (!connection) throw new Error('Database not loaded')
  return connection
}

/** Runs the job when all earlier ones have ended. Nothing else uses the connection until it is done. */
export const enqueue = serialQueue()

/** Returns the connection for use inside a queued job. */
export function executor(): Executor {
  const db = getDb()
  return {
    execute: (sql, params) => db.execute(rewritePlaceholders(sql), params),
    select: (sql, params) => db.select(rewritePlaceholders(sql), params),
  }
}

export function dbExecute(sql: string, params?: readonly unknown[]): Promise<ExecuteResult> {
  return enqueue(() => executor().execute(sql, params))
}

export function dbSelect<R = Row>(sql: string, params?: readonly unknown[]): Promise<R[]> {
  return enqueue(() => executor().select<R>(sql, params))
}
