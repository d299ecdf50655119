// The chips of the directory of suggested feeds.

import { CircleDot, EyeOff, Languages, LayoutGrid } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { fewBadges, MultiChoiceChip, SingleChoiceChip } from './FilterChip.tsx'

/**
 * The array order is the order of the options in the chip. Each value also ends a translation key,
 * so 'subscribed' is labelled by discover.filter.status.subscribed, and a new value needs such a
 * key in the feeds namespace. 'all' is not listed, because the chip takes it separately as its
 * unfiltered value.
 */
export const DIRECTORY_STATUS_FILTERS = ['subscribed', 'unsubscribed'] as const
export const DIRECTORY_LANGUAGE_FILTERS = ['zh', 'en'] as const
export const HIDEABLE_DIRECTORY_TAGS = ['paywall', 'frequent', 'wechat'] as const

type Status = (typeof DIRECTORY_STATUS_FILTERS)[number] | 'all'
type Language = (typeof DIRECTORY_LANGUAGE_FILTERS)[number] | 'all'
/**
 * Derived from the array, so a tag added there becomes hideable here without a second edit, and it
 * then needs a discover.tags label as well.
 */
export type HideableTag = (typeof HIDEABLE_DIRECTORY_TAGS)[number]

export interface DirectoryCategoryFilterProps {
  categories: ReadonlyArray<{ id: string; title: string }>
  selected: readonly string[]
  onChange(selected: string[]): void
}

export function DirectoryCategoryFilter({ categories, selected, onChange }: DirectoryCategoryFilterProps) {
  const { t } = useTranslation('feeds')
  // Filtering the categories rather than the selection puts the titles in directory order and
  // drops ids that no category has. With categories a, b, c and the selection c, a, x, the titles
  // are those of a and c.
  const titles = categories.filter(({ id }) => selected.includes(id)).map(({ title }) => title)
  return (
    <MultiChoiceChip
      icon={<LayoutGrid />}
      label={t('discover.columns.category')}
      options={categories.map(({ id, title }) => ({ value: id, label: title }))}
      selected={selected}
      badges={fewBadges(titles, t('discover.filter.multipleCategories'))}
      onChange={onChange}
    />
  )
}

export function DirectoryStatusFilter({ status, onChange }: { status: Status; onChange(status: Status): void }) {
  const { t } = useTranslation('feeds')
  return (
    <SingleChoiceChip
      icon={<CircleDot />}
      label={t('filter.statusLabel')}
      options={DIRECTORY_STATUS_FILTERS.map((value) => ({ value, label: t(`discover.filter.status.${value}`) }))}
      value={status}
      unfiltered="all"
      onChange={onChange}
    />
  )
}

export function DirectoryLanguageFilter({ lang, onChange }: { lang: Language; onChange(lang: Language): void }) {
  const { t } = useTranslation('feeds')
  return (
    <SingleChoiceChip
      icon={<Languages />}
      label={t('discover.filter.langLabel')}
      options={DIRECTORY_LANGUAGE_FILTERS.map((value) => ({ value, label: t(`discover.filter.lang.${value}`) }))}
      value={lang}
      unfiltered="all"
      onChange={onChange}
    />
  )
}

export interface DirectoryHideFilterProps {
  hide: readonly HideableTag[]
  onChange(hide: HideableTag[]): void
}

export function DirectoryHideFilter({ hide, onChange }: DirectoryHideFilterProps) {
  const { t } = useTranslation('feeds')
  // Built before the JSX because the labels serve twice, as the options and as the badges. The
  // badges therefore follow the order of HIDEABLE_DIRECTORY_TAGS, not the order of ticking, and at
  // most three can appear.
  const options = HIDEABLE_DIRECTORY_TAGS.map((value) => ({ value, label: t(`discover.tags.${value}.label`) }))
  return (
    <MultiChoiceChip
      icon={<EyeOff />}
      label={t('discover.filter.hideLabel')}
      options={options}
      selected={hide}
      badges={options.filter(({ value }) => hide.includes(value)).map(({ label }) => label)}
      onChange={onChange}
    />
  )
}
