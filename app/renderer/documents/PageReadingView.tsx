// A loaded page in the view that suits its kind: a topic in a topic's shell, any other indexed page in a plain shell,
// and a file that the index does not hold in a bare column.

import { type ReactNode, useMemo } from 'react'
import { OutputCitationsList } from '../editor/OutputCitationsList.tsx'
import { useTranslation } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { buildTitleIndex } from '../wiki/links.ts'
import { pageTypeDotClass, pageTypeStyle } from '../wiki/pages/pageTypeStyles.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { DocumentShell } from './DocumentShell.tsx'
import { PageTitleWithMeta, TopicTitleBlock } from './PageTitles.tsx'
import { DOC_SCROLL_CLASS } from './page/docCardClasses.ts'
import { PageDocumentBody, type PageDocumentBodyProps, useReviewNotes } from './page/PageDocumentBody.tsx'
import { UnsavedTextBanner } from './page/UnsavedTextBanner.tsx'
import type { PageDocument } from './page/usePageDocument.ts'
import { useSharedPage } from './page/useSharedPage.tsx'
import type { DocumentShellProps, OpenInShell, TopicShellProps } from './shellProps.ts'

export interface PageReadingViewProps
  extends TopicShellProps,
    Pick<DocumentShellProps, 'index' | 'onOpenPage' | 'onOpenBook'> {
  document: PageDocument
  /** The page's entry; null when the index does not hold the page. */
  page: WikiPageEntry | null
  /**
   * Used for topics only. Without it the topic's title is plain text instead of a button.
   */
  onRenameTopic?: (() => void) | undefined
}

interface ViewProps extends PageReadingViewProps, Pick<DocumentShellProps, 'names'> {
  /**
   * Never null here, as `PageReadingView` deals with a page without an entry before it picks a
   * view.
   */
  page: WikiPageEntry
  /**
   * Builds the text with the opener that the shell hands over. A view uses the options to lock or
   * restyle the text without knowing its other props.
   */
  bodyOf(openPage: OpenInShell, options?: Pick<PageDocumentBodyProps, 'readOnly' | 'className'>): ReactNode
}

export function PageReadingView(props: PageReadingViewProps) {
  const { document, page, index, onOpenPage, onOpenBook } = props
  const names = buildTitleIndex(index)
  // This hook and those below must stay above the return for a missing entry. The entry can appear
  // later, and React needs the same hooks in each render.
  const notes = useReviewNotes(document)
  const books = useBookStore((state) => state.books)
  // Remains the same object until the books or the index change, so that other renders do not give
  // the body a new `library`.
  const library = useMemo(() => ({ books, index }), [books, index])

  const bodyOf: ViewProps['bodyOf'] = (openPage, options) => (
    <PageDocumentBody
      {...options}
      names={names}
      notes={notes}
      library={library}
      onOpenBook={onOpenBook}
      page={document}
      onOpenPage={openPage}
    />
  )
  // There is no shell to open a link in, so a link goes straight to `onOpenPage`, with nothing but
  // its rel.
  if (!page) {
    return (
      <div className={DOC_SCROLL_CLASS}>
        <div className="mx-auto max-w-180">{bodyOf((rel) => onOpenPage(rel))}</div>
      </div>
    )
  }
  // A page of type 'question' is a topic. Should the type change to or from it, React sees another
  // component and builds the shell and the editor anew.
  const View = page.type === 'question' ? TopicReadingView : KnowledgeReadingView
  return <View {...props} page={page} names={names} bodyOf={bodyOf} />
}

/**
 * What is not taken out here goes on to the shell unchanged, including the props that only a
 * topic's shell has.
 */
function TopicReadingView({ document, bodyOf, onRenameTopic, ...shell }: ViewProps) {
  const header = (
    <>
      <TopicTitleBlock page={shell.page} onRename={onRenameTopic} />
      {/* A topic without a note has no body that would show the banner, yet its status and sources can be unsaved. */}
      {shell.page.noResearchNote && <UnsavedTextBanner page={document} />}
    </>
  )
  async function beforeOpenMap(): Promise<void> {
    // The map expands only after a successful save. The error is caught by `expand` in
    // `useShellMap`, which shows its own message.
    if (!(await document.flush())) throw new Error('The topic could not be saved')
  }
  return <DocumentShell {...shell} header={header} body={bodyOf} beforeOpenMap={beforeOpenMap} />
}

/**
 * Passes on a chosen set of props instead of the rest. The shell gets no `left`, so its map treats
 * the page as no topic, and no `beforeOpenMap`, so the map expands without waiting for a save.
 */
function KnowledgeReadingView({ document, page, index, names, bodyOf, onOpenPage, onOpenBook }: ViewProps) {
  const { t } = useTranslation('editor')
  const shared = useSharedPage({
    page: document,
    index,
    saveFailed: t('readingView.saveFailedRetry'),
    onOpenTopic: onOpenPage,
    // Hands over the id alone, so the source opens without an origin or a position.
    onOpenSource: (bookId) => onOpenBook(bookId),
  })

  const header = (
    <>
      <p className="mb-1.5 flex items-center gap-1.5 text-ink-3 text-small">
        <span className={pageTypeDotClass(page.type)} />
        {pageTypeStyle(page.type).label}
      </p>
      <PageTitleWithMeta page={page} names={names} onOpenPage={onOpenPage} />
      <div className="mb-5 empty:hidden">
        <OutputCitationsList page={page} index={index} onOpenPage={onOpenPage} />
      </div>
    </>
  )
  // A shared page is locked until its editing has begun: `isShared` true with `editing` false
  // gives read-only, while a page that is not shared can be written in regardless of `editing`.
  const body = (openPage: OpenInShell) => (
    <>
      {shared.banner}
      {bodyOf(openPage, { readOnly: shared.isShared && !shared.editing, className: shared.textClass })}
      {shared.sources}
    </>
  )
  return (
    <DocumentShell
      page={page}
      index={index}
      names={names}
      header={header}
      body={body}
      onOpenPage={onOpenPage}
      onOpenBook={onOpenBook}
    />
  )
}
