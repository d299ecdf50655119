// Finds the page that a link means, whether it gives the path or only the title. The interface and the assistant's
// tools both use this, so a link that a tool accepts also works on the page.

import { WIKI_LINK_INNER } from '../wikiMarkup.ts'
import { bookIdOfTarget } from './bookLinks.ts'
import { comparePaths, PAGE_TYPE_ORDER, type WikiPageType } from './pageTypes.ts'
import { percentDecoded } from './wikiLinks.ts'

export interface LinkablePage {
  /** The page's path inside the wiki folder. */
  rel: string
  type: WikiPageType
  title: string
}

export interface TitleIndex<Page> {
  byRel: ReadonlyMap<string, Page>
  /** Pages of one title are sorted by kind, then by path. */
  byTitle: ReadonlyMap<string, readonly Page[]>
}

/** Inside a table the bar before an alias is escaped. */
const ALIAS_START = /\\?\|/
const WHOLE_LINK_INNER = new RegExp(`^${WIKI_LINK_INNER}$`)

/** Returns the path in a link target, or null if the target is only a title. */
export function normalizeRelLink(target: string): string | null {
  return pathIn(plainTarget(target))
}

/** Returns a title or path in the form for a link: brackets that would end the link early are percent-encoded. */
export function linkableName(name: string): string {
  return WHOLE_LINK_INNER.test(name) ? name : name.replace(/[%[\]]/g, encodeURIComponent)
}

export function linkNameOf(target: string): string {
  return nameIn(plainTarget(target))
}

/** Removes brackets and alias from a name in a header. A "#" stays, since it may belong to the title. */
export function unwrapLinkName(name: string): string {
  const [target = ''] = name
    .trim()
    .replace(/^\[\[(.*)\]\]$/s, '$1')
    .split('|')
  return target.trim()
}

/** Returns the name under which a target is listed: its path, or else its name. */
export function listedLinkName(target: string): string {
  const plain = plainTarget(target)
  return bookIdOfTarget(plain) ? plain : (pathIn(plain) ?? nameIn(plain))
}

export function groupByTitle<Page extends LinkablePage>(byRel: ReadonlyMap<string, Page>): TitleIndex<Page> {
  const byTitle = Map.groupBy(byRel.values(), ({ title }) => title)
  for (const pages of byTitle.values()) {
    pages.sort(
      (a, b) => PAGE_TYPE_ORDER.indexOf(a.type) - PAGE_TYPE_ORDER.indexOf(b.type) || comparePaths(a.rel, b.rel),
    )
  }
  return { byRel, byTitle }
}

/**
 * Finds the page that `target` means: a title, a path or a whole link. Pass it uncut, never through `linkNameOf`: a
 * name that is exactly a page's title means that page, even with a "#" in it. Of several pages with one title, that of
 * the preferred type is meant.
 */
export function resolveWikiLink<Page extends LinkablePage>(
  titles: TitleIndex<Page>,
  target: string,
  preferType?: WikiPageType | null,
): Page | null {
  return preferredPage(pagesNamedBy(titles, target), preferType)
}

/**
 * Finds the page for the `topic` of a header. A name without brackets has no anchor: if the topic "C# basics" is gone
 * or unreadable, its pages must not be assigned to the topic "C" and be deleted with it.
 */
export function resolveTopicName<Page extends LinkablePage>(titles: TitleIndex<Page>, name: string): Page | null {
  const page = resolveWikiLink(titles, name, 'question')
  const wasCut = !name.startsWith('[[') && name.includes('#') && !page?.title.includes('#')
  return wasCut ? null : page
}

/** Returns several pages if they share the title. */
export function pagesNamedBy<Page>({ byRel, byTitle }: TitleIndex<Page>, target: string): readonly Page[] {
  for (const reading of readingsOf(target)) {
    const rel = pathIn(reading)
    const atPath = rel === null ? undefined : (byRel.get(rel) ?? byRel.get(`${rel}.md`))
    const pages = atPath ? [atPath] : (byTitle.get(reading) ?? byTitle.get(nameIn(reading)))
    if (pages) return pages
  }
  return []
}

export function preferredPage<Page extends LinkablePage>(
  pages: readonly Page[],
  preferType?: WikiPageType | null,
): Page | null {
  return pages.find(({ type }) => type === preferType) ?? pages[0] ?? null
}

/**
 * Yields the names that a target may mean, the most literal first. The name of a file that comes from a Mac may hold
 * "é" as two characters, which nobody types.
 */
function* readingsOf(target: string): Generator<string> {
  for (const reading of literalReadingsOf(target)) {
    yield* new Set([reading, reading.normalize('NFC'), reading.normalize('NFD')])
  }
}

/** Yields one name for each way to read "|", "#" and "%", which may be syntax or part of the name. */
function* literalReadingsOf(target: string): Generator<string> {
  yield target.trim()
  const inner = withoutBrackets(target)
  const [withAnchor = ''] = inner.split(ALIAS_START)
  for (let end = withAnchor.length; end > 0; end = withAnchor.lastIndexOf('#', end - 1)) {
    const reading = withAnchor.slice(0, end).trim()
    yield reading
    if (reading.includes('%')) yield percentDecoded(reading)
  }
}

/** Returns the target without brackets, alias and anchor, and with percent codes decoded. */
function plainTarget(target: string): string {
  const [withAnchor = ''] = withoutBrackets(target).split(ALIAS_START)
  const [path = ''] = withAnchor.split('#')
  return percentDecoded(path.trim())
}

function withoutBrackets(target: string): string {
  return target.trim().replace(/^\[\[|\]\]$/g, '')
}

function pathIn(plain: string): string | null {
  if (!plain.includes('/') || plain.includes('\\')) return null
  return plain.split('/').some((segment) => ['', '.', '..'].includes(segment)) ? null : plain
}

function nameIn(plain: string): string {
  return plain
    .slice(plain.lastIndexOf('/') + 1)
    .replace(/\.md$/i, '')
    .trim()
}
