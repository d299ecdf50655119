// Writes how long ago a feed last published, and on which day.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS
export const MONTH_MS = 30 * DAY_MS

/**
 * Largest first, because `formatTimeAgo` takes the first unit that fits.
 */
const UNITS = [
  ['time:monthsAgo', MONTH_MS],
  ['time:daysAgo', DAY_MS],
  ['time:hoursAgo', HOUR_MS],
  ['time:minutesAgo', MINUTE_MS],
] as const

/**
 * Keyed by `UiLanguage`, so a language added there doesn't compile until it has a format here.
 */
const withYear: Record<UiLanguage, Intl.DateTimeFormat> = {
  zh: new Intl.DateTimeFormat('zh-CN', { year: 'numeric', month: 'long', day: 'numeric' }),
  en: new Intl.DateTimeFormat('en', { year: 'numeric', month: 'short', day: 'numeric' }),
}

export function formatTimeAgo(time: number, now: number): string {
  for (const [key, unitMs] of UNITS) {
    // An age of 90 minutes is under a day but over an hour, and gives 1 hour. With no unit above
    // the month, 400 days give 13 months.
    if (now - time >= unitMs) return i18n.t(key, { count: Math.floor((now - time) / unitMs) })
  }
  // Reached below one minute, and for times in the future.
  return i18n.t('time:justNow')
}

/** Adds the year only when it is not the current one. */
export function formatCalendarDate(time: number, now: number): string {
  if (new Date(time).getFullYear() !== new Date(now).getFullYear()) return withYear[currentUiLanguage()].format(time)
  return formatShortDate(time) ?? ''
}
