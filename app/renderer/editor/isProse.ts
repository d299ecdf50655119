// Tells sentences from code, since many sites show both with fixed lines.

/** A line at the edge that ends as a sentence does, and is no comment. */
const SENTENCE_END = /^(?![\s#/*'"%;-]).*(?:[\p{L}\d)”’"][.!?]|[。！？，：；])$/mu

export function isProse(text: string): boolean {
  return SENTENCE_END.test(text)
}
