// A page in a tab beside another page that is no topic. It is edited at once, also a concept or entity, which every
// other view edits only between Edit and Done.

import type { ReactNode, Ref } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { formatShortDate } from '../../i18n/shortDate.ts'
import { EmptyState } from '../../ui/index.ts'
import { pageTypeDotClass, pageTypeStyle } from '../../wiki/pages/pageTypeStyles.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { DOC_CARD_CLASS, DOC_COLUMN_CLASS, DOC_SCROLL_CLASS } from './docCardClasses.ts'
import { PageDocumentBody, type PageDocumentBodyProps, useReviewNotes } from './PageDocumentBody.tsx'
import { PageMetaLine } from './PageHead.tsx'
import { SaveStateLabel } from './SaveStateLabel.tsx'
import { usePageDocument } from './usePageDocument.ts'
import { useShownEntry } from './useShownEntry.ts'

export interface PagePeekPaneProps
  extends Pick<PageDocumentBodyProps, 'names' | 'readOnly' | 'onOpenBook' | 'locate' | 'onLocated'> {
  rel: string
  /** Missing when the index does not hold the page. */
  page: WikiPageEntry | null | undefined
  onFocusIn?: (() => void) | undefined
  /**
   * Reaches the body as its `onOpenPage`, so the owner of the pane decides where a page opened
   * from this text goes.
   */
  onOpenPeek: PageDocumentBodyProps['onOpenPage']
}

/**
 * `readOnly` travels in `body` to `PageDocumentBody` unchanged, with no editing state in between.
 * What is drawn depends on the entry from `useShownEntry`, not on `indexed` directly. The section
 * is keyed by `page.key`, so a new key mounts the whole pane again, and its scroll position is
 * lost.
 */
export function PagePeekPane({ rel, page: indexed, onFocusIn, onOpenPeek, ...body }: PagePeekPaneProps) {
  const { t } = useTranslation('page')
  const page = usePageDocument(rel)
  const notes = useReviewNotes(page)
  const entry = useShownEntry(indexed, page)
  // The entry may still be missing here; a falsy date is left out of the meta line.
  const date = formatShortDate(entry?.mtimeMs)
  return (
    <PaneSection key={page.key} rel={rel} onFocusIn={onFocusIn}>
      {entry ? (
        <div className={DOC_COLUMN_CLASS}>
          <div className={DOC_CARD_CLASS}>
            <PageMetaLine mark={<span className={pageTypeDotClass(entry.type)} />}>
              {pageTypeStyle(entry.type).label}
              <SaveStateLabel state={page.saveState} />
              {date && t('updatedAt', { date })}
            </PageMetaLine>
            <PageDocumentBody {...body} page={page} notes={notes} onOpenPage={onOpenPeek} />
          </div>
        </div>
      ) : (
        <EmptyState title={t('peek.missing')} className="h-full" />
      )}
    </PaneSection>
  )
}

export interface PaneSectionProps {
  rel: string
  /**
   * One press on a focusable part can call this twice, for the mouse and for the focus, so it must
   * bear repeated calls.
   */
  onFocusIn?: (() => void) | undefined
  scrollRef?: Ref<HTMLElement> | undefined
  children: ReactNode
}

/** Fills its pane and scrolls. */
export function PaneSection({ rel, onFocusIn, scrollRef, children }: PaneSectionProps) {
  // Both handlers run in the capture phase, before those of the content, which therefore cannot
  // stop them. The press is needed as well, since one on plain text may move no focus into the
  // pane.
  return (
    <section
      ref={scrollRef}
      data-peek={rel}
      onMouseDownCapture={onFocusIn}
      onFocusCapture={onFocusIn}
      className={DOC_SCROLL_CLASS}
    >
      {children}
    </section>
  )
}
