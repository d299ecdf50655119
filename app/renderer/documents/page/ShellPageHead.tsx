// The title of a page's card, and the line of facts under it.

import { BookOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { PageEditors } from '../../editor/EditedByAvatars.tsx'
import { i18n, useTranslation } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'
import { isBookMissing, notifyBookMissing } from '../../library/missingBooks.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Chip, cn } from '../../ui/index.ts'
import type { SaveState } from '../../wiki/pageAutosave.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { CHIP_CLASS, DOC_META_ROW_CLASS, DOC_TITLE_CLASS } from './docCardClasses.ts'
import { SaveStateLabel } from './SaveStateLabel.tsx'

interface ShellPageHeadProps {
  entry: WikiPageEntry
  /** Takes the place of the plain title. */
  titleField: ReactNode
  saveState: SaveState
  onOpenSource?: ((bookId: string) => void) | undefined
  onOpenTopic(rel: string): void
}

export function ShellPageHead({ entry, titleField, saveState, onOpenSource, onOpenTopic }: ShellPageHeadProps) {
  const { t } = useTranslation('page')
  const bookId = entry.type === 'excerpt' ? entry.bookId : null
  const bookTitle = useBookStore(({ books }) => (bookId ? books.find(({ id }) => id === bookId)?.title : undefined))
  const isGone = useBookStore((library) => Boolean(bookId && isBookMissing(bookId, library)))
  const date = formatShortDate(entry.mtimeMs)
  const updated = date && ` · ${t('updatedAt', { date })}`
  return (
    <header>
      {titleField || <h2 className={DOC_TITLE_CLASS}>{pageDocTitle(entry, bookTitle)}</h2>}
      <div className={DOC_META_ROW_CLASS}>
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
        <span>
          {entry.type === 'output' && `${t('types.output')}${updated ?? ''} · `}
          <SaveStateLabel state={saveState} />
          {entry.type !== 'output' && updated}
        </span>
        <PageEditors rel={entry.rel} />
      </div>
    </header>
  )
}

export function pageDocTitle({ type, title }: WikiPageEntry, bookTitle?: string): string {
  if (type === 'excerpt') return i18n.t('page:docTitle.excerpt', { title: bookTitle || title })
  return type === 'concept' || type === 'entity' ? i18n.t(`page:docTitle.${type}`, { title }) : title
}
