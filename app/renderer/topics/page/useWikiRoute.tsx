// What a topic and any other page of the wiki route have in common: the page is read, found in the index, and saved
// before the user is taken elsewhere.

import { type ReactNode, useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'
import { LoadingText } from '../../documents/page/PageDocumentBody.tsx'
import { type PageDocument, usePageDocument } from '../../documents/page/usePageDocument.ts'
import { useShownEntry } from '../../documents/page/useShownEntry.ts'
import { useLiveWikiIndex } from '../../documents/useLiveWikiIndex.ts'
import { i18n, useTranslation } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { ErrorState, ScreenHeader } from '../../ui/index.ts'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'
import { useIsRenaming } from '../../wiki/rename/placeOnMap.ts'
import { useWikiIndex } from '../../wiki/useWikiIndexStore.ts'

export function useWikiRoute(rel: string) {
  const document = usePageDocument(rel)
  const stored = useWikiIndex()
  const isIndexed = stored.index.byRel.has(rel)
  const isLoaded = !document.loading && document.error === null
  // The index follows unsaved text only once the folder has been read: an index of this page alone would make the pages
  // of its stored tabs look deleted. And only for a topic with a note: elsewhere all changes go straight to the file.
  const storedEntry = stored.index.byRel.get(rel)
  const isLive = isLoaded && storedEntry?.type === 'question' && !storedEntry.noResearchNote
  const index = useLiveWikiIndex(stored.index, rel, isLive ? document.fullText : null)
  const isRenaming = useIsRenaming()
  const entry = useShownEntry(index.byRel.get(rel), document, isRenaming)

  // The view is chosen after the folder was first read. Reading it again never closes the view.
  const [isDecided, setIsDecided] = useState(false)
  if (!isDecided && !document.loading && (isIndexed || !stored.loading)) setIsDecided(true)

  // A rename does not close the view either, although the new file has to be read.
  const [wasLoaded, setWasLoaded] = useState(false)
  const isReadable = isLoaded || (wasLoaded && (isRenaming || document.loading))
  if (wasLoaded !== isReadable) setWasLoaded(isReadable)

  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    void loadLibrary()
    return () => {
      isShown.current = false
    }
  }, [])

  async function saveFirst(failureText: string, leave: () => void): Promise<void> {
    const isSaved = await document.flush()
    if (!isShown.current) return
    if (isSaved) leave()
    else toast.error(failureText)
  }

  return { document, index, entry, isReady: isDecided && isReadable, isShown, saveFirst }
}

async function loadLibrary(): Promise<void> {
  const { loaded, loadBooks } = useBookStore.getState()
  if (loaded) return
  await loadBooks()
  if (useBookStore.getState().error !== null) toast.error(i18n.t('page:topic.booksLoadFailed'), { id: 'library' })
}

export function BackHeader({ title, onBack, children }: { title: string; onBack(): void; children?: ReactNode }) {
  return (
    <ScreenHeader className="border-line border-b" actions={children}>
      <PageBreadcrumb items={[{ label: title, isTitle: true }]} onBack={onBack} />
    </ScreenHeader>
  )
}

/** Shown in place of a page that is being read or cannot be read. */
export function PagePlaceholder({ error }: Pick<PageDocument, 'error'>) {
  const { t } = useTranslation('page')
  if (error !== null) return <ErrorState className="flex-1 pb-24" title={t('readFailed')} description={error} />
  return <LoadingText text={t('topic.reading')} className="m-auto pb-24" />
}
