// The limits of `browse_topics`, which its description also tells the model.

/** With more topics, the list of all of them gives names only. */
export const TOPIC_LIST_FULL = 30
/** With more sources, a topic lists them without excerpts and times. */
export const SOURCE_LIST_FULL = 30
/** The most rows in one list. */
export const LIST_LIMIT = 100

export const SEARCH_LIMIT = 20

export const RAW_DEFAULT_CHARS = 20_000
export const RAW_MAX_CHARS = 50_000
/**
 * A text of more characters does not fit into a conversation. The runtime then shortens what was read first to its
 * opening.
 */
export const CONVERSATION_CHARS = 300_000

export const DEFAULT_HOPS = 1
export const MAX_HOPS = 2
/** The most nodes in one map, the centre included. */
export const NEIGHBOR_LIMIT = 50
