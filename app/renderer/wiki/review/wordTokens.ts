// Cuts a text into words. Each Han character counts as a word, since Chinese has no blanks between them.

/** The tokens, joined together, give the very same text. */
export function wordTokens(text: string): string[] {
  return text.match(/[\w\u00C0-\u024F]+|\s+|./gsu) ?? []
}
