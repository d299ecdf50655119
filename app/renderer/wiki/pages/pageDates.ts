// The dates that pages carry and page lists show.

import { localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { i18n } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'

const DAY_MS = 86_400_000
const LEAP_YEAR = 2000

/** Returns the local date as YYYY-MM-DD, as `created_at` holds it. */
export function formatDay(date = new Date()): string {
  return localDate(date.getTime())
}

/**
 * Returns the age in words, by calendar days: a minute before midnight is a day ago a minute after it. Null when `ms`
 * is not a time.
 */
export function formatRelativeEdited(ms: number | null | undefined, now = Date.now()): string | null {
  if (!ms || ms < 0 || !Number.isFinite(ms)) return null
  // The number of days is rounded, since a day with a clock change has 23 or 25 hours.
  const days = Math.round((midnightOf(now) - midnightOf(ms)) / DAY_MS)
  if (days <= 0) return i18n.t('topics:edited.today')
  if (days < 7) return i18n.t('topics:edited.daysAgo', { count: days })
  if (days < 35) return i18n.t('topics:edited.weeksAgo', { count: Math.floor(days / 7) })
  return formatShortDate(ms)
}

/** Returns the month and day of a text that begins with a date such as 2026-08-30 or 2026/8/30; null for any other. */
export function formatShortDateText(text: string | null | undefined): string | null {
  const [, month, day] = /^\s*\d{4}[-/](\d{1,2})[-/](\d{1,2})/.exec(text ?? '') ?? []
  const date = new Date(LEAP_YEAR, Number(month) - 1, Number(day))
  const exists = date.getMonth() === Number(month) - 1 && date.getDate() === Number(day)
  return exists ? formatShortDate(date.getTime()) : null
}

function midnightOf(ms: number): number {
  return new Date(ms).setHours(0, 0, 0, 0)
}
