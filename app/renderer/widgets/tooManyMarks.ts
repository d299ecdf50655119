// The read-only view of markdown compares each unpaired mark of a text with all before it. On thousands of them it would
// spend many seconds, so such a text is drawn in another way.

const INLINE_MARK = /[*_~]+|\[/g
const MARKS_MAX = 1000

export function hasTooManyMarks(markdown: string): boolean {
  return (markdown.match(INLINE_MARK)?.length ?? 0) > MARKS_MAX
}
