/*
 * Gives the Chinese and English wording for points in time, from a clock time today or yesterday
 * to a rounded age in minutes, hours, days or months.
 */
import type { Texts } from '../text.ts'

/**
 * English days and months need the one and other forms: a count of 1 gives "1 day ago", 3 gives "3
 * days ago". The abbreviations "min" and "hr" read the same for any count, and Chinese does not
 * inflect for number, so those stay single strings.
 */
export default {
  today: { zh: '今天 {{time}}', en: 'Today {{time}}' },
  yesterday: { zh: '昨天 {{time}}', en: 'Yesterday {{time}}' },
  justNow: { zh: '刚刚', en: 'just now' },
  minutesAgo: { zh: '{{count}} 分钟前', en: '{{count}} min ago' },
  hoursAgo: { zh: '{{count}} 小时前', en: '{{count}} hr ago' },
  daysAgo: { zh: '{{count}} 天前', en: { one: '{{count}} day ago', other: '{{count}} days ago' } },
  monthsAgo: { zh: '{{count}} 个月前', en: { one: '{{count}} month ago', other: '{{count}} months ago' } },
} as const satisfies Texts
