// A summary on a page of its own.

import { ArrowLeft } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import type { ReaderPosition } from '../library/position.ts'
import type { ReaderOrigin } from '../navigation/routes.ts'
import { cn, ErrorState, IconButton, ScreenHeader } from '../ui/index.ts'
import { buildTitleIndex } from '../wiki/links.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { useWikiIndex } from '../wiki/useWikiIndexStore.ts'
import { DOC_CARD_CLASS, DOC_COLUMN_CLASS, DOC_SCROLL_CLASS } from './page/docCardClasses.ts'
import { LoadingText, PageDocumentBody, useReviewNotes } from './page/PageDocumentBody.tsx'
import { SaveStateLabel } from './page/SaveStateLabel.tsx'
import { usePageDocument } from './page/usePageDocument.ts'

export interface OutputDocumentPageProps {
  rel: string
  onBack: () => void
  onRenamed: (newRel: string) => void
  onOpenPage: (rel: string) => Promise<void>
  onOpenBook: (bookId: string, options?: { from?: ReaderOrigin; position?: ReaderPosition }) => void
  /** Leads to the topics home. */
  onBrowse: () => void
}

export function OutputDocumentPage({ rel, onBack, onOpenPage, onOpenBook }: OutputDocumentPageProps) {
  const { t } = useTranslation('editor')
  const { index } = useWikiIndex()
  const page = usePageDocument(rel)
  const notes = useReviewNotes(page)
  const saveState = (
    <SaveStateLabel
      state={page.saveState}
      hint={t('outputDoc.autoSaveHint')}
      className={cn('text-small', page.saveState !== 'error' && 'text-ink-3')}
    />
  )
  return (
    <>
      <ScreenHeader actions={saveState} className="border-line border-b">
        <IconButton label={t('outputDoc.back')} onClick={() => onBack()} className="-ml-2">
          <ArrowLeft />
        </IconButton>
        <h1 className="truncate font-semibold font-serif text-topic">{titleOfRel(rel)}</h1>
      </ScreenHeader>
      {page.loading ? (
        <LoadingText text={t('common.loading')} className="m-auto" />
      ) : page.error !== null ? (
        <ErrorState title={page.error} className="flex-1" />
      ) : (
        <div className={DOC_SCROLL_CLASS}>
          <div className={cn(DOC_COLUMN_CLASS, DOC_CARD_CLASS)}>
            <PageDocumentBody
              page={page}
              notes={notes}
              names={buildTitleIndex(index)}
              fromType="output"
              kind="output"
              onOpenPage={onOpenPage}
              onOpenBook={onOpenBook}
            />
          </div>
        </div>
      )}
    </>
  )
}
