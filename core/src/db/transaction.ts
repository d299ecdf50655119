// Runs several statements in one transaction: all of them or none.

import type { DbConnection } from './connection.ts'

export type Executor = Pick<DbConnection, 'execute' | 'select'>

/** The caller must prevent other statements on this connection until the transaction ends. */
export async function inTransaction<T>(db: Executor, work: () => Promise<T>): Promise<T> {
  await db.execute('BEGIN IMMEDIATE')
  try {
    const result = await work()
    await db.execute('COMMIT')
    return result
  } catch (error) {
    await db.execute('ROLLBACK').catch(() => {}) // the engine may have rolled back by itself; the first error counts
    throw error
  }
}
