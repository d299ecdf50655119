// Opens the assistant with a passage to ask about.

import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'

export type QuoteSource =
  /** For `short_id` see `shortIds.ts`. */
  { kind: 'book' | 'feed_item'; title: string; short_id: string } | { kind: 'page'; title: string; path: string }

/** Answers whether the text made a quote. */
export function askAiAbout(_text: string, _source: QuoteSource): boolean {
  toast(i18n.t('app:notYet.assistant'))
  return false
}
