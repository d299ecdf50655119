// Which of the suggested feeds the directory's table lists.

import type { UiLanguage } from '@quillmere/core/language.ts'
import type { FeedDirectoryCategory, FeedDirectoryEntry } from '../../feeds/directory/directoryTypes.ts'
import type { Feed } from '../../feeds/feed.ts'
import type { HideableTag } from '../filters/directoryFilters.tsx'

export interface DirectoryFilters {
  /** Searched for as one phrase, not word by word. */
  q: string
  /** An empty list means all. */
  categoryIds: readonly string[]
  status: 'all' | 'subscribed' | 'unsubscribed'
  lang: 'all' | UiLanguage
  hide: readonly HideableTag[]
}

export interface DirectoryRow {
  entry: FeedDirectoryEntry
  categoryId: string
  categoryTitle: string
  categoryDesc: string
  /** The feed that is followed under exactly this address. */
  feed: Feed | undefined
}

export const defaultDirectoryFilters: DirectoryFilters = {
  q: '',
  categoryIds: [],
  status: 'unsubscribed',
  lang: 'all',
  hide: [],
}

/**
 * A search of only spaces counts as default, in line with `filterDirectory`, which trims it to
 * nothing.
 */
export function isDefaultDirectoryFilters({ q, categoryIds, status, lang, hide }: DirectoryFilters): boolean {
  return !q.trim() && categoryIds.length + hide.length === 0 && status === 'unsubscribed' && lang === 'all'
}

/**
 * Rows keep the order of the categories and of the feeds within them. An entry listed in two
 * categories gives two rows.
 */
export function filterDirectory(
  categories: readonly FeedDirectoryCategory[],
  feedsByUrl: ReadonlyMap<string, Feed>,
  { q, categoryIds, status, lang, hide }: DirectoryFilters,
): DirectoryRow[] {
  const query = q.trim().toLowerCase()
  function isListed({ entry, categoryTitle, feed }: DirectoryRow): boolean {
    if (status !== 'all' && status !== (feed ? 'subscribed' : 'unsubscribed')) return false
    if (lang !== 'all' && lang !== entry.lang) return false
    // One shared tag is enough: hiding 'paywall' drops a feed tagged 'guarded' and 'paywall'.
    // Feeds without tags pass.
    if (hide.some((tag) => entry.tags?.includes(tag))) return false
    // Each text is searched on its own, so a phrase cannot begin in the title and end in the
    // description. An empty query is contained in any text and lets all rows through.
    return [categoryTitle, entry.title, entry.desc].some((text) => text.toLowerCase().includes(query))
  }
  return categories
    .filter(({ id }) => categoryIds.length === 0 || categoryIds.includes(id))
    .flatMap(({ id: categoryId, title: categoryTitle, desc: categoryDesc, feeds }) =>
      feeds.map((entry) => ({ entry, categoryId, categoryTitle, categoryDesc, feed: feedsByUrl.get(entry.url) })),
    )
    .filter(isListed)
}
