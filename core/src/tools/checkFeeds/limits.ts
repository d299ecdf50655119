// The limits for the answers of `check_feeds`, which its description also tells the model.

/** The longest list in full rows, and the size of a page. */
export const LIST_FULL = 30
/** The longest list in compact rows; a longer one is only counted. */
export const LIST_COMPACT = 100
/** The most items that one call reads. */
export const LIST_CAP = 2000

/** The most titles beside a feed's count, and in a whole answer. */
export const LATEST_PER_FEED = 3
export const LATEST_TOTAL = 60

export const REFRESH_TIMEOUT_MS = 10_000

export const BODY_DEFAULT_CHARS = 8000
export const BODY_MAX_CHARS = 20_000
export const PAST_DIGEST_LIMIT = 30
