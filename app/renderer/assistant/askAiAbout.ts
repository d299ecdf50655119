// Opens the assistant with a passage to ask about.

import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'

export interface QuoteSource {
  kind: 'book' | 'feed_item'
  title: string
  /** See `shortIds.ts`. */
  short_id: string
}

/** Answers whether the text made a quote. */
export function askAiAbout(_text: string, _source: QuoteSource): boolean {
  toast(i18n.t('app:notYet.assistant'))
  return false
}
