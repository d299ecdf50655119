// The chips of the stream and of the table of feeds that offer a plain list of choices.

import { CircleDot, Folder } from 'lucide-react'
import type { FeedFilters, FeedHealth } from '../../feeds/filters.ts'
import { useTranslation } from '../../i18n/index.ts'
import { fewBadges, MultiChoiceChip, SingleChoiceChip } from './FilterChip.tsx'

/**
 * Each value is also the last part of a translation key, so a new one needs its text. The same
 * holds for the health values.
 */
export const STATUS_FILTER_OPTIONS = ['all', 'unseen', 'seen'] as const
export const HEALTH_FILTER_OPTIONS = ['ok', 'paused', 'failing'] as const

type Status = FeedFilters['status']

/**
 * Because "all" is itself an option, a click on the ticked row changes nothing; the user goes back
 * by choosing "all".
 */
export function StatusFilter({ status, onChange }: { status: Status; onChange(status: Status): void }) {
  const { t } = useTranslation('feeds')
  return (
    <SingleChoiceChip
      icon={<CircleDot />}
      label={t('filter.statusLabel')}
      options={STATUS_FILTER_OPTIONS.map((value) => ({ value, label: t(`filter.status.${value}`) }))}
      value={status}
      unfiltered="all"
      onChange={onChange}
    />
  )
}

export interface HealthFilterProps {
  health: FeedHealth | null
  onChange(health: FeedHealth | null): void
}

/**
 * Here null isn't among the options, so a click on the ticked row clears the filter: with "paused"
 * ticked, clicking it again passes null.
 */
export function HealthFilter({ health, onChange }: HealthFilterProps) {
  const { t } = useTranslation('feeds')
  return (
    <SingleChoiceChip
      icon={<CircleDot />}
      label={t('filter.statusLabel')}
      options={HEALTH_FILTER_OPTIONS.map((value) => ({ value, label: t(`filter.health.${value}`) }))}
      value={health}
      unfiltered={null}
      onChange={onChange}
    />
  )
}

export interface FolderFilterProps {
  /** The id null stands for the feeds without a folder. */
  options: ReadonlyArray<{ id: string | null; name: string }>
  selected: ReadonlyArray<string | null>
  onChange(selected: Array<string | null>): void
}

export function FolderFilter({ options, selected, onChange }: FolderFilterProps) {
  const { t } = useTranslation('feeds')
  // An id that no option has gets the name for feeds without a folder instead of being dropped, so
  // the number of names equals the number of chosen ids. From three on, `fewBadges` shows one text
  // for all.
  const names = selected.map((folderId) => options.find(({ id }) => id === folderId)?.name ?? t('unfiled'))
  return (
    <MultiChoiceChip
      icon={<Folder />}
      label={t('filter.folder')}
      options={options.map(({ id, name }) => ({ value: id, label: name }))}
      selected={selected}
      badges={fewBadges(names, t('filter.multipleFolders'))}
      onChange={onChange}
    />
  )
}
