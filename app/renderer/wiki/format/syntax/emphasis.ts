// Where "*" and "~~" count as emphasis. Plain markdown wants white space outside a delimiter that has punctuation
// inside, so "**重点：**后文" would not be bold. Chinese has no such spaces: beside a CJK character the delimiter counts,
// as it does in the read-only view.

const CJK = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\u3001-\u303f\uff00-\uffef]`
const PUNCTUATION = String.raw`[\p{P}\p{S}]`
const WORD = String.raw`[^\s\p{P}\p{S}]`
const DELIMITER = '[*~]{1,4}'

const IS_CJK = new RegExp(CJK, 'u')
const IS_PUNCTUATION = new RegExp(PUNCTUATION, 'u')
const IS_WORD = new RegExp(WORD, 'u')

const PUNCTUATION_AT_CJK_DELIMITER = new RegExp(
  `(?![*~])(?=${PUNCTUATION})(?:${[
    `${CJK}(?=${DELIMITER}${WORD})`,
    `(?<=${WORD}${DELIMITER})${CJK}`,
    `.(?=${DELIMITER}(?=${WORD})${CJK})`,
    `(?<=(?=${WORD})${CJK}${DELIMITER}).`,
  ].join('|')})`,
  'gu',
)

export const EMPHASIS_SPELLINGS = {
  bold: { delimiter: '**', tag: 'strong' },
  italic: { delimiter: '*', tag: 'em' },
  strike: { delimiter: '~~', tag: 'del' },
} as const

export type EmphasisName = keyof typeof EMPHASIS_SPELLINGS

export function isEmphasisName(name: string): name is EmphasisName {
  return Object.hasOwn(EMPHASIS_SPELLINGS, name)
}

export function hasCjk(text: string): boolean {
  return IS_CJK.test(text)
}

/** The same text and length, with letters in place of the punctuation that would keep such a delimiter from counting. */
export function maskCjkPunctuation(text: string): string {
  return text.replace(PUNCTUATION_AT_CJK_DELIMITER, (punctuation) => 'a'.repeat(punctuation.length))
}

/**
 * True where delimiters around `inner` would be read as text, as in "**Note:**text". There the writer uses the HTML
 * tag, and only there the reader takes that tag for emphasis, so that all other HTML stays as it was written.
 */
export function needsTag(name: EmphasisName, before: string, inner: string, after: string): boolean {
  const sign = EMPHASIS_SPELLINGS[name].delimiter.charAt(0)
  if (before.endsWith(sign) || after.startsWith(sign)) return true
  const words = sign === '*' ? inner.replace(/^\*{1,2}|\*{1,2}$/g, '') : inner
  return blocksDelimiter(lastOf(before), firstOf(words)) || blocksDelimiter(firstOf(after), lastOf(words))
}

function blocksDelimiter(outside: string, inside: string): boolean {
  return IS_WORD.test(outside) && IS_PUNCTUATION.test(inside) && !hasCjk(outside + inside)
}

const firstOf = (text: string) => [...text.slice(0, 2)][0] ?? ''
const lastOf = (text: string) => [...text.slice(-2)].at(-1) ?? ''
