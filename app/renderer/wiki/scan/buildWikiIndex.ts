// Joins what single pages say into the index: lists by kind, where each link leads, and who links to whom.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { listedLinkName } from '@quillmere/core/wiki/linkedPages.ts'
import { feedItemIdOfLink } from '@quillmere/core/wiki/wikiLinks.ts'
import { buildTitleIndex, groupByTitle, pagesNamedBy, preferredPage, type TitleIndex } from '../links.ts'
import {
  comparePaths,
  compareTitles,
  INDEXED_PAGE_TYPES,
  type UnlinkedPageEntry,
  type WikiIndex,
  type WikiPageEntry,
  type WikiPageType,
} from '../wikiIndex.ts'

export interface ReadFailure {
  rel: string
  failed: true
}

export type IndexInput = UnlinkedPageEntry | ReadFailure

export function buildWikiIndex(
  inputs: readonly IndexInput[],
  kinds: readonly WikiPageType[] = INDEXED_PAGE_TYPES,
): WikiIndex {
  const pages = inputs.filter((input): input is UnlinkedPageEntry => !('failed' in input))
  const linker = createLinker(groupByTitle(new Map(pages.map((page) => [page.rel, page]))))
  const entries = pages.map(linker.link)
  const sortedOfKind = (kind: WikiPageType) =>
    entries.filter(({ type }) => type === kind).sort((a, b) => compareTitles(a.title, b.title))
  return {
    byRel: new Map(entries.map((entry) => [entry.rel, entry])),
    byType: Object.fromEntries(kinds.map((kind) => [kind, sortedOfKind(kind)])) as unknown as WikiIndex['byType'],
    backlinks: backlinksOf(entries),
    bookIdToExcerpts: excerptsByBook(entries),
    warnings: [...inputs.flatMap(warningsOf), ...linker.warnings.values()],
    readFailures: inputs.filter((input) => 'failed' in input).map(({ rel }) => rel),
  }
}

export function inputsOf(index: WikiIndex): IndexInput[] {
  return [...index.byRel.values(), ...index.readFailures.map((rel) => ({ rel, failed: true as const }))]
}

/** Returns a new index in which this page is added or read anew. */
export function withIndexInput(index: WikiIndex, input: IndexInput): WikiIndex {
  const edited = 'failed' in input ? null : withEditedPage(index, input)
  if (edited) return edited
  const inputs = inputsOf(index)
  const at = index.byRel.has(input.rel) ? inputs.findIndex(({ rel }) => rel === input.rel) : index.byRel.size
  return buildWikiIndex(inputs.filter(({ rel }) => rel !== input.rel).toSpliced(at, 0, input))
}

/**
 * Returns a new index in a short way, for the time while the user types: an edit changes no title, so the links of all
 * other pages stay as they are. Returns null for a new page, and for the rare edit that changes the warnings or the
 * excerpt pages of a source.
 */
function withEditedPage(index: WikiIndex, page: UnlinkedPageEntry): WikiIndex | null {
  const old = index.byRel.get(page.rel)
  if (!old || old.bookId !== page.bookId) return null
  const [before, after] = [old, page].map((version) => {
    const linker = createLinker(buildTitleIndex(index))
    const entry = linker.link(version)
    return { entry, warnings: JSON.stringify([version.parseWarnings, [...linker.warnings.values()]]) }
  })
  if (!after || before?.warnings !== after.warnings) return null
  const { entry } = after
  const ofKind = index.byType[entry.type]?.map((other) => (other.rel === entry.rel ? entry : other))
  return {
    ...index,
    byRel: new Map(index.byRel).set(entry.rel, entry),
    byType: { ...index.byType, [entry.type]: ofKind },
    backlinks: movedBacklinks(index.backlinks, old, entry),
  }
}

/**
 * Returns the function that finds where a page's links lead. It looks each target up once, however many pages use it,
 * and warns once for each name that pages share.
 */
function createLinker(titles: TitleIndex<UnlinkedPageEntry>) {
  const warnings = new Map<string, string>()
  const meanings = new Map<string, { name: string; pages: readonly UnlinkedPageEntry[] } | null>()

  /** Returns the pages that a target means, or null for a source or a feed item. */
  function lookUp(target: string) {
    const name = listedLinkName(target)
    if (bookIdOfTarget(name) || feedItemIdOfLink(name)) return null
    const pages = pagesNamedBy(titles, target)
    if (pages.length > 1) {
      const rels = pages.map(({ rel }) => rel).join(' / ')
      warnings.set(name, `「${name}」跨目录重名（${rels}），按同目录优先解析`)
    }
    return { name, pages }
  }

  function link(page: UnlinkedPageEntry): WikiPageEntry {
    const outLinks = new Set<string>()
    const danglingLinks = new Set<string>()
    for (const target of page.linkTargets) {
      if (!meanings.has(target)) meanings.set(target, lookUp(target))
      const meaning = meanings.get(target)
      if (!meaning) continue
      const linked = preferredPage(meaning.pages, page.type)
      if (linked) outLinks.add(linked.rel)
      else danglingLinks.add(meaning.name)
    }
    return { ...page, outLinks: [...outLinks], danglingLinks: [...danglingLinks] }
  }

  return { link, warnings }
}

function backlinksOf(entries: readonly WikiPageEntry[]): Map<string, string[]> {
  const backlinks = new Map<string, string[]>()
  // Sorting the pages once leaves every list sorted.
  for (const { rel, outLinks } of entries.toSorted((a, b) => comparePaths(a.rel, b.rel))) {
    for (const linked of outLinks) if (linked !== rel) append(backlinks, linked, rel)
  }
  return backlinks
}

function movedBacklinks(backlinks: WikiIndex['backlinks'], old: WikiPageEntry, entry: WikiPageEntry) {
  const [before, after] = [new Set(old.outLinks), new Set(entry.outLinks)]
  const changed = [...before, ...after].filter((rel) => before.has(rel) !== after.has(rel) && rel !== entry.rel)
  if (changed.length === 0) return backlinks
  const moved = new Map(backlinks)
  for (const linked of changed) {
    const others = (backlinks.get(linked) ?? []).filter((rel) => rel !== entry.rel)
    const rels = after.has(linked) ? [...others, entry.rel].sort(comparePaths) : others
    if (rels.length > 0) moved.set(linked, rels)
    else moved.delete(linked)
  }
  return moved
}

function excerptsByBook(entries: readonly WikiPageEntry[]): Map<string, string[]> {
  const excerpts = new Map<string, string[]>()
  for (const { type, bookId, rel } of entries) if (type === 'excerpt' && bookId) append(excerpts, bookId, rel)
  return excerpts
}

function warningsOf(input: IndexInput): string[] {
  const warnings = 'failed' in input ? ['读取失败，已跳过'] : input.parseWarnings
  return warnings.map((warning) => `${input.rel}: ${warning}`)
}

function append(lists: Map<string, string[]>, key: string, rel: string): void {
  const list = lists.get(key)
  if (list) list.push(rel)
  else lists.set(key, [rel])
}
