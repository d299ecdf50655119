// The first sentence of a page as plain text, by which the model and the user recognise it.

import { parseWikiLinkInner } from '../wiki/wikiLinks.ts'
import { BLOCK_ID_TAIL, wikiLinkRegExp } from '../wikiMarkup.ts'

/** The most characters of the sentence, counted as code points. */
export const SENTENCE_MAX = 40

const HEADING = /^\s*#{1,6}\s/
const LINE_MARKER = /^\s*(?:>\s*|[-*+](?:\s+|$)(?:\[[ xX]\]\s+)?|\d+[.)](?:\s+|$))/
const WITHOUT_WORDS = /^(?:[-*_]{3,}|`{3,}.*|~{3,}.*|\$\$|)$/
const LINK = new RegExp(`!?${wikiLinkRegExp().source}`, 'g')
const SENTENCE = /^.*?(?:[。！？!?]|\.(?=\s|$))/

export function firstSentence(body: string): string {
  const text = body
    .split(/\r?\n/)
    .map((line) => line.replace(BLOCK_ID_TAIL, ''))
    .filter((line) => !HEADING.test(line))
    .map((line) => line.replace(LINE_MARKER, '').trim())
    .filter((line) => !WITHOUT_WORDS.test(line))
    .join(' ')
    .replace(LINK, (_link, inner: string) => linkLabel(inner))
    .replace(/[*_`~]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  const sentence = [...(SENTENCE.exec(text)?.[0] ?? text)]
  return sentence.slice(0, SENTENCE_MAX).join('') + (sentence.length > SENTENCE_MAX ? '…' : '')
}

function linkLabel(inner: string): string {
  const { target, alias } = parseWikiLinkInner(inner)
  return alias || target.replace(/^book:/i, '')
}
