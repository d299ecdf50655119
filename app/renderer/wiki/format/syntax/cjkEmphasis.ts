// Decides where "*" and "~~" count as emphasis. Plain markdown wants white space outside a delimiter that has
// punctuation inside, so "**重点：**后文" would not be bold. Chinese has no such spaces: beside a CJK character the
// delimiter counts, as it does in the read-only view.

import { CJK } from '@quillmere/core/cjk.ts'

const DELIMITER = '[*~]{1,5}'

const IS_CJK = new RegExp(CJK, 'u')

/** Punctuation on either side of a delimiter that has a CJK character on either side. */
const PUNCTUATION_AT_CJK_DELIMITER = new RegExp(
  String.raw`(?![*~])(?=[\p{P}\p{S}])(?:${[
    `${CJK}(?=${DELIMITER})`,
    `(?<=${DELIMITER})${CJK}`,
    `.(?=${DELIMITER}${CJK})`,
    `(?<=${CJK}${DELIMITER}).`,
  ].join('|')})`,
  'gu',
)

export function hasCjk(text: string): boolean {
  return IS_CJK.test(text)
}

/**
 * Puts letters in place of the punctuation that would keep a delimiter beside a CJK character from counting. The length
 * stays the same.
 */
export function maskCjkPunctuation(text: string): string {
  return text.replace(PUNCTUATION_AT_CJK_DELIMITER, (punctuation) => 'a'.repeat(punctuation.length))
}
