// The items of the feeds in one list, with its filters above it and what can be done with a selection below.

import { ArrowUp, Bookmark, Eye, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { isDefaultFeedFilters } from '../../feeds/filters.ts'
import { feedGroupsOf, feedsInScope } from '../../feeds/scope.ts'
import { itemDaysOf } from '../../feeds/streamItems.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn } from '../../ui/index.ts'
import { BulkActionBar, BulkButton } from '../../widgets/BulkActionBar.tsx'
import { FeedsLoadingSkeleton, NoFeedsYet, NoRows } from '../emptyLists.tsx'
import { StreamFiltersBar } from '../filters/FilterBars.tsx'
import { useRowSelection } from '../useRowSelection.ts'
import { collectItems } from './collect.ts'
import { deleteItemsWithUndo, idsOf, markItemsSeenWithUndo } from './itemActions.ts'
import { StreamList } from './StreamList.tsx'
import type { Stream } from './useStream.ts'

export interface StreamViewProps {
  stream: Stream
  /** The item that is open beside the list. */
  openItemId: string | null
  onOpenItem(itemId: string): void
  onOpenBook(bookId: string): void
  onAdd(): void
  onDiscover(): void
}

/**
 * What remains in rows, the open item's id and the two open callbacks, is passed on to the list
 * unchanged.
 */
export function StreamView({ stream, onAdd, onDiscover, ...rows }: StreamViewProps) {
  const { feeds, folders, scope, filters, listed, listKey } = stream
  const { t } = useTranslation('feeds')
  // True only while there are no feeds to show yet. A later load leaves the present list on screen
  // instead of replacing it with the skeleton.
  const isFirstLoad = useInboxStore((inbox) => inbox.loading && inbox.feeds.length === 0)
  const { setFilters, resetFilters } = useInboxStore.getState()
  // This is state and not a ref, because the list and the back-to-top button need the element
  // itself. Its setter serves as the ref callback, so mounting the scroller brings a second render
  // that passes the element on.
  const [scrollRoot, setScrollRoot] = useState<HTMLElement | null>(null)
  const { selected, clear, toggleIn } = useRowSelection(listKey)
  const itemDays = useItemDays(stream)

  // Both early returns must stay below all the hooks, or the number of hooks would change between
  // renders.
  if (isFirstLoad) return <FeedsLoadingSkeleton />
  if (feeds.length === 0) return <NoFeedsYet onAdd={onAdd} onDiscover={onDiscover} />

  // The selection is narrowed to the listed items. If a and b are selected but only a is listed,
  // the bar appears for a alone, and its actions leave b untouched.
  const selectedIds = idsOf(listed.filter(({ id }) => selected.has(id)))
  // Taken from the whole list and not from the rows drawn so far, so "mark all" also reaches items
  // below the paging limit.
  const unseen = listed.filter(({ status }) => status === 'unseen')
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <StreamFiltersBar
        filters={filters}
        itemDays={itemDays}
        groupedFeeds={scope.kind === 'all'}
        feedGroups={feedGroupsOf(feeds, folders, scope)}
        searchPlaceholder={t('page.searchItems')}
        onChange={setFilters}
        onReset={resetFilters}
        className={cn('border-line border-b', rows.openItemId === null ? 'pt-1' : 'pt-3')}
        actions={
          <Button
            variant="ghost"
            size="sm"
            disabled={unseen.length === 0}
            onClick={() => markItemsSeenWithUndo(idsOf(unseen))}
            className="-mr-2.5"
          >
            {t('page.markAllSeen')}
          </Button>
        }
      />
      <div ref={setScrollRoot} className="relative flex min-h-0 flex-1 flex-col overflow-y-auto">
        <StreamList
          feeds={feeds}
          folders={folders}
          selected={selected}
          scrollRoot={scrollRoot}
          listKey={listKey}
          {...rows}
          items={listed}
          showFolders={scope.kind === 'all'}
          selecting={selectedIds.length > 0}
          onToggleRow={(id, isShiftHeld) => toggleIn(idsOf(listed))(id, isShiftHeld)}
          onFocusFeed={(feedId) => setFilters({ feedIds: [feedId] })}
          empty={
            isDefaultFeedFilters(filters) ? (
              <NoRows title={t('page.noItems')} />
            ) : (
              <NoRows title={t('page.noMatchingItems')} onReset={resetFilters} />
            )
          }
        />
      </div>
      {selectedIds.length > 0 && <StreamBulkBar itemIds={selectedIds} onClear={clear} />}
      {scrollRoot && <BackToTopButton scrollRoot={scrollRoot} lifted={selectedIds.length > 0} />}
    </div>
  )
}

/** Returns the days on which the chosen feeds have items, whatever the other filters say. */
function useItemDays({ feeds, folders, items, scope }: Stream): Set<number> {
  // Only the chosen feeds are read from the filters, so the memo below does not depend on the
  // search or the day.
  const chosen = useInboxStore((inbox) => inbox.filters.feedIds)
  return useMemo(() => {
    const inScope = feedsInScope(feeds, folders, scope).map(({ id }) => id)
    const narrowed = inScope.filter((id) => chosen.includes(id))
    // Chosen feeds outside the scope do not count. With a, b and c in scope, choosing b and d
    // leaves b. Choosing d alone leaves nothing, so all three are used, as they are when no feed
    // is chosen.
    const feedIds = new Set(narrowed.length > 0 ? narrowed : inScope)
    return itemDaysOf(items.filter(({ feedId }) => feedIds.has(feedId)))
  }, [feeds, folders, items, scope, chosen])
}

function StreamBulkBar({ itemIds, onClear }: { itemIds: readonly string[]; onClear(): void }) {
  const { t } = useTranslation('feeds')
  // Builds a click handler for an action. The ids come from the render in which the handler was
  // made, so clearing the selection first does not empty the list that the action gets. Clearing
  // also removes this bar, and the action carries on without it.
  const run = (action: (itemIds: readonly string[]) => Promise<unknown>) => () => {
    onClear()
    void action(itemIds)
  }
  return (
    <BulkActionBar label={t('bulk.label')} clearLabel={t('bulk.clear')} onClear={onClear}>
      <BulkButton onClick={run(markItemsSeenWithUndo)}>
        <Eye />
        {t('bulk.markSeen')}
      </BulkButton>
      <BulkButton onClick={run(collectItems)}>
        <Bookmark />
        {t('collect.collect')}
      </BulkButton>
      <BulkButton variant="destructive-ghost" onClick={run(deleteItemsWithUndo)}>
        <Trash2 />
        {t('bulk.delete')}
      </BulkButton>
    </BulkActionBar>
  )
}

/**
 * The button is lifted while rows are selected, to leave room for the bulk bar at the bottom.
 */
function BackToTopButton({ scrollRoot, lifted }: { scrollRoot: HTMLElement; lifted: boolean }) {
  const { t } = useTranslation('feeds')
  const [isFarDown, setIsFarDown] = useState(false)
  useEffect(() => {
    // The button appears after more than one full view: in a scroller 700px high, from 701px down.
    // Setting the same boolean again draws nothing, so this is cheap enough for each scroll event.
    const look = () => setIsFarDown(scrollRoot.scrollTop > scrollRoot.clientHeight)
    // Looks once at the start, because the element may already be scrolled and no event would
    // tell.
    look()
    scrollRoot.addEventListener('scroll', look, { passive: true })
    return () => scrollRoot.removeEventListener('scroll', look)
  }, [scrollRoot])

  // Returns after the effect has been set up, so the listener keeps working while the button is
  // hidden.
  if (!isFarDown) return null
  return (
    <Button
      variant="outline"
      size="sm"
      data-bottom-bar
      onClick={() => scrollRoot.scrollTo({ top: 0, behavior: 'smooth' })}
      className={cn(
        'absolute inset-x-0 z-bar mx-auto w-fit rounded-full border-transparent shadow-menu',
        lifted ? 'bottom-19' : 'bottom-6',
      )}
    >
      <ArrowUp className="size-3.5" />
      {t('page.backToTop')}
    </Button>
  )
}
