// How the notices of the topic page name a topic, a source or a page.

import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { booksById } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { titleOfRel } from '../../wiki/paths.ts'

const TOPIC_LENGTH = 12
const ITEM_LENGTH = 16

export function shortTopicName(rel: string): string {
  return shortened(titleOfRel(rel), TOPIC_LENGTH)
}

/** In Chinese a work's title stands in 《》, which some titles bring along. */
export function quotedTitle(title: string): string {
  return i18n.t('page:topic.quoteTitle', { title: shortened(title.replace(/^《|》$/g, ''), ITEM_LENGTH) })
}

export function quotedKnowledgeName(name: string): string {
  return i18n.t('page:topic.quoteKnowledge', { title: shortened(name, ITEM_LENGTH) })
}

export function quotedSource(bookId: string): string {
  const book = booksById(useBookStore.getState().books).get(bookId)
  return quotedTitle(book?.title || i18n.t('page:topic.sourceFallback'))
}
