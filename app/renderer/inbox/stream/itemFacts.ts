// The facts in the head of an open item: when it was published, and how long it takes to read.

import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import { formatClockTime } from '../../i18n/shortDate.ts'

/**
 * Both patterns need the `g` flag: without it `match` stops at the first hit and its length is no
 * count.
 */
const CHINESE_CHARACTER = /[\u4e00-\u9fff\u3400-\u4dbf]/g
const WORD = /[A-Za-z0-9'’]+/g
const CHARACTERS_A_MINUTE = 400
const WORDS_A_MINUTE = 200

const englishDate = new Intl.DateTimeFormat('en', { year: 'numeric', month: 'short', day: 'numeric' })

export function formatPublishedAt(ms: number): string {
  const at = new Date(ms)
  // Formatting an invalid date with `Intl` would throw.
  if (Number.isNaN(at.getTime())) return ''
  return i18n.t('feeds:reader.publishedAt', {
    year: at.getFullYear(),
    month: at.getMonth() + 1,
    day: at.getDate(),
    time: formatClockTime(ms),
    date: currentUiLanguage() === 'en' ? englishDate.format(at) : '',
  })
}

export function readingMinutes(html: string): number {
  const text = new DOMParser().parseFromString(html, 'text/html').body.textContent ?? ''
  const count = (pattern: RegExp) => text.match(pattern)?.length ?? 0
  // The two scripts are counted apart and added before rounding: 1000 Chinese characters and 150
  // words give 2.5 + 0.75, so 4 minutes. Empty text gives 1.
  return Math.max(1, Math.ceil(count(CHINESE_CHARACTER) / CHARACTERS_A_MINUTE + count(WORD) / WORDS_A_MINUTE))
}
