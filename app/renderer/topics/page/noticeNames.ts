// How the notices of the topic page name a topic, a source or a page.

import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { booksById } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { titleOfRel } from '../../wiki/paths.ts'

export function shortTopicName(rel: string): string {
  return shortened(titleOfRel(rel), NOTICE_TITLE_LENGTH.short)
}

/** Chinese puts titles in 《》. Some titles contain these marks already, so they are removed first. */
export function quotedTitle(title: string): string {
  return i18n.t('page:topic.quoteTitle', { title: shortened(title.replace(/^《|》$/g, ''), NOTICE_TITLE_LENGTH.long) })
}

export function quotedKnowledgeName(name: string): string {
  return i18n.t('page:topic.quoteKnowledge', { title: shortened(name, NOTICE_TITLE_LENGTH.long) })
}

export function quotedSource(bookId: string): string {
  const book = booksById(useBookStore.getState().books).get(bookId)
  return quotedTitle(book?.title || i18n.t('page:topic.sourceFallback'))
}
