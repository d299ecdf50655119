// The screen on which the user adds feeds, moves them into folders, pauses them and unsubscribes.

import { BellOff, FolderInput, Pause, Play, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { FeedFolder } from '../../feeds/feed.ts'
import { isDefaultManageFilters } from '../../feeds/filters.ts'
import { effectiveFolderId } from '../../feeds/scope.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { Button } from '../../ui/index.ts'
import { BulkActionBar, BulkButton } from '../../widgets/BulkActionBar.tsx'
import { FeedsLoadingSkeleton, NoFeedsYet, NoRows } from '../emptyLists.tsx'
import { FeedsHeader, RefreshButton } from '../FeedsHeader.tsx'
import { ManageFiltersBar } from '../filters/FilterBars.tsx'
import { useRowSelection } from '../useRowSelection.ts'
import { AddSourceDialog } from './AddSourceDialog.tsx'
import { FeedManagerTable } from './FeedManagerTable.tsx'
import { FolderPicker } from './FolderPicker.tsx'
import {
  createFolderAndMove,
  moveFeedsToFolder,
  renameFeedFolder,
  toggleFeedsPaused,
  unsubscribeWithUndo,
} from './feedActions.ts'
import { type FeedManageRow, manageFeedRows } from './manageRows.ts'

/**
 * The dialog and its open state live here, not in `FollowedFeeds`, which returns different trees
 * while loading, without feeds and with feeds. Adding the first feed swaps the empty screen for
 * the table, and the dialog stays mounted through that.
 */
export function ManageView({ onDiscover }: { onDiscover(): void }) {
  const { t } = useTranslation('feeds')
  const [isAdding, setIsAdding] = useState(false)
  return (
    <>
      <FeedsHeader label={t('views.manage')} actions={<RefreshButton />} />
      <FollowedFeeds onDiscover={onDiscover} onAdd={() => setIsAdding(true)} />
      <AddSourceDialog open={isAdding} onOpenChange={setIsAdding} />
    </>
  )
}

function FollowedFeeds({ onDiscover, onAdd }: { onDiscover(): void; onAdd(): void }) {
  const { t } = useTranslation('feeds')
  // The selector builds a new array on each call. `useShallow` compares the entries one by one, so
  // a change elsewhere in the store does not render this screen again.
  const [feeds, folders, items, scope, filters, sort] = useInboxStore(
    useShallow((inbox) => [
      inbox.feeds,
      inbox.folders,
      inbox.items,
      inbox.scope,
      inbox.manageFilters,
      inbox.manageSort,
    ]),
  )
  // True only while there is nothing to show yet. A later refresh also sets `loading`, but with
  // feeds present the table stays on screen.
  const isFirstLoad = useInboxStore((inbox) => inbox.loading && inbox.feeds.length === 0)
  // Read without subscribing, as these are only called from handlers and never shown.
  const { setManageFilters, resetManageFilters, setManageSort, setFeedView } = useInboxStore.getState()
  const selection = useRowSelection(filters)
  // Ticking a checkbox renders this component again, and the memo spares filtering and sorting all
  // feeds for that. It has to stand above the early returns, because React needs the same hooks in
  // the same order on each render.
  const rows = useMemo(
    () => manageFeedRows(feeds, items, scope, filters, sort, folders),
    [feeds, items, scope, filters, sort, folders],
  )

  // Must come before the check for no feeds: during the first load the list is empty as well, and
  // the user would be told that nothing is followed.
  if (isFirstLoad) return <FeedsLoadingSkeleton />
  if (feeds.length === 0) return <NoFeedsYet onAdd={onAdd} onDiscover={onDiscover} />

  // Bulk actions reach only rows that are listed. If 'a' and 'b' are selected but only 'a' is
  // among `rows`, the bar gets 'a' alone, and with no match it is not drawn.
  const selectedRows = rows.filter(({ feed }) => selection.selected.has(feed.id))
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ManageFiltersBar
        filters={filters}
        folders={folders}
        hasUnfiled={feeds.some((feed) => effectiveFolderId(feed, folders) === null)}
        onChange={setManageFilters}
        onReset={resetManageFilters}
        className="pt-1 pb-2"
        actions={
          <>
            <Button variant="outline" size="sm" onClick={() => onDiscover()}>
              {t('page.discoverMore')}
            </Button>
            <Button variant="outline" size="sm" onClick={onAdd}>
              <Plus className="size-3.5" />
              {t('filter.addFeed')}
            </Button>
          </>
        }
      />
      <FeedManagerTable
        rows={rows}
        folders={folders}
        sort={sort}
        selection={selection}
        filterKey={filters}
        onSort={setManageSort}
        onFocusFeed={(feedId) => setFeedView('stream', { feedIds: [feedId], time: 'all' })}
        empty={
          isDefaultManageFilters(filters) ? (
            <NoRows title={t('page.noFeeds')} />
          ) : (
            <NoRows title={t('page.noMatchingFeeds')} onReset={resetManageFilters} />
          )
        }
      />
      {selectedRows.length > 0 && <ManagerBulkBar rows={selectedRows} folders={folders} onClear={selection.clear} />}
    </div>
  )
}

interface ManagerBulkBarProps {
  rows: readonly FeedManageRow[]
  folders: readonly FeedFolder[]
  onClear(): void
}

/**
 * Expects at least one row, which the caller ensures. With none, `every` would be true and the bar
 * would offer to resume nothing.
 */
function ManagerBulkBar({ rows, folders, onClear }: ManagerBulkBarProps) {
  const { t } = useTranslation('feeds')
  const feeds = rows.map(({ feed }) => feed)
  const feedIds = feeds.map(({ id }) => id)
  // One active feed is enough to offer Pause: with one active and one paused feed this is false.
  // Resume appears only when all of them are paused.
  const areAllPaused = feeds.every(({ enabled }) => !enabled)
  // Null is a real value here, meaning no folder, so undefined has to stand for a mixed selection.
  // Rows in 'Nature' and 'Print' give undefined: the picker ticks no folder and accepts any
  // choice. If all rows are in 'Nature', that folder is ticked and picking it again does nothing.
  const firstFolderId = rows[0]?.folderId
  // Clearing the selection first removes the bar, yet the action still gets its feeds, because
  // `feeds` and `feedIds` belong to the render in which the click happened. Renaming a folder does
  // not pass through here, so the selection survives it.
  function run(action: () => unknown): void {
    onClear()
    action()
  }
  return (
    <BulkActionBar label={t('bulk.label')} clearLabel={t('bulk.clear')} onClear={onClear}>
      <FolderPicker
        folders={folders}
        current={rows.every(({ folderId }) => folderId === firstFolderId) ? firstFolderId : undefined}
        side="top"
        onPick={(folderId) => run(() => moveFeedsToFolder(feedIds, folderId))}
        onCreate={(name) => run(() => createFolderAndMove(feedIds, name))}
        onRename={renameFeedFolder}
        trigger={
          <BulkButton>
            <FolderInput />
            {t('bulk.moveTo')}
          </BulkButton>
        }
      />
      <BulkButton onClick={() => run(() => toggleFeedsPaused(feedIds))}>
        {areAllPaused ? <Play /> : <Pause />}
        {t(areAllPaused ? 'bulk.resume' : 'bulk.pause')}
      </BulkButton>
      <BulkButton variant="destructive-ghost" onClick={() => run(() => unsubscribeWithUndo(feeds))}>
        <BellOff />
        {t('discover.unsubscribe')}
      </BulkButton>
    </BulkActionBar>
  )
}
