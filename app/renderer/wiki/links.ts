// Finds the page that a link means, by the rules of `linkedPages.ts`, on the index.

import {
  groupByTitle,
  type LinkablePage,
  resolveWikiLink,
  type TitleIndex as TitleIndexOf,
} from '@quillmere/core/wiki/linkedPages.ts'
import { percentDecoded } from '@quillmere/core/wiki/wikiLinks.ts'
import { compareTitles, type WikiIndex, type WikiPageEntry } from './wikiIndex.ts'

export {
  groupByTitle,
  linkableName,
  linkNameOf,
  normalizeRelLink,
  pagesNamedBy,
  preferredPage,
  resolveTopicName,
  resolveWikiLink,
  unwrapLinkName,
} from '@quillmere/core/wiki/linkedPages.ts'

export type TitleIndex<Entry extends LinkablePage = WikiPageEntry> = TitleIndexOf<Entry>

const titleIndexes = new WeakMap<WikiIndex, TitleIndex>()

/** Returns the titles of an index. They are built once for each, so call this wherever it is needed. */
export function buildTitleIndex(index: WikiIndex): TitleIndex {
  const titles = titleIndexes.get(index) ?? groupByTitle(index.byRel)
  titleIndexes.set(index, titles)
  return titles
}

/** Finds the page by the path in an excerpt, which may be percent-encoded. */
export function findTitleIndexEntry(titles: TitleIndex, rel: string): WikiPageEntry | null {
  return titles.byRel.get(rel) ?? titles.byRel.get(percentDecoded(rel)) ?? null
}

export function mergedFromPages(
  entry: WikiPageEntry,
  titles: TitleIndex,
): Array<{ name: string; page: WikiPageEntry | null }> {
  return entry.mergedFrom.map((name) => ({ name, page: resolveWikiLink(titles, name, entry.type) }))
}

/** Returns the concepts that the page links to or that link to it, by title. */
export function relatedConceptPages(entry: WikiPageEntry, index: WikiIndex): WikiPageEntry[] {
  return [...new Set([...entry.outLinks, ...(index.backlinks.get(entry.rel) ?? [])])]
    .flatMap((rel) => index.byRel.get(rel) ?? [])
    .filter(({ type, rel }) => type === 'concept' && rel !== entry.rel)
    .sort((a, b) => compareTitles(a.title, b.title))
}
