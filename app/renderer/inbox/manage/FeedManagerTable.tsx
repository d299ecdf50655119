// The table of followed feeds: their folders, when they last published, and whether they can be fetched.

import { ArrowDown, ArrowUp, ChevronDown, ChevronsUpDown } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import type { FeedFolder } from '../../feeds/feed.ts'
import type { FeedManageSort } from '../../feeds/filters.ts'
import { useTranslation } from '../../i18n/index.ts'
import { Chip, cn, focusRing, Hint, NewDot, RenameField } from '../../ui/index.ts'
import { FeedIcon } from '../FeedIcon.tsx'
import { folderName } from '../feedsMode.ts'
import type { RowSelection } from '../useRowSelection.ts'
import { FeedRowMenu } from './FeedRowMenu.tsx'
import { FolderPicker } from './FolderPicker.tsx'
import { changeFeed, createFolderAndMove, moveFeedsToFolder, renameFeedFolder } from './feedActions.ts'
import { HealthCell, useRetries } from './HealthCell.tsx'
import { type FeedManageRow, nextManageSort } from './manageRows.ts'
import { SelectableTable } from './SelectableTable.tsx'
import { formatCalendarDate, formatTimeAgo, MONTH_MS } from './timeAgo.ts'

/** A narrow table hides the folders and dates to make room for the names. The row's menu can move a feed as well. */
const columns = {
  feed: 'flex min-w-0 flex-1 items-center pr-5 @max-2xl:pr-3',
  folder: 'flex w-[20%] min-w-33 max-w-52 shrink-0 pr-3 @max-xl:hidden',
  updated: 'flex w-[15%] min-w-26 max-w-36 shrink-0 @max-2xl:hidden',
  health: 'flex w-32 shrink-0 items-center gap-2',
  actions: 'flex w-7 shrink-0',
}

export interface FeedManagerTableProps {
  /**
   * Expected in display order. This component only draws the sort state and reports clicks on the
   * heads, so the caller has to sort the rows.
   */
  rows: readonly FeedManageRow[]
  /** Changes with what filters the rows. The table is then shown from its top. */
  filterKey: unknown
  folders: readonly FeedFolder[]
  sort: FeedManageSort
  /**
   * Receives the complete next sort, not just the column that was clicked.
   */
  onSort(sort: FeedManageSort): void
  selection: RowSelection
  /**
   * Called with the feed's id when its name is clicked.
   */
  onFocusFeed(feedId: string): void
  empty: ReactNode
}

/**
 * Connects the parts of a row that depend on each other: the row menu starts a rename that the
 * name cell then carries out, and the health cell shows the retry that it started itself. The
 * state for both is kept here, above the rows.
 */
export function FeedManagerTable({ filterKey, folders, sort, onSort, onFocusFeed, ...table }: FeedManagerTableProps) {
  const { t } = useTranslation('feeds')
  // A single id, so at most one name is being edited. Starting to rename another feed moves the
  // field to that row.
  const [renamedId, setRenamedId] = useState<string | null>(null)
  // Called once for the whole table. Each row then finds its own mark by feed id, so the marks do
  // not depend on the order of the rows.
  const { marks, retry } = useRetries()
  // Memoized because a new array on every render would look like a new list and send the table
  // back to its top each time. The sort is part of the key, so sorting differently also starts
  // from the top.
  const listKey = useMemo(() => [filterKey, sort], [filterKey, sort])
  // Read once per render and passed to the cells, so all ages in the table are measured from the
  // same moment.
  const now = Date.now()
  return (
    <SelectableTable
      {...table}
      label={t('filter.feed')}
      listKey={listKey}
      idOf={({ feed }) => feed.id}
      titleOf={({ feed }) => feed.title}
      head={
        <>
          <SortableHead
            by="name"
            label={t('filter.feed')}
            className={cn(columns.feed, 'pl-10')}
            sort={sort}
            onSort={onSort}
          />
          <th scope="col" className={columns.folder}>
            {t('manage.columns.folder')}
          </th>
          <SortableHead
            by="time"
            label={t('manage.columns.updated')}
            className={columns.updated}
            sort={sort}
            onSort={onSort}
          />
          <th scope="col" className={columns.health}>
            {t('filter.statusLabel')}
          </th>
          <th scope="col" aria-label={t('manage.columns.actions')} className={columns.actions} />
        </>
      }
    >
      {(row) => (
        <>
          <NameCell
            row={row}
            isRenaming={row.feed.id === renamedId}
            onRenamed={() => setRenamedId(null)}
            onClick={() => onFocusFeed(row.feed.id)}
          />
          <td className={columns.folder}>
            <FolderChip row={row} folders={folders} />
          </td>
          <UpdatedCell latestAt={row.latestAt} now={now} />
          <td className={cn(columns.health, 'whitespace-nowrap text-ink-2 text-small')}>
            <HealthCell row={row} mark={marks[row.feed.id]} onRetry={() => retry(row.feed)} />
          </td>
          <td className={columns.actions}>
            <FeedRowMenu row={row} folders={folders} onRename={() => setRenamedId(row.feed.id)} />
          </td>
        </>
      )}
    </SelectableTable>
  )
}

interface SortableHeadProps extends Pick<FeedManagerTableProps, 'sort' | 'onSort'> {
  /**
   * The sort key that this head stands for, either 'name' or 'time' in this table.
   */
  by: FeedManageSort['key']
  label: string
  className: string
}

/**
 * The keys are values of the aria-sort attribute, so the same string marks the head for assistive
 * technology and picks its arrow.
 */
const SORT_INDICATORS = { ascending: ArrowUp, descending: ArrowDown, none: ChevronsUpDown }

function SortableHead({ by, label, sort, onSort, className }: SortableHeadProps) {
  // Only the head of the current key has a direction. With the key 'name' and the direction 'asc',
  // the name head is ascending and the time head is 'none'.
  const order = sort.key !== by ? 'none' : sort.dir === 'asc' ? 'ascending' : 'descending'
  const SortIndicator = SORT_INDICATORS[order]
  return (
    <th scope="col" aria-sort={order} className={className}>
      <button
        type="button"
        onClick={() => onSort(nextManageSort(sort, by))}
        className={cn(
          'flex cursor-default items-center gap-1 rounded-badge transition-colors duration-120 hover:text-primary',
          order !== 'none' && 'text-ink',
          focusRing,
        )}
      >
        {label}
        <SortIndicator className="size-3" />
      </button>
    </th>
  )
}

interface NameCellProps {
  row: FeedManageRow
  isRenaming: boolean
  /**
   * Called when editing ends in whatever way, including without a new name.
   */
  onRenamed(): void
  onClick(): void
}

/**
 * Shows either the rename field or the name as a button, never both, so a click into the field
 * does not also trigger onClick. The slot for the dot keeps its width when there is nothing
 * unseen, which keeps the names aligned.
 */
function NameCell({ row: { feed, hasUnseen }, isRenaming, onRenamed, onClick }: NameCellProps) {
  const { t } = useTranslation('feeds')
  const { id, title } = feed
  return (
    <td className={columns.feed}>
      <FeedIcon feed={feed} size={22} />
      <span className="flex w-4.5 shrink-0 justify-center">
        {hasUnseen && <NewDot label={t('manage.hasUnseen', { title })} />}
      </span>
      {isRenaming ? (
        <RenameField
          label={t('rowMenu.nameAria', { title })}
          value={title}
          onDone={(name) => {
            // Null means that there is no new name to save. The field closes through onRenamed in
            // both cases and does not wait for changeFeed to finish.
            if (name !== null) void changeFeed(id, { title: name })
            onRenamed()
          }}
          className="-ml-1.75 font-medium font-serif text-title"
        />
      ) : (
        <Hint text={t('manage.onlyThisFeed')} align="start">
          <button
            type="button"
            onClick={onClick}
            className={cn(
              'cursor-default truncate rounded-badge font-medium font-serif text-title decoration-accent-line underline-offset-3 hover:text-primary hover:underline',
              focusRing,
            )}
          >
            {title}
          </button>
        </Hint>
      )}
    </td>
  )
}

/**
 * The chip is both the label of the feed's folder and the trigger of the picker. Its actions take
 * lists of ids, hence the array around the single id. A folderId of null stands for no folder;
 * folderName still supplies a text for it, which is drawn fainter.
 */
function FolderChip({ row: { feed, folderId }, folders }: { row: FeedManageRow; folders: readonly FeedFolder[] }) {
  const { t } = useTranslation('feeds')
  const name = folderName(folderId, folders)
  return (
    <FolderPicker
      folders={folders}
      current={folderId}
      onPick={(picked) => moveFeedsToFolder([feed.id], picked)}
      onCreate={(newName) => createFolderAndMove([feed.id], newName)}
      onRename={renameFeedFolder}
      trigger={
        <Chip
          variant="quiet"
          aria-label={t('manage.folderChipAria', { name })}
          className={cn('aria-expanded:bg-press', folderId === null && 'text-ink-3')}
        >
          <Hint text={name}>
            <span className="truncate">{name}</span>
          </Hint>
          <ChevronDown className="size-3 text-ink-3" />
        </Chip>
      }
    />
  )
}

function UpdatedCell({ latestAt, now }: { latestAt: number | null; now: number }) {
  const { t } = useTranslation('feeds')
  // A feed whose latest item is exactly MONTH_MS old is already stale, and one a millisecond
  // younger is not. A feed without items is not stale, though it gets the same faint colour. The
  // data-stale attribute tells the two apart: it is left out entirely when false, because React
  // would otherwise write the text "false" into it.
  const isStale = latestAt !== null && now - latestAt >= MONTH_MS
  return (
    <td
      data-stale={isStale || undefined}
      className={cn(columns.updated, 'text-small', isStale || latestAt === null ? 'text-ink-3' : 'text-ink')}
    >
      {latestAt === null ? (
        t('manage.noItems')
      ) : (
        <Hint text={t('manage.latestAt', { date: formatCalendarDate(latestAt, now) })}>
          <span className="truncate">{formatTimeAgo(latestAt, now)}</span>
        </Hint>
      )}
    </td>
  )
}
