// Reads the topic-intro file, which has one list line for each topic, among other text of the user's.
//
// In "[[C# basics]]" the "#" may begin an anchor or belong to the title. The titles of the wiki's pages decide: the
// longest part that is a page's title counts.

import { WIKI_LINK_INNER } from '../wikiMarkup.ts'
import { openFenceAfter } from './codeFences.ts'
import { percentDecoded } from './wikiLinks.ts'

const INTRO_LINE = new RegExp(String.raw`^[ \t]*[-*+][ \t]+\[\[(${WIKI_LINK_INNER})\]\][ \t]*[：:]?`)
const FOLDER_AND_SUFFIX = /^.*\/|\.md$/gi

export interface IntroEntry {
  /** The line's number, from 0. */
  index: number
  line: string
  title: string
  /** The text after the title, which may be empty. */
  intro: string
}

export function introEntriesOf(lines: readonly string[], pageTitles: readonly string[]): IntroEntry[] {
  const known = new Set(pageTitles)
  const entries: IntroEntry[] = []
  let openFence: string | undefined
  for (const [index, line] of lines.entries()) {
    const wasInCode = openFence !== undefined
    // The fence counts as three signs long, so that a shorter one closes a longer one.
    openFence = openFenceAfter(openFence, line)?.slice(0, 3)
    if (wasInCode || openFence !== undefined) continue
    const [opening = '', link = ''] = INTRO_LINE.exec(line) ?? []
    const title = titleIn(link, known)
    if (title) entries.push({ index, line, title, intro: line.slice(opening.length).trim() })
  }
  return entries
}

function titleIn(link: string, pageTitles: ReadonlySet<string>): string {
  const [target = ''] = link.split('|')
  const parts = target.split('#')
  const readings = parts.map((_, last) => parts.slice(0, last + 1).join('#'))
  const titles = readings
    .map((reading) => reading.trim().replace(FOLDER_AND_SUFFIX, ''))
    .flatMap((name) => [percentDecoded(name), name])
  return titles.findLast((title) => pageTitles.has(title)) ?? titles[0] ?? ''
}
