// The month and day of a time, as lists show it.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { currentUiLanguage } from './instance.ts'

// Making a formatter takes longer than a hundred uses of it.
const formats: Record<UiLanguage, Intl.DateTimeFormat> = {
  zh: new Intl.DateTimeFormat('zh-CN', { month: 'long', day: 'numeric' }),
  en: new Intl.DateTimeFormat('en', { month: 'short', day: 'numeric' }),
}

/** Null for what is no time. */
export function formatShortDate(ms: number | null | undefined): string | null {
  if (!ms || ms < 0 || Number.isNaN(new Date(ms).getTime())) return null
  return formats[currentUiLanguage()].format(ms)
}
