// The names under which the assistant speaks of sources.

export const bookShortId = (bookId: string): string => `b_${bookId.slice(0, 6)}`
