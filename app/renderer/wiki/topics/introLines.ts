// Changes the text of the topic-intro file. The functions take the titles of the wiki's pages, without which a link
// with a "#" can be read in two ways (see `introEntriesOf`).

import { lineBreakOf } from '@quillmere/core/lineBreakOf.ts'
import { introEntriesOf } from '@quillmere/core/wiki/introEntries.ts'
import { linkableName } from '../links.ts'

/**
 * The header is Chinese whatever the language of the interface, like every text that the program writes into the
 * folder.
 */
export const TOPIC_INTRO_HEADER =
  '# 主题介绍\n\n每个研究主题一行：研究什么问题、关注什么、不关注什么。新建主题时会自动补一行，之后由你来改；订阅速递靠它判断新内容和哪个主题有关。\n'

export interface RemovedIntro {
  /** The line's number in the text before the removal, from 0. */
  index: number
  line: string
  title: string
}

export function introTitles(text: string, pageTitles: readonly string[] = []): string[] {
  return introsOf(linesOf(text), pageTitles).map(({ title }) => title)
}

export function introLine(title: string, intro: string): string {
  return `- [[${linkableName(title)}]]：${intro.replace(/\s+/g, ' ').trim()}`
}

/** Adds a topic's line. `text` is null when there is no file yet. A topic that has a line keeps it. */
export function appendIntro(
  text: string | null,
  title: string,
  intro: string,
  pageTitles: readonly string[] = [],
): string {
  const base = text ?? TOPIC_INTRO_HEADER
  const lines = linesOf(base)
  const intros = introsOf(lines, [title.trim(), ...pageTitles])
  if (intros.some((known) => known.title === title.trim())) return base
  while (lines.at(-1) === '') lines.pop()
  const needsGap = lines.length > 0 && intros.at(-1)?.index !== lines.length - 1
  return [...lines, ...(needsGap ? [''] : []), introLine(title, intro), ''].join(lineBreakOf(base))
}

export function removeIntros(
  text: string,
  titles: readonly string[],
  pageTitles: readonly string[] = [],
): { text: string; removed: RemovedIntro[] } {
  const lines = linesOf(text)
  const unwanted = titles.map((title) => title.trim())
  const removed = introsOf(lines, [...unwanted, ...pageTitles]).filter(({ title }) => unwanted.includes(title))
  if (removed.length === 0) return { text, removed }
  const gone = new Set(removed.map(({ index }) => index))
  return { text: lines.filter((_, index) => !gone.has(index)).join(lineBreakOf(text)), removed }
}

/** Puts each line back at its place, unless its topic has been given a new one since. */
export function restoreIntros(
  text: string,
  removed: readonly RemovedIntro[],
  pageTitles: readonly string[] = [],
): string {
  const present = introTitles(text, [...removed.map(({ title }) => title), ...pageTitles])
  const missing = removed.filter(({ title }) => !present.includes(title))
  if (missing.length === 0) return text
  const lines = linesOf(text)
  for (const { index, line } of missing.toSorted((a, b) => a.index - b.index)) lines.splice(index, 0, line)
  return lines.join(lineBreakOf(text))
}

function introsOf(lines: readonly string[], pageTitles: readonly string[]): RemovedIntro[] {
  return introEntriesOf(lines, pageTitles).map(({ index, line, title }) => ({ index, line, title }))
}

function linesOf(text: string): string[] {
  return text.split(/\r?\n/)
}
