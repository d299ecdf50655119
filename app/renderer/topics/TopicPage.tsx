// The wiki route: a topic with its header and listing, or any other page of the folder on its own.

import { useState } from 'react'
import { PageReadingView } from '../documents/PageReadingView.tsx'
import { LoadingText } from '../documents/page/PageDocumentBody.tsx'
import { SaveStateLabel } from '../documents/page/SaveStateLabel.tsx'
import { usePageDocument } from '../documents/page/usePageDocument.ts'
import { useShownEntry } from '../documents/page/useShownEntry.ts'
import type { TopicShellProps } from '../documents/shellProps.ts'
import { useLiveWikiIndex } from '../documents/useLiveWikiIndex.ts'
import { RenameTopicDialogHost } from '../filing/RenameTopicDialog.tsx'
import { useTranslation } from '../i18n/index.ts'
import type { ReaderPosition } from '../library/position.ts'
import type { OpenBookRequest, ReaderOrigin } from '../navigation/routes.ts'
import type { TopicImportEvent } from '../navigation/useTopicImports.ts'
import { ErrorState, ScreenHeader } from '../ui/index.ts'
import { PageBreadcrumb } from '../widgets/PageBreadcrumb.tsx'
import { titleOfRel } from '../wiki/paths.ts'
import { useWikiIndex } from '../wiki/useWikiIndexStore.ts'
import { pageTypeOfRel } from '../wiki/wikiIndex.ts'
import { TopicHeader } from './page/TopicHeader.tsx'
import { TopicListing } from './page/TopicListing.tsx'
import { useTopicPages } from './page/useTopicPages.ts'
import { useTopicRename } from './page/useTopicRename.ts'

export interface TopicPageProps {
  rel: string
  onBack: () => void
  onOpenTopicsRoot: () => void
  onOpenPage: (rel: string) => Promise<void>
  onOpenBook: (bookId: string, options?: { from?: ReaderOrigin; position?: ReaderPosition }) => void
  onRenamed: (newRel: string) => void
  /** Imports sources into this topic, or into one of its folders. Missing while there is no wiki folder. */
  onImport?: ((folderId: string | null) => void) | undefined
  /** New sources that the page files, and then reports. */
  importEvent?: TopicImportEvent | undefined
  onImportConsumed: (id: number) => void
  /** A source to open beside the topic. */
  openBookRequest?: OpenBookRequest | undefined
  onOpenBookHandled: () => void
}

export function TopicPage(props: TopicPageProps) {
  const { rel, onOpenPage, onOpenTopicsRoot, openBookRequest, onOpenBookHandled } = props
  const { t } = useTranslation('page')
  const document = usePageDocument(rel)
  const stored = useWikiIndex()
  const title = titleOfRel(rel)
  const isTopic = pageTypeOfRel(rel) === 'question'
  const isIndexed = stored.index.byRel.has(rel)
  const isLoaded = !document.loading && document.error === null
  // Only over an index that has been read: one that held this page alone would make its stored tabs look deleted.
  const index = useLiveWikiIndex(stored.index, rel, isTopic && isLoaded && isIndexed ? document.fullText : null)
  const entry = useShownEntry(index.byRel.get(rel), document)
  const topicPages = useTopicPages(title)
  const rename = useTopicRename(document)

  // The first reading of the folder decides which view the page gets. Later ones never take the view away.
  const [isReady, setIsReady] = useState(false)
  if (!isReady && !document.loading && (isIndexed || !stored.loading)) setIsReady(true)

  const topicShell: TopicShellProps = {
    ...topicPages,
    head: (actions) => <TopicHeader title={title} actions={actions} onOpenTopicsRoot={onOpenTopicsRoot} />,
    left: (_openPeek, _activeRel, actions) => (
      <TopicListing topicRel={rel} index={index} actions={actions} topicPages={topicPages} />
    ),
    openBookRequest,
    onOpenBookHandled,
  }

  function content() {
    if (document.error !== null) {
      return <ErrorState className="flex-1 pb-24" title={t('readFailed')} description={document.error} />
    }
    if (!isReady || document.loading) return <LoadingText text={t('topic.reading')} className="m-auto pb-24" />
    return (
      <PageReadingView
        {...(isTopic && topicShell)}
        document={document}
        page={entry}
        onRenameTopic={rename.open}
        index={index}
        onOpenPage={onOpenPage}
        onOpenBook={(bookId, options) =>
          props.onOpenBook(bookId, isTopic ? { ...options, from: { topic: rel } } : options)
        }
      />
    )
  }

  const hasOwnHeader = isTopic && isReady && isLoaded && entry !== null
  return (
    <>
      {!hasOwnHeader && (
        <ScreenHeader
          className="border-line border-b"
          actions={isLoaded && <SaveStateLabel state={document.saveState} className="text-ink-3 text-small" />}
        >
          <PageBreadcrumb items={[{ label: isTopic ? title : rel, isTitle: true }]} onBack={props.onBack} />
        </ScreenHeader>
      )}
      {content()}
      <RenameTopicDialogHost {...rename.dialog} />
    </>
  )
}
