// Tells code from sentences, since many sites show both with fixed lines.

/** A line at the edge that ends as a sentence does, and is no comment. */
const SENTENCE_END = /^(?![\s#/*'"%;-]).*(?:[\p{L}\d)”’"][.!?]|[。！？，：；])$/mu

export function isProse(text: string): boolean {
  return SENTENCE_END.test(text)
}

/** Returns whether preformatted text is lines of code. A line alone belongs to the sentence that it is pasted into. */
export function isCodeLines(text: string): boolean {
  return text.trim().includes('\n') && !isProse(text)
}
