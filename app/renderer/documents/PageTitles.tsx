// The title of the page that a shell is for, with the line of facts below it.

import { Fragment } from 'react'
import { PageEditors } from '../editor/EditedByAvatars.tsx'
import { TopicStatusDot } from '../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../i18n/index.ts'
import { formatShortDate } from '../i18n/shortDate.ts'
import { Button, cn, focusRing, Hint } from '../ui/index.ts'
import { mergedFromPages, type TitleIndex } from '../wiki/links.ts'
import { formatRelativeEdited, formatShortDateText } from '../wiki/pages/pageDates.ts'
import { TOPIC_STATUS_LABELS } from '../wiki/topics/topicStatus.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { DOC_META_ROW_CLASS, DOC_TITLE_CLASS } from './page/docCardClasses.ts'

export function TopicTitleBlock({ page, onRename }: { page: WikiPageEntry; onRename?: (() => void) | undefined }) {
  const { t } = useTranslation('editor')
  const time = formatRelativeEdited(page.mtimeMs)
  return (
    <>
      <h2 className={DOC_TITLE_CLASS}>
        {onRename ? (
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
        )}
      </h2>
      <p className={DOC_META_ROW_CLASS}>
        <TopicStatusDot status={page.status} />
        <span>
          {TOPIC_STATUS_LABELS[page.status]}
          {time && ` · ${t('readingView.edited', { time })}`}
        </span>
      </p>
    </>
  )
}

interface PageMetaProps {
  page: WikiPageEntry
  names: TitleIndex
  onOpenPage(rel: string): void
}

export function PageTitleWithMeta(props: PageMetaProps) {
  return (
    <>
      <h2 className={DOC_TITLE_CLASS}>{props.page.title}</h2>
      <PageMetaLine {...props} />
    </>
  )
}

export function PageMetaLine({ page, names, onOpenPage }: PageMetaProps) {
  const { t } = useTranslation('editor')
  const updated = formatShortDate(page.mtimeMs)
  const date = updated ?? formatShortDateText(page.createdAt)
  const merged = mergedFromPages(page, names)
  return (
    <div className={DOC_META_ROW_CLASS}>
      {date && <p>{t(updated ? 'readingView.updated' : 'readingView.created', { date })}</p>}
      <PageEditors rel={page.rel} />
      {merged.length > 0 && (
        <p className="w-full">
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
        </p>
      )}
    </div>
  )
}
