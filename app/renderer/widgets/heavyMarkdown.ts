// The read-only view of markdown compares each unpaired mark of a text with all before it, and reads each level of quotes
// and lists anew. On thousands of them it would spend many seconds or fail, so such a text is drawn in another way.

const INLINE_MARK = /[*_~]+|\[/g
const MARKS_MAX = 1000
const QUOTE_OR_ITEM = String.raw`(?:>|(?:[*+-]|\d{1,9}[.)])[ \t])`
const DEEP_NESTING = new RegExp(String.raw`^(?:(?:[ \t]*${QUOTE_OR_ITEM}){50}|[ \t]{100,}${QUOTE_OR_ITEM})`, 'm')

export function hasTooManyMarks(markdown: string): boolean {
  const isPast = (mark: RegExp) => (markdown.match(mark)?.length ?? 0) > MARKS_MAX
  return isPast(INLINE_MARK) || isPast(/\]/g) || isNestedTooDeep(markdown)
}

export function isNestedTooDeep(markdown: string): boolean {
  return DEEP_NESTING.test(markdown)
}
