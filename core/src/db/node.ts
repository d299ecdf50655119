// Connections on the real engine, for the main process and the assistant host.

import { statSync } from 'node:fs'
import { constants, DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { dbPath } from '../paths.ts'
import type { DbConnection, ExecuteResult, Row } from './connection.ts'
import { isDamage, libraryDamaged } from './damage.ts'
import { migrate } from './migrate.ts'
import { latestSchemaVersion } from './migrations.ts'

const BUSY_TIMEOUT_MS = 5000
/** The engine's code when the disk has no room for the index of its log. Its message is only "disk I/O error". */
const NO_ROOM_FOR_INDEX = 4874

/** Converts any value that a caller may pass as a parameter into one that the engine accepts. */
export function toBindable(value: unknown): SQLInputValue {
  if (value === null || value === undefined) return null
  switch (typeof value) {
    case 'boolean':
      return value ? 1 : 0
    case 'number':
    case 'bigint':
    case 'string':
      return value
    case 'object':
      if (value instanceof Uint8Array) return value
      if (value instanceof ArrayBuffer) return new Uint8Array(value)
      return JSON.stringify(value) ?? null
    default:
      return String(value)
  }
}

/** Opens the file, or creates it. Throws the engine's error, or `libraryDamaged` for a damaged file. */
export function openNodeSqlite(path: string): DbConnection {
  // The engine would treat this as a new library and delete the log, which may hold the last remains of the old one.
  if (sizeOf(path) === 0 && (sizeOf(`${path}-wal`) ?? 0) > 0) throw libraryDamaged(path)
  function explained(cause: unknown): unknown {
    if (isDamage(cause)) return libraryDamaged(path, cause)
    const isFull = (cause as { errcode?: unknown } | null)?.errcode === NO_ROOM_FOR_INDEX
    return isFull ? new Error('database or disk is full', { cause }) : cause
  }
  const db = new DatabaseSync(path)
  try {
    // The waiting time comes first, since the next statements may already have to wait for another process.
    db.exec(`PRAGMA busy_timeout = ${BUSY_TIMEOUT_MS}`)
    db.exec('PRAGMA foreign_keys = ON')
    if (path !== ':memory:') db.exec('PRAGMA journal_mode = WAL')
    // Deleted text, such as a key that has moved to the key ring, must not stay readable in the file.
    db.exec('PRAGMA secure_delete = FAST')
  } catch (error) {
    db.close()
    throw explained(error)
  }
  // ATTACH, which VACUUM INTO uses too, would let a statement write a file anywhere.
  db.setAuthorizer((action, file) =>
    action === constants.SQLITE_ATTACH && file !== '' ? constants.SQLITE_DENY : constants.SQLITE_OK,
  )

  function attempt<T>(work: () => T): T {
    try {
      return work()
    } catch (error) {
      throw explained(error)
    }
  }

  const counters = db.prepare('SELECT changes() AS rowsAffected, last_insert_rowid() AS lastInsertId')
  const enforcement = db.prepare('PRAGMA foreign_keys')

  function runScript(sql: string): ExecuteResult {
    const wasInTransaction = db.isTransaction
    const enforced = enforcement.get()?.foreign_keys === 1
    try {
      db.exec(sql)
    } catch (error) {
      // An open transaction is rolled back: otherwise the next job would run inside it, or without foreign keys.
      if (db.isTransaction && !wasInTransaction) db.exec('ROLLBACK')
      if (enforced) db.exec('PRAGMA foreign_keys = ON')
      throw error
    }
    return { ...(counters.get() as unknown as ExecuteResult) }
  }

  return {
    async execute(sql, params = []) {
      if (params.length === 0) return attempt(() => runScript(sql))
      const { changes, lastInsertRowid } = attempt(() => prepareOne(db, sql).run(...params.map(toEngineValue)))
      return { rowsAffected: Number(changes), lastInsertId: Number(lastInsertRowid) }
    },
    async select<R = Row>(sql: string, params: readonly unknown[] = []) {
      return attempt(() => prepareOne(db, sql).all(...params.map(toEngineValue))) as R[]
    },
    close: () => db.close(),
  }
}

function sizeOf(path: string): number | undefined {
  return statSync(path, { throwIfNoEntry: false })?.size
}

/** The engine binds every number as a float, which a text column would keep as "5.0". */
function toEngineValue(value: unknown): SQLInputValue {
  const bindable = toBindable(value)
  return typeof bindable === 'number' && Number.isSafeInteger(bindable) ? BigInt(bindable) : bindable
}

/** Refuses a text with several statements, of which the engine would silently run only the first. */
function prepareOne(db: DatabaseSync, sql: string): StatementSync {
  const statement = db.prepare(sql)
  const rest = sql.slice(statement.sourceSQL.length).replace(/--[^\n]*|\/\*[\s\S]*?\*\//g, '')
  if (/[^\s;]/.test(rest)) throw new Error('Only one statement can run with parameters or return rows')
  return statement
}

/** Opens the application's database for a separate process. Migrates it unless `migrate` is false. */
export async function openAppDb(dataDir?: string, options: { migrate?: boolean } = {}): Promise<DbConnection> {
  const db = openNodeSqlite(dbPath(dataDir))
  const current = await storedVersion(db)
  const latest = latestSchemaVersion()
  if (current > latest) {
    console.warn(
      `[core/db] 库的 schema 版本 v${current} 高于本进程认识的 v${latest}，跳过迁移、只读式沿用（请升级 core）`,
    )
    return db
  }
  if (options.migrate === false) {
    if (current !== latest) {
      console.warn(`[core/db] 库的 schema 版本 v${current} 与本进程认识的 v${latest} 不一致，按约定不迁移，原样沿用`)
    }
    return db
  }
  try {
    await migrate(db)
  } catch (error) {
    db.close()
    throw error
  }
  return db
}

async function storedVersion(db: DbConnection): Promise<number> {
  try {
    const [row] = await db.select<{ version: number }>('SELECT version FROM schema_version LIMIT 1')
    return row?.version ?? 0
  } catch {
    return 0 // a new file has no such table yet
  }
}
