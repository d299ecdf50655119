// What belongs to a topic: its sources, then its summaries, concepts and entities. Each row opens a tab.

import { ChevronDown } from 'lucide-react'
import { useMemo } from 'react'
import type { ShellActions } from '../../documents/shellProps.ts'
import { NewPageMenu } from '../../filing/NewPageMenu.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'
import { bookInfoLine } from '../../library/bookInfoLine.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Button, EmptyState, ListRow, TypeTile } from '../../ui/index.ts'
import { pageTypeStyle, REVIEW_DOT_CLASSES } from '../../wiki/pages/pageTypeStyles.ts'
import { bookTabRel } from '../../wiki/tabs/tabsState.ts'
import { exclusiveTopicOutputs } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import type { WikiIndex, WikiPageEntry } from '../../wiki/wikiIndex.ts'
import type { TopicPages } from './useTopicPages.ts'

interface TopicListingProps {
  topicRel: string
  index: WikiIndex
  actions: ShellActions
  topicPages: TopicPages
}

/**
 * Joins two sources of data: the topic's entry in the index, which names its books by id, and the
 * book store, which holds the books themselves. A topic missing from the index still renders, with
 * an empty title in the caption.
 */
export function TopicListing({ topicRel, index, actions, topicPages }: TopicListingProps) {
  const { t } = useTranslation('map')
  const { openPeek } = actions
  const topic = index.byRel.get(topicRel)
  const books = useBookStore((state) => state.books)

  const rows = useMemo(() => {
    // A topic that is not in the index gives an empty set, so no source row is made. The filter
    // runs over the library's books, so rows keep the library's order, and an id without a book
    // there leaves no row.
    const bookIds = new Set(topic?.bookIds)
    const sources = books
      .filter(({ id }) => bookIds.has(id))
      .map((book) => (
        <ListRow
          key={book.id}
          tile={<TypeTile kind={book.format} />}
          title={book.title}
          detail={bookInfoLine(book)}
          onClick={() => openPeek(bookTabRel(book.id))}
        />
      ))
    const pages = exclusiveTopicOutputs(index, topicRel).map((page) => (
      <PageRow key={page.rel} page={page} onOpen={() => openPeek(page.rel)} />
    ))
    // Sources and pages become siblings in one array, so React needs their keys, book ids and page
    // paths, to differ from each other.
    return [...sources, ...pages]
  }, [books, topic, index, topicRel, openPeek])

  return (
    <section aria-label={t('drawer.thisTopicCaption', { title: topic?.title ?? '' })} className="not-first:mt-8">
      <div className="mb-1 flex items-center justify-between">
        <p className="font-semibold text-ink-3 text-small">{t('drawer.thisTopic')}</p>
        <NewPageMenu
          align="end"
          className="min-w-50"
          actions={{
            index,
            // The shell's actions are passed along at the time of the call, as `topicPages` is
            // handed in separately from them.
            onNewSummary: () => topicPages.onNewOutput(actions),
            onNewKnowledge: (kind, name) => topicPages.onNewKnowledge(actions, kind, name),
            onOpenExisting: openPeek,
          }}
          trigger={
            <Button variant="outline" size="sm">
              {t('drawer.newPage')}
              <ChevronDown className="size-3.5" />
            </Button>
          }
        />
      </div>
      {rows.length > 0 ? <div className="-mx-2.5">{rows}</div> : <EmptyState title={t('drawer.emptyTopic')} />}
    </section>
  )
}

/**
 * A component of its own, so that it can subscribe to the review state of one page. The selector
 * returns a boolean, so a change to another page's state does not draw this row again.
 */
function PageRow({ page, onOpen }: { page: WikiPageEntry; onOpen(): void }) {
  const { t } = useTranslation('page')
  const awaitsReview = useWikiIndexStore(({ reviewStates }) => reviewStates.get(page.rel) === 'dirty')
  // An empty result drops the separator and the date together, which leaves the type's label alone
  // as the detail.
  const date = formatShortDate(page.mtimeMs)
  return (
    <ListRow
      tile={<TypeTile kind={page.type === 'concept' || page.type === 'entity' ? page.type : 'output'} />}
      title={page.title}
      detail={pageTypeStyle(page.type).label + (date ? ` · ${t('updatedAt', { date })}` : '')}
      trailing={
        awaitsReview && <span role="img" aria-label={t('review.pending')} className={REVIEW_DOT_CLASSES.dirty} />
      }
      onClick={onOpen}
    />
  )
}
