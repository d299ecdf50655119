// The days of briefings, written YYYY-MM-DD in the local calendar: how they are shown, and how the archive groups them.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { localDate, localMidnight } from '@quillmere/core/tools/briefing/digest.ts'
import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'

export type ArchiveGroup = 'thisWeek' | 'lastWeek' | 'earlier'

const weekdayFormats: Record<UiLanguage, Intl.DateTimeFormat> = {
  zh: new Intl.DateTimeFormat('zh-CN', { weekday: 'short' }),
  en: new Intl.DateTimeFormat('en', { weekday: 'short' }),
}

export function formatMonthDay(date: string): string {
  return formatShortDate(localMidnight(date)) ?? date
}

export function formatWeekday(date: string): string {
  return weekdayFormats[currentUiLanguage()].format(localMidnight(date))
}

/** Returns the name that tabs and lists give the briefing of a day. */
export function digestName(date: string): string {
  return i18n.t('digest:tab', { date: formatMonthDay(date) })
}

/** Returns the parts of a secondary line, without those that don't apply. */
export function joinFacts(...facts: Array<string | false>): string {
  return facts.filter(Boolean).join(' · ')
}

export function addDaysToKey(date: string, days: number): string {
  return localDate(localMidnight(date, days))
}

/** Returns the Monday of the date's week. */
export function weekStartKey(date: string): string {
  return addDaysToKey(date, -((new Date(localMidnight(date)).getDay() + 6) % 7))
}

/** Groups and dates are newest first. A group without dates is left out. */
export function groupByWeek(dates: readonly string[], today: string): Map<ArchiveGroup, string[]> {
  const thisWeek = weekStartKey(today)
  const lastWeek = addDaysToKey(thisWeek, -7)
  return Map.groupBy(dates.toSorted().reverse(), (date): ArchiveGroup => {
    if (date >= thisWeek) return 'thisWeek'
    return date >= lastWeek ? 'lastWeek' : 'earlier'
  })
}
