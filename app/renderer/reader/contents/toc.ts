// Finds the entry of a book's contents that the shown page belongs to.

import type { TocEntry } from '../../library/book.ts'

export interface TocRow {
  entry: TocEntry
  depth: number
  /** Its place in the list. */
  index: number
}

/** Every entry in reading order, each before its sub-entries. */
export function flattenToc(toc: readonly TocEntry[]): TocRow[] {
  const rows: TocRow[] = []
  const add = (entries: readonly TocEntry[], depth: number) => {
    for (const entry of entries) {
      rows.push({ entry, depth, index: rows.length })
      add(entry.subitems ?? [], depth + 1)
    }
  }
  add(toc, 0)
  return rows
}

export function findTocHref(entries: readonly TocEntry[], href: string): string | null {
  return findTocEntry(entries, href)?.href ?? null
}

export function findTocLabel(entries: readonly TocEntry[], href: string): string {
  return findTocEntry(entries, href)?.label ?? ''
}

/** A page names only its file. Where every entry points to a place inside a file, the first one in it counts. */
function findTocEntry(entries: readonly TocEntry[], href: string): TocEntry | undefined {
  if (!href) return undefined
  const rows = flattenToc(entries)
  const found = rows.find(({ entry }) => entry.href === href) ?? rows.find(({ entry }) => isSameFile(entry.href, href))
  return found?.entry
}

/** One of the two may be written from the folder that holds the contents rather than from the book's own. */
function isSameFile(a: string, b: string): boolean {
  const [one, other] = [fileOf(a), fileOf(b)]
  return one !== '' && (one === other || one.endsWith(`/${other}`) || other.endsWith(`/${one}`))
}

function fileOf(href: string): string {
  const [path = ''] = href.split('#')
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}
