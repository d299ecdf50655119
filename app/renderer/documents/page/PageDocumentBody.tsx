// The body of a page as every view shows it: what stands in for it while it is loading, the question about a changed
// file, the review, and the editor.

import { useState } from 'react'
import { PageBodyWithReview } from '../../editor/review/PageBodyWithReview.tsx'
import { CollapsedReviewBar } from '../../editor/review/ReviewBar.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { cn, ErrorState } from '../../ui/index.ts'
import type { TitleIndex } from '../../wiki/links.ts'
import { INLINE_EDITOR_CLASS } from './docCardClasses.ts'
import { PageEditor, type PageEditorProps } from './PageEditor.tsx'
import { UnsavedTextBanner } from './UnsavedTextBanner.tsx'
import type { PageDocument } from './usePageDocument.ts'

export interface ReviewNotes {
  open: boolean
  setOpen(open: boolean): void
  /** True while notes are on the screen, which need a wider column. */
  areShown: boolean
}

/** The notes start open, and do so again for every other page. */
export function useReviewNotes({ key, review }: PageDocument): ReviewNotes {
  const [closedKey, setClosedKey] = useState<number | null>(null)
  if (closedKey !== null && closedKey !== key) setClosedKey(null)
  const open = closedKey !== key
  return { open, setOpen: (isOpen) => setClosedKey(isOpen ? null : key), areShown: open && review.state === 'dirty' }
}

export interface PageDocumentBodyProps extends PageEditorProps {
  names: TitleIndex
  onOpenPage: NonNullable<PageEditorProps['onOpenPage']>
  notes: ReviewNotes
  /** `bodyRef` and `className` belong to the block that holds the text. */
  bodyRef?: ((body: HTMLElement | null) => void) | undefined
  className?: string | false | undefined
}

export function PageDocumentBody({ notes, bodyRef, className, ...editorProps }: PageDocumentBodyProps) {
  const { t } = useTranslation('page')
  const { page, names, readOnly, onOpenPage, onOpenBook } = editorProps
  const { review } = page
  if (page.loading) return <LoadingText text={t('loading')} />
  if (page.error !== null) return <ErrorState title={t('readFailed')} description={page.error} />
  // Without this wait, a long page would be built in the editor only to give way to its review.
  if (readOnly && review.isLoading) return <LoadingText text={t('loading')} />

  // A page that cannot be edited is reviewed block by block. Otherwise the one editor stays, editable or not.
  const editor = readOnly && notes.areShown ? undefined : <PageEditor {...editorProps} />
  return (
    <>
      <UnsavedTextBanner page={page} />
      {review.state === 'dirty' && (
        <CollapsedReviewBar
          open={notes.open}
          onToggle={() => notes.setOpen(!notes.open)}
          busy={review.busy}
          onAcceptAll={review.acceptAll}
        />
      )}
      <div ref={bodyRef} className={cn('flow-root', INLINE_EDITOR_CLASS, className)}>
        <PageBodyWithReview
          content={page.content}
          body={page.draft}
          editor={editor}
          names={names}
          fromType={page.pageType ?? undefined}
          rel={page.rel}
          changes={notes.areShown ? review.changes : NO_CHANGES}
          snapshot={review.snapshot}
          busy={review.busy}
          onAccept={review.accept}
          onRevert={review.revert}
          onAcceptAll={review.acceptAll}
          onRevertAll={review.revertAll}
          onAcceptSnapshot={review.acceptSnapshot}
          onCollapse={() => notes.setOpen(false)}
          onOpenPage={onOpenPage}
          onOpenBook={onOpenBook}
          locate={editorProps.locate}
          onLocated={editorProps.onLocated}
        />
      </div>
    </>
  )
}

const NO_CHANGES: PageDocument['review']['changes'] = []

/** Fades in so late that most pages are there before it can be seen. */
export function LoadingText({ text, className }: { text: string; className?: string }) {
  return (
    <p role="status" className={cn('text-ink-3 transition-opacity delay-200 starting:opacity-0', className)}>
      {text}
    </p>
  )
}
