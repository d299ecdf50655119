// What the table of sources can be filtered by.

import { CircleDashed } from 'lucide-react'
import { TopicStatusRing } from '../filing/TopicStatusMarks.tsx'
import { i18n } from '../i18n/index.ts'
import type { BookFormat } from '../library/book.ts'
import { TypeTile } from '../ui/index.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import type { FilterOption } from './MultiSelectFilter.tsx'
import { UNCLASSIFIED_FILTER } from './materialList.ts'

const FORMATS: ReadonlyArray<{ value: BookFormat; label: () => string }> = [
  { value: 'epub', label: () => i18n.t('materials:formatOption.epub') },
  { value: 'pdf', label: () => 'PDF' },
  { value: 'article', label: () => i18n.t('materials:formatOption.article') },
  { value: 'transcript', label: () => i18n.t('materials:formatOption.transcript') },
]

export function formatOptions(): FilterOption[] {
  return FORMATS.map(({ value, label }) => ({ value, label: label(), mark: <TypeTile kind={value} size="sm" /> }))
}

export function topicOptions(topics: readonly WikiPageEntry[]): FilterOption[] {
  return [
    {
      value: UNCLASSIFIED_FILTER,
      label: i18n.t('materials:page.unclassified'),
      hint: i18n.t('materials:page.unclassifiedOptionHint'),
      mark: <CircleDashed className="size-3.5 text-ink-3" />,
      divider: topics.length > 0,
    },
    ...topics.map(({ rel, title, status }) => ({
      value: rel,
      label: title,
      mark: <TopicStatusRing status={status} />,
    })),
  ]
}
