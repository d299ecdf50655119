// Several statements as one: all of them, or none.

import { type Executor, executor } from './index.ts'

/** For use inside a queued job, so that no other statement falls into the transaction. */
export async function transaction(work: (db: Executor) => Promise<void>): Promise<void> {
  const db = executor()
  await db.execute('BEGIN IMMEDIATE')
  try {
    await work(db)
    await db.execute('COMMIT')
  } catch (error) {
    await db.execute('ROLLBACK').catch(() => {}) // the engine may have rolled back by itself; the first error counts
    throw error
  }
}
