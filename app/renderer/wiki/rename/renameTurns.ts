// Renames take turns. While one runs, its page has two names: whoever looks a page up, or writes one that was looked up
// before, waits until it has ended.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { awaitedByEnding } from '../../platform/ending.ts'

const inTurn = serialQueue()
const running = new Set<Promise<unknown>>()

/**
 * Runs renames one after another: of two at once, one would rewrite the old file of the other, which then could not be
 * deleted.
 */
export async function renameInTurn(rename: () => Promise<void>): Promise<void> {
  const renaming = inTurn(rename)
  running.add(renaming)
  await awaitedByEnding(renaming).finally(() => running.delete(renaming))
}

/** Resolves when no rename is running. A rename must not call this: it would wait for itself. */
export async function renamesEnded(): Promise<void> {
  while (running.size > 0) await Promise.allSettled(running)
}
