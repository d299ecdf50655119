// Masks the parts of a paragraph in which a "*", "_" or "~" ends no emphasis: links, code, tags, formulas and escaped
// signs. The parser would do most of this itself, but copies the whole paragraph for each part, which takes minutes where
// there are tens of thousands.

import { INLINE_MATH } from '@quillmere/core/wiki/math.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'
import { Lexer } from 'marked'

/** A backslash and the sign that it escapes. */
const ESCAPED = /\\[\p{P}\p{S}]/gu
/** In code a backslash escapes nothing: "`C:\`" ends there, and what is bold behind it stays bold. */
const ESCAPED_BEHIND_CODE = /\\(?!`)[\p{P}\p{S}]/gu
const ESCAPED_OR_CODE = /\\[\p{P}\p{S}]|`/gu
const LINK_OR_FORMULA = new RegExp(`${wikiLinkRegExp().source}|${INLINE_MATH.source}`, 'g')

/**
 * `labels` are those of the page's link definitions. The result has the length of the text. A text without "*", "_" and "~"
 * is returned as it is.
 */
export function maskedText(text: string, labels: ReadonlySet<string>): string {
  if (!/[*_~]/.test(text)) return text
  const { reflinkSearch, blockSkip } = Lexer.rules.inline.gfm
  const isDefined = (link: string) => labels.has(link.slice(link.lastIndexOf('[') + 1, -1))
  const linked =
    labels.size === 0 ? text : text.replace(reflinkSearch, (link) => (isDefined(link) ? masked(link) : link))
  return maskEscapes(linked).replace(blockSkip, masked).replace(LINK_OR_FORMULA, masked)
}

function maskEscapes(text: string): string {
  if (!text.includes('\\')) return text
  const code = text.matchAll(ESCAPED_OR_CODE).find(([found]) => found === '`')?.index ?? text.length
  const plus = (escaped: string) => '+'.repeat(escaped.length)
  return text.slice(0, code).replace(ESCAPED, plus) + text.slice(code).replace(ESCAPED_BEHIND_CODE, plus)
}

function masked(part: string): string {
  return `[${'a'.repeat(part.length - 2)}]`
}
