// Finds the page that a link means, whether it gives the path or only the title.

import { PAGE_TYPE_ORDER, type WikiIndex, type WikiPageEntry, type WikiPageType } from './wikiIndex.ts'

export interface TitleIndex {
  byRel: WikiIndex['byRel']
  byName: ReadonlyMap<string, readonly WikiPageEntry[]>
}

/** The path in a link target; null when it gives only a title. */
export function normalizeRelLink(target: string): string | null {
  const path = decodedTarget(target)
  const segments = path.split('/')
  if (path.includes('\\') || segments.length < 2) return null
  return segments.some((segment) => ['', '.', '..'].includes(segment)) ? null : path
}

export function linkNameOf(target: string): string {
  const path = decodedTarget(target)
  return path
    .slice(path.lastIndexOf('/') + 1)
    .replace(/\.md$/i, '')
    .trim()
}

export function buildTitleIndex(index: WikiIndex): TitleIndex {
  const byName = new Map<string, WikiPageEntry[]>()
  for (const entry of index.byRel.values()) {
    const name = linkNameOf(entry.title)
    byName.set(name, [...(byName.get(name) ?? []), entry])
  }
  for (const entries of byName.values()) {
    entries.sort(
      (a, b) => PAGE_TYPE_ORDER.indexOf(a.type) - PAGE_TYPE_ORDER.indexOf(b.type) || a.rel.localeCompare(b.rel),
    )
  }
  return { byRel: index.byRel, byName }
}

/** Of several pages with the same title, one of the preferred type comes first. */
export function resolveWikiLink(
  { byRel, byName }: TitleIndex,
  target: string,
  preferType?: WikiPageType,
): WikiPageEntry | null {
  const rel = normalizeRelLink(target)
  const named = rel === null ? undefined : (byRel.get(rel) ?? byRel.get(`${rel}.md`))
  if (named) return named
  const entries = byName.get(linkNameOf(target)) ?? []
  return entries.find(({ type }) => type === preferType) ?? entries[0] ?? null
}

function decodedTarget(target: string): string {
  const [path = ''] = target
    .trim()
    .replace(/^\[\[|\]\]$/g, '')
    .split(/[|#]/)
  try {
    return decodeURIComponent(path.trim())
  } catch {
    return path.trim()
  }
}
