// Formats dates and times of day for lists.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { currentUiLanguage, i18n } from './instance.ts'

// Making a formatter takes longer than a hundred uses of it.
const formats: Record<UiLanguage, Intl.DateTimeFormat> = {
  zh: new Intl.DateTimeFormat('zh-CN', { month: 'long', day: 'numeric' }),
  en: new Intl.DateTimeFormat('en', { month: 'short', day: 'numeric' }),
}

/** Returns null for a missing or invalid time. */
export function formatShortDate(ms: number | null | undefined): string | null {
  if (!ms || ms < 0 || Number.isNaN(new Date(ms).getTime())) return null
  return formats[currentUiLanguage()].format(ms)
}

/** Returns the local time of day as HH:MM. */
export function formatClockTime(ms: number): string {
  const date = new Date(ms)
  return [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
}

/** Returns the time of day for today and yesterday, the date for anything else. */
export function formatShortTimestamp(ms: number, now = Date.now()): string {
  const date = new Date(ms)
  const time = formatClockTime(ms)
  const day = new Date(now)
  if (date.toDateString() === day.toDateString()) return i18n.t('time:today', { time })
  day.setDate(day.getDate() - 1)
  if (date.toDateString() === day.toDateString()) return i18n.t('time:yesterday', { time })
  return formatShortDate(ms) ?? ''
}
