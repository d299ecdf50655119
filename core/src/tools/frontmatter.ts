// Reads the frontmatter of pages and briefings for the tools, in the application and in the assistant's process.

import { splitMarkdownPage } from '../wiki/headerLines.ts'
import { legacyRelationsOf } from '../wiki/legacyRelations.ts'
import { unwrapLinkName } from '../wiki/linkedPages.ts'
import { parseYamlSubset } from '../wiki/yamlSubset.ts'

const BRIEFING_BLOCK = /^---[ \t]*\r?\n([\s\S]*?)\r?\n(?:---|\.\.\.)[ \t]*(?:\r?\n|$)/

/**
 * Reads the file of a daily briefing, whose rule is stricter than that of the wiki's pages (`splitMarkdownPage`): the
 * block must begin at the first character and hold a line, or the whole text is the body.
 */
export function readBriefingFrontmatter(text: string): { lines: string[]; body: string } {
  const [block = '', inner] = BRIEFING_BLOCK.exec(text) ?? []
  return { lines: inner?.split(/\r?\n/) ?? [], body: text.slice(block.length) }
}

/** Returns the topic in a page's `topic` line, else those in the `parent` of its older `relations` block. */
export function parentTopicsOf(text: string): string[] {
  const lines = splitMarkdownPage(text).header?.lines ?? []
  const { data } = parseYamlSubset(lines.map(({ content }) => content))
  const topic = typeof data.topic === 'string' && data.topic
  const names = topic ? [topic] : (legacyRelationsOf(data)?.parent ?? [])
  return names.map(unwrapLinkName).filter(Boolean)
}
