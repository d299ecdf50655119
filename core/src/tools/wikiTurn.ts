// A change of the wiki by a tool, together with the reading before it, gets a turn of its own. Otherwise two calls could
// read the same page, and the second write would undo the first. The application also runs whole calls one after another,
// but goes on to the next when one hangs.

import { CALL_PATIENCE_MS } from '../localServer.ts'
import { serialQueue } from '../serialQueue.ts'

/** A job must not start another turn, which would wait for itself, and must not wait for the network. */
export const inWikiTurn = serialQueue(CALL_PATIENCE_MS)
