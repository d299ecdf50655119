// Tells which lines of a markdown text lie in fenced code, for code that reads the text line by line.

/** A fence may follow the marker of a list item. A fence of backticks has no other backtick on its line. */
export const FENCE_OPENING = /^[ \t]*(?:(?:[-*+]|\d+[.)])[ \t]+)?(`{3,}(?=[^`]*$)|~{3,})/
const FENCE_CLOSING = /^[ \t]*(`{3,}|~{3,})/

/**
 * Returns the backticks or tildes of the fence that is open after `line`; `open` are those of the fence that was open
 * before it. A fence closes at the first line that begins with at least as many of them, whatever follows.
 */
export function openFenceAfter(open: string | undefined, line: string): string | undefined {
  if (open === undefined) return FENCE_OPENING.exec(line)?.[1]
  return FENCE_CLOSING.exec(line)?.[1]?.startsWith(open) ? undefined : open
}
