// The filters above the table.

import { CircleDashed, FileText } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { Button } from '../ui/index.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { formatOptions, topicOptions } from './filterOptions.tsx'
import { MultiSelectFilter } from './MultiSelectFilter.tsx'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'

/**
 * Offers a filter by format and one by topic, and a button that clears them once either is in use.
 * Choices are written straight to the filter store. The formats are read from there too, but the
 * chosen topics come in as a prop from the page, as do the topics on offer.
 */
export interface ToolbarProps {
  /** Null while the topics are not known. */
  topics: readonly WikiPageEntry[] | null
  /** The topics chosen in the filter. */
  topicFilter: readonly string[]
}

/**
 * While the topics are null their filter is left out, yet the clear button still appears if a
 * topic is chosen. A search text alone does not bring it up.
 */
export function Toolbar({ topics, topicFilter }: ToolbarProps) {
  const { t } = useTranslation('materials')
  const filters = useMaterialsFilterStore()
  return (
    <div
      role="toolbar"
      aria-label={t('page.filtersLabel')}
      className="flex h-10 shrink-0 items-start gap-2 px-gutter pt-0.5"
    >
      <MultiSelectFilter
        label={t('page.formatFilter')}
        icon={<FileText />}
        width={216}
        options={formatOptions()}
        selected={filters.formats}
        onChange={filters.setFormats}
      />
      {topics && (
        <MultiSelectFilter
          label={t('page.topicFilter')}
          icon={<CircleDashed />}
          width={260}
          options={topicOptions(topics)}
          selected={topicFilter}
          searchPlaceholder={t('page.findTopic')}
          onChange={filters.setTopics}
        />
      )}
      {(filters.formats.length > 0 || topicFilter.length > 0) && (
        <Button variant="ghost" size="sm" onClick={filters.clearFilters}>
          {t('page.clearFilters')}
        </Button>
      )}
    </div>
  )
}
