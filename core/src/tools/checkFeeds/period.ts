// Parses the argument `period`: a span of arrival times in local time. Days are calendar days, so that a day on which
// the clocks change is covered exactly.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { isDigestDate, localDate, localMidnight } from '../briefing/digest.ts'
import { endOfLocalDay, MINUTE_MS } from '../briefing/digestWindow.ts'
import { type McpToolError, pick, toolError } from '../toolError.ts'

export const PERIOD_FORMS: BothLanguages = {
  zh: 'today、yesterday、week、7d、30d（N 天写成 Nd），2026-09-01..2026-09-20 这样的区间（单写一个 2026-09-01 就是那一天），或到分钟的 2026-10-16 08:30..2026-10-17 08:30',
  en: 'today, yesterday, week, 7d, 30d (N days as Nd), a range like 2026-09-01..2026-09-20 (a single 2026-09-01 means that day), or a minute range like 2026-10-16 08:30..2026-10-17 08:30',
}

/**
 * A Map and not a plain object, on which the input "constructor" would find an inherited function.
 */
const DAYS_BY_NAME = new Map([
  ['week', 7],
  ['month', 30],
])

/** Both bounds are inclusive. */
export interface PeriodRange {
  since: number
  /**
   * The last millisecond that belongs to the period, such as 23:59:59.999 for a whole day.
   */
  until: number
  /** The period as the answer names it. */
  label: string
}

/**
 * Tries the names and day counts first, then the dates. Lower-casing makes "1D" and " Week " work
 * but also turns the "T" of a minute into "t". The error quotes `raw`, so the user sees the input
 * unchanged.
 */
export function parsePeriod(raw: string, now = Date.now(), lang: UiLanguage = 'zh'): PeriodRange {
  const text = raw.trim().toLowerCase()
  const range = daysUpToNow(text, localDate(now), lang) ?? datedRange(text, lang)
  if (!range) throw periodError(raw, lang)
  return range
}

export function periodError(given: string, lang: UiLanguage): McpToolError {
  return toolError(lang, {
    zh: `period「${given}」认不出来。接受的写法：${PERIOD_FORMS.zh}。`,
    en: `Unrecognized period "${given}". Accepted forms: ${PERIOD_FORMS.en}.`,
  })
}

/** Returns the local midnight with which a YYYY-MM-DD day begins. */
export function parseDay(text: string): number | null {
  return isDigestDate(text.trim()) ? localMidnight(text.trim()) : null
}

/** Parses "YYYY-MM-DD HH:MM" in local time, also with a "T" instead of the blank. */
export function parseMinute(text: string): number | null {
  const [, day = '', hour, minute] = /^(.{10})[ T]([01]?\d|2[0-3]):([0-5]\d)$/i.exec(text.trim()) ?? []
  const midnight = parseDay(day)
  // Setting the clock time, not adding hours to midnight, keeps 08:30 at 08:30 on a day when the
  // clocks change. On 29 March 2026 in Berlin, adding 8.5 hours would give 09:30.
  return midnight === null ? null : new Date(midnight).setHours(Number(hour), Number(minute))
}

function daysUpToNow(text: string, today: string, lang: UiLanguage): PeriodRange | null {
  // Counts days back from today, both ends included: (1, 1) is yesterday, and (6, 0) is the last 7
  // days. `until` is the midnight after the last day, less 1 ms.
  const daysBack = (first: number, last: number, label: BothLanguages): PeriodRange => ({
    since: localMidnight(today, -first),
    until: localMidnight(today, 1 - last) - 1,
    label: pick(lang, label),
  })
  if (text === 'today') return daysBack(0, 0, { zh: '今天', en: 'Today' })
  if (text === 'yesterday') return daysBack(1, 1, { zh: '昨天', en: 'Yesterday' })
  // No match and "0d" both give 0, which is no period here. Today is one of the days, so "7d"
  // starts 6 days back.
  const days = DAYS_BY_NAME.get(text) ?? Number(/^(\d{1,3})d$/.exec(text)?.[1] ?? 0)
  return days > 0 ? daysBack(days - 1, 0, { zh: `最近 ${days} 天`, en: `Last ${days} days` }) : null
}

function datedRange(text: string, lang: UiLanguage): PeriodRange | null {
  const [first = '', second] = text.split('..').map((end) => end.trim())
  if (second === undefined) {
    const since = parseDay(first)
    return since === null ? null : { since, until: endOfLocalDay(first), label: first }
  }
  // The label keeps the order in which the ends were given, even if the bounds are swapped below.
  const label = pick(lang, { zh: `${first} 至 ${second}`, en: `${first} to ${second}` })
  // Both ends must have the same form. A minute paired with a day gives null here and again for
  // the days, so the period is refused.
  const minutes = inOrder(parseMinute(first), parseMinute(second))
  // The last minute counts in full: an end of 08:30 runs until 08:30:59.999.
  if (minutes) return { since: minutes[0], until: minutes[1] + MINUTE_MS - 1, label }
  const days = inOrder(parseDay(first), parseDay(second))
  return days && { since: days[0], until: endOfLocalDay(localDate(days[1])), label }
}

function inOrder(a: number | null, b: number | null): [earlier: number, later: number] | null {
  // Compares with null because 0 is a valid time.
  return a === null || b === null ? null : [Math.min(a, b), Math.max(a, b)]
}
