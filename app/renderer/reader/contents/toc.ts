// Finds the entry of a book's contents that the shown page belongs to.

import type { TocEntry } from '../../library/book.ts'
import { flattenToc } from '../../library/toc.ts'
import { decodeAddress } from '../epub/bookAddress.ts'

/** Returns whether the shown page is at or after the element with this id. */
export type HasReached = (id: string) => boolean

export function findTocHref(entries: readonly TocEntry[], href: string, hasReached: HasReached): string | null {
  return findTocEntry(entries, href, hasReached)?.href ?? null
}

export function findTocLabel(entries: readonly TocEntry[], href: string, hasReached: HasReached): string {
  return findTocEntry(entries, href, hasReached)?.label ?? ''
}

/**
 * `href` names only a file. When every entry of that file leads to a place inside it, the last place that was reached
 * counts.
 */
function findTocEntry(entries: readonly TocEntry[], href: string, hasReached: HasReached): TocEntry | undefined {
  if (!href) return undefined
  const all = flattenToc(entries).map(({ entry }) => entry)
  const inFile = all.filter((entry) => isSameFile(entry.href, href))
  const isWholeFile = (entry: TocEntry) => !entry.href.includes('#')
  return (
    all.find((entry) => entry.href === href) ??
    inFile.find(isWholeFile) ??
    inFile.findLast((entry) => hasReached(fragmentOf(entry.href))) ??
    inFile[0]
  )
}

/** One of the two may be relative to the folder of the contents file, the other to that of the package. */
function isSameFile(a: string, b: string): boolean {
  const [one, other] = [fileOf(a), fileOf(b)]
  return one !== '' && (one === other || one.endsWith(`/${other}`) || other.endsWith(`/${one}`))
}

const fileOf = (href: string) => decodeAddress(href.split('#')[0] ?? '')
const fragmentOf = (href: string) => decodeAddress(href.split('#')[1] ?? '')
