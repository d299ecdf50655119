// The read-only view of markdown compares each unpaired mark of a text with all before it, and reads each level of quotes
// and lists anew. On thousands of them it would spend many seconds or fail, so a block like that is drawn in another way.

const MARK = /[*_~]+|\$+|:{3,}|\[/g
const MARKS_MAX = 1000
/** Longer blocks can take seconds, whatever stands in them. */
const BLOCK_LENGTH_MAX = 20_000
const QUOTE_OR_ITEM = String.raw`(?:>|(?:[*+-]|\d{1,9}[.)])[ \t])`
const DEEP_NESTING = new RegExp(String.raw`^(?:(?:[ \t]*${QUOTE_OR_ITEM}){50}|[ \t]{100,}${QUOTE_OR_ITEM})`, 'm')

export function isHeavyMarkdown(markdown: string): boolean {
  const isPast = (mark: RegExp) => (markdown.match(mark)?.length ?? 0) > MARKS_MAX
  return markdown.length > BLOCK_LENGTH_MAX || isPast(MARK) || isPast(/\]/g) || isNestedTooDeep(markdown)
}

export function isNestedTooDeep(markdown: string): boolean {
  return DEEP_NESTING.test(markdown)
}
