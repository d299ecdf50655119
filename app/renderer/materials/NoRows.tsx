// Shown in place of the rows: while the library is loading, after an error, and when no source matches.

import { damagedLibraryIn } from '@quillmere/core/db/damage.ts'
import { useTranslation } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { EmptyState, ErrorState, Skeleton } from '../ui/index.ts'
import { columns } from './columns.ts'
import { UNCLASSIFIED_FILTER } from './materialList.ts'
import { OpenBookPicture } from './OpenBookPicture.tsx'
import type { Materials } from './useMaterials.ts'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'

/** The message stands a little above the middle, where the eye looks first. */
const centred = 'flex-1 pb-44'

/**
 * The order of the checks decides the message: a failed load comes first, then a running one, and
 * the reasons for an empty list follow once loading is over. The table renders this component
 * while the list is loading or has no rows.
 */
export function NoRows({ materials, rowHeight }: { materials: Materials; rowHeight: number }) {
  const { t } = useTranslation('materials')
  const { books, error, loadBooks } = useBookStore()
  const { query, formats } = useMaterialsFilterStore()
  const { isLoading, topicFilter } = materials

  // An error counts only while the list is still loading. One that is set later does not push
  // aside a message about the loaded books.
  if (isLoading && error !== null) {
    // A path means that the error tells of a damaged library, and the hint then names it in text
    // that can be selected and copied. Other errors get the general hint.
    const path = damagedLibraryIn(error)
    return (
      <ErrorState
        title={t('page.loadFailed')}
        description={
          path ? (
            <span className="wrap-anywhere select-text">{t('page.damagedHint', { path })}</span>
          ) : (
            t('page.loadFailedHint')
          )
        }
        retryLabel={t('page.retry')}
        onRetry={loadBooks}
        className={centred}
      />
    )
  }
  if (isLoading) return <LoadingRows label={t('page.loading')} rowHeight={rowHeight} />

  // Any topic chosen besides the unclassified entry makes this false.
  const isUnsortedOnly = topicFilter.length === 1 && topicFilter[0] === UNCLASSIFIED_FILTER
  // With a format or a search text set as well, these could be what emptied the list, and it would
  // be wrong to say that all sources have a topic.
  if (isUnsortedOnly && formats.length === 0 && query.trim() === '') {
    return <EmptyState title={t('page.allAssigned')} className={centred} />
  }
  // Looks at the books of the store, not at the filtered rows, to tell an empty library from
  // filters that match nothing.
  if (books.length === 0) {
    return <EmptyState picture={<OpenBookPicture />} title={t('page.emptyLibrary')} className={centred} />
  }
  return <EmptyState title={t('page.noMatch')} className={centred} />
}

/**
 * Used in turn, so row 7 takes index 7 % 5 = 2, which is 64%. The class names are written out in
 * full because Tailwind finds them by scanning the source text.
 */
const titleWidths = ['w-[52%]', 'w-[38%]', 'w-[64%]', 'w-[45%]', 'w-[30%]']

/**
 * Uses the table's column classes and its row height, so the grey bars stand where the cells will
 * appear. Rows beyond the visible height are cut off.
 */
function LoadingRows({ label, rowHeight }: { label: string; rowHeight: number }) {
  return (
    <div role="status" aria-label={label} className="overflow-hidden">
      {Array.from({ length: 20 }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows have no other identity
        <div key={row} className="flex items-center px-gutter" style={{ height: rowHeight }}>
          <div className={columns.select} />
          <div className={columns.tile}>
            <Skeleton className="size-5.5 rounded-control" />
          </div>
          <div className={columns.title}>
            <Skeleton className={`h-3 ${titleWidths[row % titleWidths.length]}`} />
          </div>
          <div className={columns.topic}>
            <Skeleton className="h-3 w-28" />
          </div>
          <div className={columns.added}>
            <Skeleton className="ml-auto h-3 w-12" />
          </div>
          <div className={columns.actions} />
        </div>
      ))}
    </div>
  )
}
