// The rows for sources and pages in a list. A page is read only if its row needs that, and is also listed if it cannot
// be read.

import type { UiLanguage } from '../../language.ts'
import { wikiLinkRegExp } from '../../wikiMarkup.ts'
import type { ToolResult } from '../args.ts'
import { collapseModules } from '../modules/moduleFold.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import { bookShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import type { Browsing } from './browsing.ts'
import { stripBlockIds, wikiBody } from './pageText.ts'
import { bookTypeLabel, isTranscribing, TRANSCRIBING } from './vocabulary.ts'

export const SUMMARY_MAX = 80

const NO_PROSE = /^(?:#|\[quillmere-module m\d|(?:\[\[book:[^\]]*\]\]\s*)*$)/

export function compactSourceRow(book: McpBook, lang: UiLanguage): ToolResult {
  return { title: book.title, short_id: bookShortId(book.id), type: bookTypeLabel(book, lang) }
}

export function sourceRow(book: McpBook, lang: UiLanguage): ToolResult {
  const status = isTranscribing(book) ? pick(lang, TRANSCRIBING) : undefined
  return { kind: '原文', ...compactSourceRow(book, lang), status }
}

export function newestFirst(pages: readonly WikiPageInfo[]): WikiPageInfo[] {
  return pages.toSorted((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0))
}

/** Creates the rows one after the other: a hundred reads at once would delay the user's own. */
export async function rowsOf<Item>(
  items: readonly Item[],
  rowOf: (item: Item) => Promise<ToolResult>,
): Promise<ToolResult[]> {
  const rows: ToolResult[] = []
  for (const item of items) rows.push(await rowOf(item))
  return rows
}

/** Returns the summary that the detailed format shows; undefined in the concise format. */
export async function pageSummary(page: WikiPageInfo, { deps, isDetailed }: Browsing): Promise<string | undefined> {
  return (isDetailed && firstParagraph((await bodyIfReadable(page, deps)) ?? '')) || undefined
}

export async function bodyIfReadable({ rel }: WikiPageInfo, deps: ToolDeps): Promise<string | undefined> {
  return deps.readWikiPage?.(rel).then(wikiBody, () => undefined)
}

/** Returns the first paragraph of prose, on one line. */
export function firstParagraph(body: string): string {
  const paragraph = stripBlockIds(collapseModules(body).text)
    .split(/(?:\r?\n){2,}/)
    .find((block) => !NO_PROSE.test(block.trim()))
  const line = (paragraph ?? '')
    .replace(wikiLinkRegExp(), (_link, inner: string) => inner.replace(/\\?\|.*/, ''))
    .replace(/\s+/g, ' ')
    .trim()
  return line.length > SUMMARY_MAX ? `${line.slice(0, SUMMARY_MAX).replace(/\p{Surrogate}$/u, '')}…` : line
}
