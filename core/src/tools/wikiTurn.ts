// Tool calls run side by side, but their changes of the wiki take turns, each with the reading that it rests on.
// Otherwise two calls read the same page, and the second write undoes the first.

import { serialQueue } from '../serialQueue.ts'

/** A job must not ask for another turn, which would wait for its own, nor wait for the network. */
export const inWikiTurn = serialQueue()
