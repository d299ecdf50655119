// The title of a page's card, and the line of facts under it.

import { isKnowledgeType } from '@quillmere/core/wiki/pageTypes.ts'
import { BookOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { i18n, useTranslation } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'
import { isBookMissing, notifyBookMissing } from '../../library/missingBooks.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Chip, cn } from '../../ui/index.ts'
import type { SaveState } from '../../wiki/pageAutosave.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { CHIP_CLASS } from './docCardClasses.ts'
import { PageHead } from './PageHead.tsx'
import { SaveStateLabel } from './SaveStateLabel.tsx'

interface ShellPageHeadProps {
  entry: WikiPageEntry
  /** Takes the place of the plain title. */
  titleField: ReactNode
  saveState: SaveState
  /**
   * Without it an excerpt gets no chip for its source.
   */
  onOpenSource?: ((bookId: string) => void) | undefined
  onOpenTopic(rel: string): void
}

export function ShellPageHead({ entry, titleField, saveState, onOpenSource, onOpenTopic }: ShellPageHeadProps) {
  const { t } = useTranslation('page')
  // Null for every type but an excerpt, which switches off the source chip and both lookups in the
  // book store.
  const bookId = entry.type === 'excerpt' ? entry.bookId : null
  const bookTitle = useBookStore(({ books }) => (bookId ? books.find(({ id }) => id === bookId)?.title : undefined))
  const isGone = useBookStore((library) => Boolean(bookId && isBookMissing(bookId, library)))
  const date = formatShortDate(entry.mtimeMs)
  const updated = date && t('updatedAt', { date })
  const isSummary = entry.type === 'output'
  // The chip of a missing book is only `aria-disabled`, since a truly disabled button would take
  // no click, and the click is what tells the user that the book is missing.
  const chips = (
    <>
      {bookId && onOpenSource && (
        <Chip
          className={cn(CHIP_CLASS, isGone && 'text-ink-4')}
          aria-disabled={isGone}
          onClick={isGone ? notifyBookMissing : () => onOpenSource(bookId)}
        >
          <BookOpen className="size-3.5" />
          {t('docCard.viewSource')}
        </Chip>
      )}
      {entry.type === 'question' && (
        <Chip className={CHIP_CLASS} onClick={() => onOpenTopic(entry.rel)}>
          {t('docCard.openTopic')}
        </Chip>
      )}
    </>
  )
  // A given `titleField` turns the plain title into false, so the two never show together. The
  // date stands before the save state for a summary and after it for other types.
  return (
    <header>
      {titleField}
      <PageHead title={!titleField && pageDocTitle(entry, bookTitle)} mark={chips} editorsOf={entry.rel}>
        {isSummary && t('types.output')}
        {isSummary && updated}
        <SaveStateLabel state={saveState} />
        {!isSummary && updated}
      </PageHead>
    </header>
  )
}

/**
 * An excerpt is named after its book: with the book title "Walden" the phrase is built around
 * "Walden", whatever the page is called. If the book is not found or its title is empty, `||`
 * falls back to the page's own title. Knowledge types get a phrase of their own, and the remaining
 * types show their title as it is.
 */
export function pageDocTitle({ type, title }: WikiPageEntry, bookTitle?: string): string {
  if (type === 'excerpt') return i18n.t('page:docTitle.excerpt', { title: bookTitle || title })
  return isKnowledgeType(type) ? i18n.t(`page:docTitle.${type}`, { title }) : title
}
