// The topics, pages and sources that were opened last, without those that no longer exist.

import { useMemo } from 'react'
import { i18n, useTranslation } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { formatLabel } from '../../library/formatLabel.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { ListRow, type TileKind, TypeTile } from '../../ui/index.ts'
import { pageTypeStyle } from '../../wiki/pages/pageTypeStyles.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { type RecentEntry, readRecentEntries } from '../../wiki/recentEntries.ts'
import { pageTopicRels, topicRelsByBook } from '../../wiki/topics/topicRelations.ts'
import { TOPIC_STATUS_LABELS } from '../../wiki/topics/topicStatus.ts'
import { useWikiIndex, useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'

/**
 * Turns the remembered entries into rows with a title, a subtitle and a tile. The component waits
 * until the folder, the books and the index are settled, then `recentEntries` looks up each entry
 * among the books or the pages. An entry that is not found yields null and is dropped, so the
 * lookups must not run against data that is still loading.
 */
const RECENT_SHOWN = 8

/**
 * `entry` is kept in the row because a click hands it back to `onOpen`.
 */
export interface RecentRow {
  entry: RecentEntry
  title: string
  subtitle: string
  tile: TileKind
}

export function RecentSection({ onOpen }: { onOpen(entry: RecentEntry): void }) {
  const { t } = useTranslation('workbench')
  const root = useWikiStore((state) => state.root)
  const isRootKnown = useWikiStore((state) => state.isRootKnown)
  const { index } = useWikiIndex()
  // The store may still hold the index of another folder, so the two roots are compared.
  const indexed = useWikiIndexStore((state) => root !== null && state.indexedRoot === root)
  // When the wiki folder cannot be read, the sources are still listed.
  const hasNoIndex = useWikiIndexStore((state) => root === null || state.error !== null)
  // Null means that the books are not loaded yet, which differs from an empty library.
  const books = useBookStore((state) => (state.loaded ? state.books : null))
  // The entries are read again only when the folder changes, not at each render.
  const entries = useMemo(() => readRecentEntries(root), [root])
  // Null shows neither rows nor the empty text; an empty array shows the empty text. Without this
  // wait, existing pages would be missing from the list until the index was there.
  const rows =
    isRootKnown && books && (indexed || hasNoIndex) ? recentEntries(entries, index, books, { indexed }) : null
  return (
    <section aria-label={t('recent.title')} className="min-w-0 flex-[2_1_300px]">
      <h2 className="mb-2.5 font-semibold">{t('recent.title')}</h2>
      {rows?.length === 0 && <p className="text-pretty pt-2.5 text-ink-3 text-small leading-5">{t('recent.empty')}</p>}
      <div className="-mx-2.5">
        {rows?.map(({ entry, title, subtitle, tile }) => (
          <ListRow
            key={`${entry.kind} ${entry.key}`}
            tile={<TypeTile kind={tile} />}
            title={title}
            detail={subtitle}
            onClick={() => onOpen(entry)}
          />
        ))}
      </div>
    </section>
  )
}

/** `indexed` is true when `index` belongs to the chosen folder; only then can a source be called unsorted. */
export function recentEntries(
  entries: readonly RecentEntry[],
  index: WikiIndex,
  books: readonly Book[],
  { indexed }: { indexed: boolean },
): RecentRow[] {
  // Null means that the filing is unknown, and `sourceRow` then leaves out the unsorted label.
  const filed = indexed ? topicRelsByBook(index) : null
  function sourceRow(entry: RecentEntry): RecentRow | null {
    // The key of a `reader` entry is the id of a book; for the other kinds it is the path of a
    // page.
    const book = books.find(({ id }) => id === entry.key)
    if (!book) return null
    const parts = [i18n.t('workbench:recent.source'), formatLabel(book.format)]
    if (filed && !filed.has(book.id)) parts.push(i18n.t('workbench:recent.unclassified'))
    return { entry, title: book.title, subtitle: parts.join(' · '), tile: book.format }
  }
  // The cut comes after the dropping, so that missing entries take no places: of 12 entries with 3
  // gone, 8 of the remaining 9 are shown.
  return entries
    .flatMap((entry) => (entry.kind === 'reader' ? sourceRow(entry) : pageRow(entry, index)) ?? [])
    .slice(0, RECENT_SHOWN)
}

function pageRow(entry: RecentEntry, index: WikiIndex): RecentRow | null {
  const page = index.byRel.get(entry.key)
  // Pages of type `source` get no row, even when they exist.
  if (!page || page.type === 'source') return null
  const { title, type, status } = page
  if (type === 'question') {
    const subtitle = i18n.t('workbench:recent.topicSubtitle', { status: TOPIC_STATUS_LABELS[status] })
    return { entry, title, subtitle, tile: 'topic' }
  }
  // Only the first topic of an output is named. Without one, `topicRel` is undefined and the
  // subtitle falls back to the label of the page type.
  const [topicRel] = type === 'output' ? pageTopicRels(page, index) : []
  const subtitle = topicRel
    ? i18n.t('workbench:recent.outputSubtitle', { topic: titleOfRel(topicRel) })
    : pageTypeStyle(type).label
  return { entry, title, subtitle, tile: type }
}
