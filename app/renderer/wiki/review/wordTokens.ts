// Cuts a text into words. Each Han character counts as a word, since Chinese has no blanks between them.

/** The letters that make one word together, as in a pattern's brackets. */
export const WORD_LETTERS = '\\w\\u00C0-\\u024F'

const TOKEN = new RegExp(`[${WORD_LETTERS}]+|\\s+|.`, 'gsu')

/** The tokens, joined together, give the very same text. */
export function wordTokens(text: string): string[] {
  return text.match(TOKEN) ?? []
}
