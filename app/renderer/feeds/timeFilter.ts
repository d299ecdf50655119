// The days from which the stream shows items. A day is named by its key: its local midnight in milliseconds.

import { i18n } from '../i18n/index.ts'
import { formatShortDate } from '../i18n/shortDate.ts'

export const TIME_FILTER_PRESETS = ['today', 'yesterday', 'last7', 'all'] as const
export type TimePreset = (typeof TIME_FILTER_PRESETS)[number]

/** Day keys, both included. */
export interface DayRange {
  from: number
  to: number
}

export type TimeFilterValue = TimePreset | DayRange

const DAYS_BACK = { today: { from: 0, to: 0 }, yesterday: { from: 1, to: 1 }, last7: { from: 6, to: 0 } }

export function startOfLocalDay(ms: number): number {
  return addLocalDays(ms, 0)
}

/** Counts by the calendar, since a day with a clock change has 23 or 25 hours. */
export function addLocalDays(day: number, count: number): number {
  const date = new Date(day)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + count).getTime()
}

export function timePresetRange(preset: TimePreset, now = Date.now()): DayRange | null {
  if (preset === 'all') return null
  const { from, to } = DAYS_BACK[preset]
  return { from: addLocalDays(now, -from), to: addLocalDays(now, -to) }
}

export function resolveTimeFilter(time: TimeFilterValue, now = Date.now()): DayRange | null {
  return typeof time === 'string' ? timePresetRange(time, now) : time
}

/** Days picked in the calendar count as the preset that covers the same days. */
export function timePresetOf(time: TimeFilterValue, now = Date.now()): TimePreset | null {
  if (typeof time === 'string') return time
  const same = TIME_FILTER_PRESETS.find((preset) => {
    const range = timePresetRange(preset, now)
    return range?.from === time.from && range.to === time.to
  })
  return same ?? null
}

export function timePresetLabel(preset: TimePreset): string {
  return i18n.t(`feeds:time.presets.${preset}`)
}

export function timeFilterLabel(time: TimeFilterValue, now = Date.now()): string {
  if (typeof time === 'string') return timePresetLabel(time)
  const preset = timePresetOf(time, now)
  if (preset) return timePresetLabel(preset)
  return (time.from === time.to ? [time.from] : [time.from, time.to]).map(formatShortDate).join(' – ')
}
