// The pages of the wiki folder as the interface knows them, and the kind that a page has by its folder.

import type { TopicStatus } from '@quillmere/core/tools/records.ts'
import { GUIDE_REL } from '@quillmere/core/wiki/folders.ts'
import { PAGE_FOLDERS, PAGE_TYPE_ORDER, type WikiPageType } from '@quillmere/core/wiki/pageTypes.ts'
import { isOutputDocRel } from './paths.ts'

export { comparePaths, PAGE_FOLDERS, PAGE_TYPE_ORDER } from '@quillmere/core/wiki/pageTypes.ts'
export type { TopicStatus, WikiPageType }
export type IndexedPageType = Exclude<WikiPageType, 'source'>

export const INDEXED_PAGE_TYPES: readonly IndexedPageType[] = PAGE_TYPE_ORDER.filter((type) => type !== 'source')

/** The part of an entry that follows from the page's own text. Where its links lead depends on the other pages. */
export interface UnlinkedPageEntry {
  /** The page's path inside the folder. */
  rel: string
  type: WikiPageType
  title: string
  status: TopicStatus
  createdAt: string | null
  mtimeMs: number | null
  mergedFrom: readonly string[]
  /** The topic that the page names, as written. */
  topic: string | null
  /** True if the header still has the retired `relations` block. */
  legacyRelations?: true
  bookId: string | null
  bookIds: readonly string[]
  /** The number of cited places of each source that a native document's body cites. Empty for markdown. */
  referenceBooks: ReadonlyMap<string, number>
  noResearchNote?: true
  /** The first line of prose, shortened. */
  summary: string
  /** The names that the body links to, cut at "#"; those of sources ("book:") and feed items ("feed:") too. */
  linkNames: readonly string[]
  /** The same links as written. Resolve these, since a "#" may belong to a title: [[C# basics]]. */
  linkTargets: readonly string[]
  parseWarnings: readonly string[]
}

export interface WikiPageEntry extends UnlinkedPageEntry {
  /** The paths of the pages that the body links to, in order of first appearance. */
  outLinks: readonly string[]
  /** The link names that mean no page. */
  danglingLinks: readonly string[]
}

/** An index is never changed: an update gives a new one, so whatever is derived from an index can be kept with it. */
export interface WikiIndex {
  byRel: ReadonlyMap<string, WikiPageEntry>
  /** The pages of each kind, sorted by title. */
  byType: Readonly<Record<IndexedPageType, readonly WikiPageEntry[]> & { source?: readonly WikiPageEntry[] }>
  /** The sorted paths of the other pages that link to a page, by that page's path. */
  backlinks: ReadonlyMap<string, readonly string[]>
  bookIdToExcerpts: ReadonlyMap<string, readonly string[]>
  warnings: readonly string[]
  /** The paths of the pages that could not be read, and of the folders that could not be listed. */
  readFailures: readonly string[]
}

export function emptyWikiIndex(): WikiIndex {
  return {
    byRel: new Map(),
    byType: { question: [], excerpt: [], concept: [], entity: [], output: [] },
    backlinks: new Map(),
    bookIdToExcerpts: new Map(),
    warnings: [],
    readFailures: [],
  }
}

/**
 * Returns the kind of the page, or null for every file that the index leaves out: the guide, briefings, pictures, the
 * older source pages.
 */
export function pageTypeOfRel(rel: string): IndexedPageType | null {
  const type = pageTypeOfRelWithSources(rel)
  return type === 'source' ? null : type
}

export function pageTypeOfRelWithSources(rel: string): WikiPageType | null {
  if (!/\.md$/i.test(rel) || rel.endsWith(`/${GUIDE_REL}`)) return null
  const type = PAGE_FOLDERS.find(({ folder }) => rel.startsWith(`${folder}/`))?.type ?? null
  return type === 'output' && !isOutputDocRel(rel) ? null : type
}

/** Returns whether pages of the index may lie in this folder. */
export function mayHoldPages(rel: string): boolean {
  return pageTypeOfRel(`${rel}/a.md`) !== null
}

export function isLegacySourceRel(rel: string): boolean {
  return pageTypeOfRelWithSources(rel) === 'source'
}

export const compareTitles = new Intl.Collator('zh').compare
