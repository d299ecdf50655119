// Runs several statements of a queued job in one transaction: all of them or none.

import { type Executor, inTransaction } from '@quillmere/core/db/transaction.ts'
import { executor } from './index.ts'

/**
 * Runs `work` in a transaction. Call this inside a queued job, so that no other statement falls into the transaction.
 */
export async function transaction(work: (db: Executor) => Promise<void>): Promise<void> {
  const db = executor()
  await inTransaction(db, () => work(db))
}
