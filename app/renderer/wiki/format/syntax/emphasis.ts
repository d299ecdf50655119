// The spellings of bold, italic and struck text. Delimiters are not always read as such, as in "**Note:**text". There
// the writer uses the HTML tag, and only there the reader takes that tag for emphasis, so that all other HTML stays as
// it was written.

import { plainInlineTokens } from './lexer.ts'

/** The delimiter and the tag of each mark. The tag is also the parser's name for the token. */
export const EMPHASIS_SPELLINGS = {
  bold: { delimiter: '**', tag: 'strong' },
  italic: { delimiter: '*', tag: 'em' },
  strike: { delimiter: '~~', tag: 'del' },
} as const

export type EmphasisName = keyof typeof EMPHASIS_SPELLINGS

const ENDS_WITH_EMPHASIS = /(?:[*~]|<\/(?:strong|em|del)>)$/
const PLAIN_WORDS = /^[\p{L}\p{N}](?:[^*~`<[\\$]*[\p{L}\p{N}])?$/u

export function isEmphasisName(name: string): name is EmphasisName {
  return Object.hasOwn(EMPHASIS_SPELLINGS, name)
}

/** Returns whether the mark must be written as a tag between these texts, which are all markdown. */
export function needsTag(name: EmphasisName, before: string, inner: string, after: string): boolean {
  if (ENDS_WITH_EMPHASIS.test(before.slice(-9)) || /^[*~]/.test(after)) return true
  if (PLAIN_WORDS.test(inner)) return false
  const { delimiter, tag } = EMPHASIS_SPELLINGS[name]
  const raw = delimiter + inner + delimiter
  const tokens = plainInlineTokens(before.slice(-1) + raw + after.slice(0, 2))
  return !tokens.some((token) => token.type === tag && token.raw === raw)
}
