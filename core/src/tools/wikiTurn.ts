// Tool calls run in parallel, but a change of the wiki, together with the reading before it, gets a turn of its own.
// Otherwise two calls could read the same page, and the second write would undo the first.

import { serialQueue } from '../serialQueue.ts'

/** A job must not start another turn, which would wait for itself, and must not wait for the network. */
export const inWikiTurn = serialQueue()
