// Runs several statements in one transaction: all of them or none.

import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import type { Executor } from '@quillmere/core/db/transaction.ts'
import { transaction } from './transaction.ts'

/** Runs the statements. Call this inside a queued job, so that no other statement falls into the transaction. */
export async function executeBatch(statements: readonly BatchStatement[]): Promise<void> {
  await transaction(async (db) => {
    for (const [index, statement] of statements.entries()) await runStatement(db, statement, index + 1)
  })
}

async function runStatement(db: Executor, statement: BatchStatement, position: number): Promise<void> {
  const { sql, params, expected_rows: expected } = statement
  if (!params.every(isPlainValue)) {
    throw new Error(`第 ${position} 条语句：参数只支持 null / 数字 / 字符串，数组与对象请先序列化成字符串`)
  }
  const { rowsAffected } = await db.execute(sql, params).catch((error: Error) => {
    throw new Error(`第 ${position} 条语句失败：${error.message}`, { cause: error })
  })
  if (expected !== null && expected !== undefined && rowsAffected !== expected) {
    throw new Error(`第 ${position} 条语句 CAS 未命中：预期影响 ${expected} 行，实际影响 ${rowsAffected} 行`)
  }
}

function isPlainValue(value: unknown): boolean {
  return value === null || value === undefined || ['number', 'bigint', 'string', 'boolean'].includes(typeof value)
}
