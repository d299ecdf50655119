// The title of the page that a shell is for, with the line of facts below it.

import { Fragment } from 'react'
import { TopicStatusDot } from '../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../i18n/index.ts'
import { formatShortDate } from '../i18n/shortDate.ts'
import { Button, cn, focusRing, Hint } from '../ui/index.ts'
import { mergedFromPages, type TitleIndex } from '../wiki/links.ts'
import { formatRelativeEdited, formatShortDateText } from '../wiki/pages/pageDates.ts'
import { TOPIC_STATUS_LABELS } from '../wiki/topics/topicStatus.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { PageHead } from './page/PageHead.tsx'

/**
 * With `onRename` the title is a button that only reports the click. The renaming itself is up to
 * the caller.
 */
export function TopicTitleBlock({ page, onRename }: { page: WikiPageEntry; onRename?: (() => void) | undefined }) {
  const { t } = useTranslation('editor')
  // If this is empty, the status label stands alone.
  const time = formatRelativeEdited(page.mtimeMs)
  const title = onRename ? (
    <Hint text={t('readingView.clickToRename')} align="start">
      <button
        type="button"
        onClick={() => onRename()}
        className={cn('cursor-text rounded-badge text-left underline-offset-4 hover:underline', focusRing)}
      >
        {page.title}
      </button>
    </Hint>
  ) : (
    page.title
  )
  return (
    <PageHead title={title} mark={<TopicStatusDot status={page.status} />}>
      {TOPIC_STATUS_LABELS[page.status]}
      {time && t('readingView.edited', { time })}
    </PageHead>
  )
}

interface PageTitleWithMetaProps {
  page: WikiPageEntry
  names: TitleIndex
  onOpenPage(rel: string): void
}

/**
 * Shows one date at most, and names those pages that were merged into this one.
 */
export function PageTitleWithMeta({ page, names, onOpenPage }: PageTitleWithMetaProps) {
  const { t } = useTranslation('editor')
  const updated = formatShortDate(page.mtimeMs)
  // The file's time wins, and the creation date is only the fallback. `updated` also picks the
  // wording below: if it is null and `createdAt` gives a date, the line says created, not updated.
  const date = updated ?? formatShortDateText(page.createdAt)
  // Each name is looked up among the titles. A name that has a page becomes a link under that
  // page's current title, and one without a page stays plain text.
  const merged = mergedFromPages(page, names)
  // False for an empty list, so the head gets no note. The separator precedes each name but the
  // first: two names have one between them.
  const mergedNote = merged.length > 0 && (
    <>
      {t('readingView.mergedFrom')}
      {merged.map(({ name, page: source }, place) => (
        <Fragment key={name}>
          {place > 0 && '、'}
          {source ? (
            <Button variant="link" size="sm" className="h-auto" onClick={() => onOpenPage(source.rel)}>
              {source.title}
            </Button>
          ) : (
            name
          )}
        </Fragment>
      ))}
    </>
  )
  // Without either date the line of facts stays empty.
  return (
    <PageHead title={page.title} editorsOf={page.rel} note={mergedNote}>
      {date && t(updated ? 'readingView.updated' : 'readingView.created', { date })}
    </PageHead>
  )
}
