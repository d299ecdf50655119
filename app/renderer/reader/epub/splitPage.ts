// Divides a long chapter into parts. Some chapters hold a whole dictionary, and laying out megabytes of text takes
// seconds, so one part is laid out at a time; the others stay in the document, hidden.

/** The length of a part: about a hundred screens, laid out in a moment. Hardly any real chapter is longer. */
const PART_CHARS = 150_000

/**
 * Returns the parts as lists of elements. A chapter is divided only between elements, so a single text of any length
 * stays whole. A short chapter is one part: its body.
 */
export function splitPage(body: Element): Element[][] {
  const parts: Element[][] = []
  let room = 0
  function visit(element: Element): void {
    const { length } = element.textContent
    if (length > PART_CHARS && element.childElementCount > 0) {
      for (const child of element.children) visit(child)
      return
    }
    if (length > room || parts.length === 0) {
      parts.push([])
      room = PART_CHARS
    }
    parts.at(-1)?.push(element)
    room -= length
  }
  visit(body)
  return parts
}
