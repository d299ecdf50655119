// The directory of suggested feeds as a screen, from which feeds are also added by address and exported.

import { BellOff, ChevronDown, Download, Plus } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import type { FeedDirectory } from '../../feeds/directory/directoryTypes.ts'
import type { FeedFolder } from '../../feeds/feed.ts'
import { ALL_FEEDS } from '../../feeds/scope.ts'
import { logLoadFailure } from '../../feeds/store/inboxLists.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  ScreenHeader,
} from '../../ui/index.ts'
import { BulkActionBar, BulkButton } from '../../widgets/BulkActionBar.tsx'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'
import { FeedsLoadingSkeleton, NoRows } from '../emptyLists.tsx'
import {
  DirectoryCategoryFilter,
  DirectoryHideFilter,
  DirectoryLanguageFilter,
  DirectoryStatusFilter,
} from '../filters/directoryFilters.tsx'
import { FilterBar, FilterSearchBox, ResetFiltersButton } from '../filters/FilterBars.tsx'
import { useRowSelection } from '../useRowSelection.ts'
import { AddSourceDialog } from './AddSourceDialog.tsx'
import { DirectoryTable } from './DirectoryTable.tsx'
import {
  type DirectoryFilters,
  type DirectoryRow,
  defaultDirectoryFilters,
  filterDirectory,
  isDefaultDirectoryFilters,
} from './directoryRows.ts'
import { FolderPicker } from './FolderPicker.tsx'
import { followIntoFolder, followIntoNewFolder, unsubscribeWithUndo } from './feedActions.ts'
import { exportFeedsOpml } from './opmlFiles.ts'

/**
 * A dynamic import, so the directory is not loaded until the page first asks for it. The module is
 * cached after that, and opening the page again does not load it a second time.
 */
const feedDirectoryModule = () => import('../../feeds/directory/feedDirectory.ts')

/** `onOpenInbox` leads back to the feeds tab. */
export function DiscoverPage({ onOpenInbox }: { onOpenInbox(): void }) {
  const { t } = useTranslation('feeds')
  const [isAdding, setIsAdding] = useState(false)
  // Null until the import resolves. The skeleton takes the place of the table meanwhile, while the
  // header and the dialog for adding a feed already work.
  const [directory, setDirectory] = useState<FeedDirectory | null>(null)
  // The empty dependency list makes this run on mount only, so the localized directory is chosen
  // once and keeps its identity across renders. The memoized rows in SuggestedFeeds rely on that.
  useEffect(() => {
    feedDirectoryModule().then((module) => setDirectory(module.loadLocalizedFeedDirectory()), logLoadFailure)
  }, [])

  function showManager(): void {
    // Reads the actions through getState instead of the hook, because this component shows nothing
    // from the store and need not render again when it changes.
    const { setScope, setFeedView } = useInboxStore.getState()
    setScope(ALL_FEEDS)
    setFeedView('manage')
    // Called last, so that the feeds tab opens with its scope and view already set to the manager
    // of all feeds.
    onOpenInbox()
  }

  return (
    <>
      <ScreenHeader
        actions={
          <>
            <Button onClick={() => setIsAdding(true)}>
              <Plus />
              {t('addSource.title')}
            </Button>
            <OpmlMenu />
          </>
        }
      >
        <PageBreadcrumb
          items={[
            { label: t('nav.feeds') },
            { label: t('views.manage'), onClick: showManager },
            { label: t('nav.discover') },
          ]}
        />
      </ScreenHeader>
      {directory ? <SuggestedFeeds categories={directory.categories} /> : <FeedsLoadingSkeleton />}
      <AddSourceDialog open={isAdding} onOpenChange={setIsAdding} />
    </>
  )
}

function OpmlMenu() {
  const { t } = useTranslation('feeds')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger render={<Button variant="outline" />}>
        OPML
        <ChevronDown className="size-3.5" />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onClick={exportFeedsOpml}>
          <Download />
          {t('discover.export')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Mounted only once the directory is there, so its filters and selection start fresh with each
 * visit to the page. Data runs one way: the filters and the followed feeds give the rows, the rows
 * and the selection give the bulk bar, and the chips replace the filters.
 */
function SuggestedFeeds({ categories }: Pick<FeedDirectory, 'categories'>) {
  const { t } = useTranslation('feeds')
  const feeds = useInboxStore((inbox) => inbox.feeds)
  const folders = useInboxStore((inbox) => inbox.folders)
  const [filters, setFilters] = useState(defaultDirectoryFilters)
  // The filters object doubles as a key. A change makes a new object, while other renders keep the
  // same one, so its identity tells the selection here and the table's listKey below whether the
  // filters have changed.
  const selection = useRowSelection(filters)
  // The map finds the followed feed of an entry by its URL, so an entry counts as followed only if
  // the two URLs are identical strings. Following or unfollowing replaces the feeds in the store,
  // which recomputes the rows.
  const rows = useMemo(
    () => filterDirectory(categories, new Map(feeds.map((feed) => [feed.url, feed])), filters),
    [categories, feeds, filters],
  )
  // Taken from the filtered rows, so the bulk bar acts only on what the table currently lists. If
  // three URLs are selected and the filters leave two of them, the bar gets two rows, and with
  // none left it disappears.
  const selectedRows = rows.filter(({ entry }) => selection.selected.has(entry.url))
  // Replaces only the fields in the patch. With q set to 'news', change({ lang: 'en' }) keeps the
  // search text and narrows it to English.
  const change = (patch: Partial<DirectoryFilters>) => setFilters({ ...filters, ...patch })
  const reset = () => setFilters(defaultDirectoryFilters)

  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <FilterBar className="pt-1 pb-2">
        <FilterSearchBox
          value={filters.q}
          placeholder={t('discover.searchPlaceholder')}
          onChange={(q) => change({ q })}
        />
        <DirectoryCategoryFilter
          categories={categories}
          selected={filters.categoryIds}
          onChange={(categoryIds) => change({ categoryIds })}
        />
        <DirectoryStatusFilter status={filters.status} onChange={(status) => change({ status })} />
        <DirectoryLanguageFilter lang={filters.lang} onChange={(lang) => change({ lang })} />
        <DirectoryHideFilter hide={filters.hide} onChange={(hide) => change({ hide })} />
        {!isDefaultDirectoryFilters(filters) && <ResetFiltersButton onClick={reset} />}
      </FilterBar>
      <DirectoryTable
        rows={rows}
        folders={folders}
        selection={selection}
        listKey={filters}
        empty={<NoRows title={t('discover.noMatch')} onReset={reset} />}
      />
      {selectedRows.length > 0 && <DirectoryBulkBar rows={selectedRows} folders={folders} onClear={selection.clear} />}
    </div>
  )
}

interface DirectoryBulkBarProps {
  rows: readonly DirectoryRow[]
  folders: readonly FeedFolder[]
  onClear(): void
}

/**
 * Splits a mixed selection so that each button works on its own part. Of five selected rows with
 * two followed, three can be followed and two unfollowed. A button whose part is empty is
 * disabled, and the picker's hint changes as soon as the selection contains a followed feed.
 */
function DirectoryBulkBar({ rows, folders, onClear }: DirectoryBulkBarProps) {
  const { t } = useTranslation('feeds')
  const entries = rows.filter(({ feed }) => !feed).map(({ entry }) => entry)
  // An empty array adds nothing to the result of flatMap, so rows without a feed drop out and the
  // type becomes a list of feeds without undefined.
  const followed = rows.flatMap(({ feed }) => feed ?? [])
  // Clearing first is possible because entries and followed were computed in this render and the
  // action keeps them. The bar goes away at once, without waiting for the action's result.
  function run(action: () => unknown): void {
    onClear()
    action()
  }
  return (
    <BulkActionBar label={t('bulk.label')} clearLabel={t('bulk.clear')} onClear={onClear}>
      <FolderPicker
        folders={folders}
        hint={t(followed.length > 0 ? 'discover.pickFolderSkip' : 'discover.pickFolder')}
        side="top"
        onPick={(folderId) => run(() => followIntoFolder(entries, folderId))}
        onCreate={(name) => run(() => followIntoNewFolder(entries, name))}
        trigger={
          <BulkButton disabled={entries.length === 0}>
            <Plus />
            {t('discover.subscribeTo')}
          </BulkButton>
        }
      />
      <BulkButton
        variant="destructive-ghost"
        disabled={followed.length === 0}
        onClick={() => run(() => unsubscribeWithUndo(followed))}
      >
        <BellOff />
        {t('discover.unsubscribe')}
      </BulkButton>
    </BulkActionBar>
  )
}
