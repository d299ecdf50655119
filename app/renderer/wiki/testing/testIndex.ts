// For tests: entries and whole indexes, without a folder behind them.

import { emptyMeta } from '../format/pageMeta.ts'
import { titleOfRel } from '../paths.ts'
import { buildWikiIndex } from '../scan/buildWikiIndex.ts'
import { pageEntryFromText } from '../scan/pageEntry.ts'
import { pageTypeOfRelWithSources, type WikiIndex, type WikiPageEntry } from '../wikiIndex.ts'
import type { SampleWiki } from './sampleWiki.ts'

/** Returns an entry, whose kind and title follow from the path; a path outside the page folders gives a topic. */
export function testEntry(rel: string, fields: Partial<WikiPageEntry> = {}): WikiPageEntry {
  const { legacyRelations: _, ...meta } = emptyMeta()
  return {
    ...meta,
    rel,
    type: pageTypeOfRelWithSources(rel) ?? 'question',
    title: titleOfRel(rel),
    mtimeMs: null,
    referenceBooks: new Map(),
    summary: '',
    linkNames: [],
    linkTargets: fields.linkNames ?? [],
    parseWarnings: [],
    outLinks: [],
    danglingLinks: [],
    ...fields,
  }
}

/** Returns an index that is built as the real one is: `outLinks` and backlinks follow from each entry's `linkNames`. */
export function testIndex(...pages: Array<WikiPageEntry | string>): WikiIndex {
  return buildWikiIndex(pages.map((page) => (typeof page === 'string' ? testEntry(page) : page)))
}

export function sampleIndex({ topics, pages }: SampleWiki): WikiIndex {
  return buildWikiIndex([...topics, ...pages].map(({ rel, text }, at) => pageEntryFromText(rel, text, at + 1)))
}
