// A change by a tool, together with the reading before it, gets a turn of its own. Otherwise two calls could read the
// same page, and the second write would undo the first. The turns follow the order of the calls: "move these pages out
// of Lakes" has moved them before "delete Lakes" begins.

import { serialQueue } from '../serialQueue.ts'

/**
 * A call takes its turn as soon as it knows the language, so that none overtakes another. A job must not start another
 * turn, which would wait for itself, and must not wait for the network, since that would hold up all other calls.
 */
export const inTurn = serialQueue()
