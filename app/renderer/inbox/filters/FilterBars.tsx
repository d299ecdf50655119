// The row above a list of the feeds: its search, its chips, a way to reset them, and the list's own buttons.

import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { FeedFolder } from '../../feeds/feed.ts'
import {
  type FeedFilters,
  type FeedManageFilters,
  isDefaultFeedFilters,
  isDefaultManageFilters,
} from '../../feeds/filters.ts'
import type { FeedGroup } from '../../feeds/scope.ts'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, SearchField } from '../../ui/index.ts'
import { FolderFilter, HealthFilter, StatusFilter } from './choiceFilters.tsx'
import { FeedFilter } from './FeedFilter.tsx'
import { TimeFilter } from './TimeFilter.tsx'

export interface FilterBarProps {
  /** A `FilterSearchBox`, the chips, and a `ResetFiltersButton` while any filter is set. */
  children: ReactNode
  actions?: ReactNode
  className?: string | undefined
}

/** The chips take a line of their own in a narrow pane, below the search and the actions. */
export function FilterBar({ children, actions, className }: FilterBarProps) {
  // The width that counts is that of the pane, through the container query, not that of the
  // window. Below 800px the search, the actions and the empty full-width div all have order -1, so
  // they come before the chips in that sequence, and the div forces the line break. From 800px on
  // the div is hidden, and the automatic margin pushes the actions to the right end.
  return (
    <div className={cn('@container shrink-0 px-gutter pb-3', className)}>
      <div className="flex flex-wrap items-center gap-x-1.5 gap-y-1">
        {children}
        {actions && <div className="@max-[800px]:-order-1 ml-auto flex items-center gap-2">{actions}</div>}
        <div className="-order-1 @min-[800px]:hidden basis-full" />
      </div>
    </div>
  )
}

export interface FilterSearchBoxProps {
  value: string
  placeholder: string
  onChange(value: string): void
}

/**
 * Holds no text of its own: each change goes straight to the owner, which must pass the new value
 * back. The negative order keeps the box ahead of the chips wherever it stands among the children.
 */
export function FilterSearchBox({ value, placeholder, onChange }: FilterSearchBoxProps) {
  const { t } = useTranslation(['feeds', 'materials'])
  return (
    <SearchField
      label={t('filter.search')}
      clearLabel={t('materials:filters.clearSearch')}
      placeholder={placeholder}
      value={value}
      onValueChange={onChange}
      className="-order-1 mr-0.5 @min-[800px]:w-70 @max-[800px]:flex-[1_1_160px]"
    />
  )
}

/**
 * The callback is called without the click event, so an `onReset` handed in here never receives an
 * argument.
 */
export function ResetFiltersButton({ onClick }: { onClick(): void }) {
  const { t } = useTranslation('feeds')
  return (
    <Button variant="ghost" size="sm" onClick={() => onClick()}>
      {t('filter.reset')}
      <X className="size-3.5" />
    </Button>
  )
}

/**
 * `onChange` gets a patch with only the changed keys, which the owner has to merge into its
 * filters. `children` is left out because each bar builds its own.
 */
interface BarOf<Filters> extends Omit<FilterBarProps, 'children'> {
  filters: Filters
  onChange(patch: Partial<Filters>): void
  onReset(): void
}

export interface StreamFiltersBarProps extends BarOf<FeedFilters> {
  groupedFeeds: boolean
  feedGroups: readonly FeedGroup[]
  /**
   * Starts of local days in milliseconds, as `TimeFilter` looks them up.
   */
  itemDays: ReadonlySet<number>
  searchPlaceholder: string
}

export function StreamFiltersBar(props: StreamFiltersBarProps) {
  // What remains in `bar` is `actions` and `className`. A new prop of this bar has to be taken out
  // here too, or it is spread into `FilterBar`.
  const { filters, groupedFeeds, feedGroups, itemDays, searchPlaceholder, onChange, onReset, ...bar } = props
  return (
    <FilterBar {...bar}>
      <FilterSearchBox value={filters.q} placeholder={searchPlaceholder} onChange={(q) => onChange({ q })} />
      <TimeFilter time={filters.time} itemDays={itemDays} onChange={(time) => onChange({ time })} />
      <StatusFilter status={filters.status} onChange={(status) => onChange({ status })} />
      <FeedFilter
        groups={feedGroups}
        grouped={groupedFeeds}
        selected={filters.feedIds}
        onChange={(feedIds) => onChange({ feedIds })}
      />
      {!isDefaultFeedFilters(filters) && <ResetFiltersButton onClick={onReset} />}
    </FilterBar>
  )
}

export interface ManageFiltersBarProps extends BarOf<FeedManageFilters> {
  /**
   * Hides the chip alone; `filters.folderIds` stays as it is. Shown unless it is set to false.
   */
  showFolders?: boolean
  folders: readonly FeedFolder[]
  /**
   * Adds a choice with the id null after the folders, for the feeds that are in none.
   */
  hasUnfiled: boolean
}

export function ManageFiltersBar(props: ManageFiltersBarProps) {
  // `showFolders` and the other named props are consumed here, so that only the frame's own props
  // reach `FilterBar`.
  const { filters, showFolders = true, folders, hasUnfiled, onChange, onReset, ...bar } = props
  const { t } = useTranslation('feeds')
  return (
    <FilterBar {...bar}>
      <FilterSearchBox value={filters.q} placeholder={t('filter.searchFeeds')} onChange={(q) => onChange({ q })} />
      {showFolders && (
        <FolderFilter
          options={hasUnfiled ? [...folders, { id: null, name: t('unfiled') }] : folders}
          selected={filters.folderIds}
          onChange={(folderIds) => onChange({ folderIds })}
        />
      )}
      <HealthFilter health={filters.health} onChange={(health) => onChange({ health })} />
      {!isDefaultManageFilters(filters) && <ResetFiltersButton onClick={onReset} />}
    </FilterBar>
  )
}
