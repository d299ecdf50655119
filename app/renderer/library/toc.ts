// A book's table of contents as a flat list, and the key that matches its entries to chapters.

import type { TocEntry } from './book.ts'

export interface TocRow {
  entry: TocEntry
  depth: number
  /** The entry's place in the list. */
  index: number
}

/** Returns every entry in reading order, each before its sub-entries. */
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

/** Returns the name of the chapter's file, without folder and fragment. */
export function chapterHrefKey(href: string | null | undefined): string {
  return href?.split('#')[0]?.split('?')[0]?.split('/').at(-1) ?? ''
}
