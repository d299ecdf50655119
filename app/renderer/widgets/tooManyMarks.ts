// Markdown parsers compare each unpaired mark with all the others in its paragraph. A text far beyond real pages would
// take them minutes, so it is shown as its source.

const MARK = /[*_~$[]+/g
/** A glossary of 3000 items with bold words and links stays below it. */
const MARKS_MAX = 10_000

/** Returns whether one paragraph, list or table of the text has more marks than any real page. */
export function hasTooManyMarks(markdown: string): boolean {
  return markdown.split(/\n\s*\n/).some((block) => (block.match(MARK)?.length ?? 0) > MARKS_MAX)
}
