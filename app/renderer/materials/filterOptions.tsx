// What the table of sources can be filtered by.

import type { BookFormat } from '@quillmere/core/sourceFormats.ts'
import { CircleDashed } from 'lucide-react'
import { TopicStatusRing } from '../filing/TopicStatusMarks.tsx'
import { i18n } from '../i18n/index.ts'
import { TypeTile } from '../ui/index.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import type { FilterOption } from './MultiSelectFilter.tsx'
import { UNCLASSIFIED_FILTER } from './materialList.ts'

/** The names of the formats, in the order of the menu. */
const FORMAT_NAMES: Record<BookFormat, () => string> = {
  // A function, so that the text is looked up when the menu is built and not once when the module
  // loads.
  epub: () => i18n.t('materials:formatOption.epub'),
  pdf: () => 'PDF',
  article: () => i18n.t('materials:formatOption.article'),
  transcript: () => i18n.t('materials:formatOption.transcript'),
}

/**
 * Object.keys returns these string keys in the order they are written above, which makes that the
 * order of the menu. The record type demands a name for each format, so a new format does not
 * compile without one.
 */
export function formatOptions(): FilterOption[] {
  const formats = Object.keys(FORMAT_NAMES) as BookFormat[]
  return formats.map((value) => ({
    value,
    label: FORMAT_NAMES[value](),
    mark: <TypeTile kind={value} size="sm" />,
  }))
}

/**
 * The entry for sources without a topic comes first, and with an empty list it stands alone
 * without a line below. Topics are told apart by rel, so two may share a title.
 */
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
