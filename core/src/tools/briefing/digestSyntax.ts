// Splits a briefing's body into the parts that are checked: sections, paragraphs, links and fixed phrases. A model that
// repeats a hostile article may send anything, so every pattern here reads its text in linear time.

import type { UiLanguage } from '../../language.ts'
import { openFenceAfter } from '../../wiki/codeFences.ts'
import { LIST_MARKER, WIKI_LINK_INNER, wikiLinkRegExp } from '../../wikiMarkup.ts'

const THEMATIC_BREAK = /^[ \t]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/
const HEADING = /^ {0,3}(#{1,6})[ \t](.*)/s
const LINK = `\\[\\[${WIKI_LINK_INNER}\\]\\]`

/** Matches the reason why an entry is worth a look, in either language. */
export const REASON = new RegExp(
  [
    `（[ \\t]*(?:多个源都在说|与\\s*${LINK}\\s*相邻|知识库里还没有)[ \\t]*）`,
    `\\([ \\t]*(?:[Cc]overed by several feeds|[Rr]elated to\\s*${LINK}|[Nn]ot in your wiki yet)[ \\t]*\\)`,
  ].join('|'),
  'g',
)

/**
 * The phrases that report a conflict. Group 1: the text between the quotes. `quotedTitle` parses it, since a pattern
 * for that would backtrack.
 */
const CONFLICTS: ReadonlyArray<[UiLanguage, RegExp]> = [
  ['zh', /与《([^《》]*)》\s*说法不同/g],
  ['en', /[Dd]iffers from\s+["“]([^"“”]*)["”]/g],
]

/** A paragraph or a list item. Lines are counted from 1. */
export interface Unit {
  text: string
  list: boolean
  line: number
}

export interface Section {
  /** The text of the section's heading; null for the opening. */
  heading: string | null
  line: number
  units: Unit[]
}

export interface Heading {
  level: number
  title: string
  line: number
}

export interface Span {
  from: number
  to: number
}

export interface Link extends Span {
  /** The text between the link's brackets. */
  inner: string
}

export interface Citation extends Span {
  /** The start of an item's id, in lower case. May be empty. */
  ref: string
}

export interface Conflict extends Span {
  lang: UiLanguage
  title: string
}

/**
 * Returns the sections, of which the first is the opening. `strayHeadings` are headings of other levels than 2, which
 * start no section.
 */
export function splitSections(text: string): { sections: Section[]; strayHeadings: Heading[] } {
  let section: Section = { heading: null, line: 1, units: [] }
  const sections = [section]
  const strayHeadings: Heading[] = []
  let unit: Unit | null = null
  let openFence: string | undefined

  for (const [at, lineText] of text.split('\n').entries()) {
    const line = at + 1
    const isFenced = openFence !== undefined
    // The fence counts as three signs long, so that a shorter one closes a longer one.
    openFence = openFenceAfter(openFence, lineText)?.slice(0, 3)
    const heading = isFenced ? null : readHeading(lineText)
    const list = !isFenced && LIST_MARKER.test(lineText)

    if (heading?.level === 2) {
      section = { heading: heading.title, line, units: [] }
      sections.push(section)
    } else if (heading) strayHeadings.push({ ...heading, line })

    if (heading || (!isFenced && (!lineText.trim() || THEMATIC_BREAK.test(lineText)))) unit = null
    else if (unit && !list) unit.text += `\n${lineText}`
    else {
      unit = { text: lineText, list, line }
      section.units.push(unit)
    }
  }
  return { sections, strayHeadings }
}

/** Reads a heading line. Hashes at its end are removed only after a blank: "C#" is a name. */
export function readHeading(line: string): Omit<Heading, 'line'> | null {
  const [, hashes, rest = ''] = HEADING.exec(line) ?? []
  if (!hashes) return null
  const title = rest.trim().replace(/(?:^|[ \t])#+$/, '')
  return { level: hashes.length, title: title.trim() }
}

export function linksOf(text: string): Link[] {
  return [...text.matchAll(wikiLinkRegExp())].map((match) => ({ ...spanOf(match), inner: match[1] ?? '' }))
}

/** Returns the reference of a link that cites a feed item; null for any other link. */
export function feedRefOf(inner: string): string | null {
  return /^\s*feed:([^|]*)/i.exec(inner)?.[1]?.trim().toLowerCase() ?? null
}

export function citationsOf(text: string): Citation[] {
  return linksOf(text).flatMap(({ inner, ...span }) => {
    const ref = feedRefOf(inner)
    return ref === null ? [] : { ...span, ref }
  })
}

/** Returns each reference once, in order of first appearance, without empty ones. */
export function feedRefsOf(markdown: string): string[] {
  return [...new Set(citationsOf(markdown).map(({ ref }) => ref))].filter(Boolean)
}

export function withoutCitations(text: string): string {
  return text.replace(wikiLinkRegExp(), (link, inner: string) => (feedRefOf(inner) === null ? link : ''))
}

/** Returns the phrases of both languages that say "this item disagrees with that summary", in the order of the text. */
export function conflictsOf(markdown: string): Conflict[] {
  return CONFLICTS.flatMap(([lang, pattern]) =>
    [...markdown.matchAll(pattern)].flatMap((match) => {
      const title = quotedTitle(match[1] ?? '')
      return title ? { ...spanOf(match), lang, title } : []
    }),
  ).sort((a, b) => a.from - b.from)
}

/**
 * Returns the title, which may be written as a link with an alias, or an empty text if the quotes contain something
 * else.
 */
function quotedTitle(quoted: string): string {
  const [title = ''] = quoted
    .trim()
    .replace(/^\[\[|\]\]$/g, '')
    .split('|')
  return /[[\]]/.test(title) ? '' : title.trim()
}

function spanOf(match: RegExpExecArray): Span {
  return { from: match.index, to: match.index + match[0].length }
}

export function lineAt(text: string, offset: number): number {
  let line = 1
  for (let at = text.indexOf('\n'); at >= 0 && at < offset; at = text.indexOf('\n', at + 1)) line++
  return line
}
