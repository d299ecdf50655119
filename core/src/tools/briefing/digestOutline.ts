// Summarises a briefing: its opening, and the heading and first sentence of each section.

import { wikiLinkRegExp } from '../../wikiMarkup.ts'
import { firstSentence } from '../firstSentence.ts'
import { readHeading } from './digestSyntax.ts'

const FEED_CITATION = /\[\[feed:[^\]]*\]\]/gi
const BOOK_REFERENCE = /\[\[book:[^\]]*\]\]/gi

export interface DigestOutline {
  summary: string
  sections: Array<{ heading: string; first: string }>
}

/**
 * Lines before the first level-2 heading with a title form the opening, and later lines go to the
 * section begun last. Headings of other levels stay among these lines.
 */
export function digestOutline(body: string): DigestOutline {
  const opening: string[] = []
  const sections: Array<{ heading: string; lines: string[] }> = []
  for (const line of body.split(/\r?\n/)) {
    const heading = readHeading(line)
    if (heading?.level === 2 && heading.title) sections.push({ heading: heading.title, lines: [] })
    else (sections.at(-1)?.lines ?? opening).push(line)
  }
  return {
    summary: digestPlainText(opening.filter((line) => !/^#\s/.test(line)).join('\n')),
    sections: sections.map(({ heading, lines }) => ({
      heading,
      first: firstSentence(lines.join('\n').replace(FEED_CITATION, '')),
    })),
  }
}

/**
 * The order matters: feed and book links go first, before the general link pattern would turn them
 * into text, and list markers are removed while line starts still exist. For a link without an
 * alias `indexOf` gives -1, so the slice starts at 0 and keeps the whole name.
 */
export function digestPlainText(markdown: string): string {
  return markdown
    .replace(FEED_CITATION, '')
    .replace(BOOK_REFERENCE, '')
    .replace(wikiLinkRegExp(), (_link, inner: string) => inner.slice(inner.indexOf('|') + 1))
    .replace(/^[ \t]*(?:[-*+]|\d+[.)])(?:[ \t]+|$)/gm, '')
    .replace(/[*_`~]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}
