// The short ids by which the assistant names sources and feed items.

export const bookShortId = (bookId: string): string => `b_${bookId.slice(0, 6)}`

export const FEED_ITEM_SHORT_ID_LENGTH = 8

export const feedItemShortId = (itemId: string): string => itemId.slice(0, FEED_ITEM_SHORT_ID_LENGTH)
