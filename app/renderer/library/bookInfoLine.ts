// What lists and cards say about a source beside its title.

import { i18n } from '../i18n/index.ts'
import { formatShortDate } from '../i18n/shortDate.ts'
import type { Book } from './book.ts'
import { formatLabel } from './formatLabel.ts'

/** Returns the name of the site, or null for an invalid address. */
export function sourceHost(url: string | undefined): string | null {
  const address = url ? URL.parse(url) : null
  return address?.hostname.replace(/^www\./, '') || null
}

/** Returns everything that a card says about a source below its title. */
export function bookInfoLine(book: Pick<Book, 'sourceUrl' | 'format' | 'createdAt'>): string {
  const date = formatShortDate(book.createdAt)
  const added = date && i18n.t('materials:bookInfo.added', { date })
  return [sourceHost(book.sourceUrl), formatLabel(book.format), added].filter(Boolean).join(' · ')
}
