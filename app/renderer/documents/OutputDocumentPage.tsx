// A summary on a page of its own: its title, which is its file's name, above its text in the document shell.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { ArrowLeft } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { toast } from 'sonner'
import type { WikiEditorHandle } from '../editor/editorProps.ts'
import { i18n, useTranslation } from '../i18n/index.ts'
import type { ReaderPosition } from '../library/position.ts'
import type { OutputMapOptions } from '../map/canvas/knowledgeMapProps.ts'
import type { ReaderOrigin } from '../navigation/routes.ts'
import { EmptyState, ErrorState, Hint, IconButton, ScreenHeader } from '../ui/index.ts'
import { CONFIRMATION_MS } from '../widgets/noticeTimes.ts'
import { buildTitleIndex } from '../wiki/links.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { pageEntryFromText } from '../wiki/scan/pageEntry.ts'
import { useKeyAcrossRenames } from '../wiki/useKeyAcrossRenames.ts'
import { useWikiIndex } from '../wiki/useWikiIndexStore.ts'
import { DocumentShell } from './DocumentShell.tsx'
import { outputCitedBlocks, outputCitedRels, renameOutputDoc } from './outputDocument.ts'
import { LoadingText, PageDocumentBody, useReviewNotes } from './page/PageDocumentBody.tsx'
import { PageTitleField } from './page/PageTitleField.tsx'
import { SaveStateLabel } from './page/SaveStateLabel.tsx'
import { type PageDocument, usePageDocument } from './page/usePageDocument.ts'

export interface OutputDocumentPageProps {
  rel: string
  onBack: () => void
  /**
   * Called only when a rename led to another rel. The new rel is expected back as `rel`.
   */
  onRenamed: (newRel: string) => void
  onOpenPage: (rel: string) => Promise<void>
  onOpenBook: (bookId: string, options?: { from?: ReaderOrigin; position?: ReaderPosition }) => void
  /** Opens the topics home. */
  onBrowse: () => void
}

/**
 * The key decides how long the inner component lives. While it stays the same, a new `rel` reaches
 * the same instance, which keeps its rename flag, its caret wish and its editor. Another key
 * starts all of that afresh.
 */
export function OutputDocumentPage(props: OutputDocumentPageProps) {
  return <OutputDocument key={useKeyAcrossRenames(props.rel)} {...props} />
}

function OutputDocument({ rel, onBack, onRenamed, ...links }: OutputDocumentPageProps) {
  const { t } = useTranslation(['editor', 'page'])
  const page = usePageDocument(rel)
  const [isRenaming, setIsRenaming] = useState(false)
  // Set by Enter in the title and cleared through `onFocusedEnd`, so that a later Enter is again a
  // change from false to true.
  const [isCaretWanted, setIsCaretWanted] = useState(false)
  // A missing file counts as deleted only if nothing would be lost by saying so. With unsaved text
  // the editor stays on screen, and during a rename the old rel may be gone before the new one
  // arrives.
  const isDeleted = page.isFileGone && !page.unsaved && !isRenaming
  // Decides three things together: the editor is drawn, the save state is shown and the title can
  // be changed.
  const isLoaded = !page.loading && page.error === null && !isDeleted

  async function rename(typed: string | null, byEnter: boolean): Promise<void> {
    // The user writes on in the text while the file is renamed.
    if (byEnter) setIsCaretWanted(true)
    // A null name renames nothing, but Enter has already asked for the caret by now.
    if (typed === null) return
    // Has to come before the wait: it disables the title field, so that no second rename starts,
    // and it keeps `isDeleted` false meanwhile.
    setIsRenaming(true)
    try {
      const newRel = await renameOutputDoc(rel, typed)
      // An unchanged rel needs no report to the parent.
      if (newRel !== rel) onRenamed(newRel)
    } catch (error) {
      // After a failure `rel` is still the old one, so the page goes on under its old title.
      toast.error(errorMessageOr(error, t('outputDoc.renameFailed')))
    }
    // Reached after a failure too, as the catch does not throw again. Otherwise the title field
    // would stay disabled.
    setIsRenaming(false)
  }

  const saveState = (
    <span className="text-ink-3 text-small">
      <SaveStateLabel state={page.saveState} hint={t('outputDoc.autoSaveHint')} />
    </span>
  )
  return (
    <>
      <ScreenHeader actions={isLoaded && saveState} className="border-line border-b">
        <IconButton label={t('outputDoc.back')} onClick={() => onBack()} className="-ml-2">
          <ArrowLeft />
        </IconButton>
        <Hint text={t('outputDoc.titleHint')} align="start">
          <PageTitleField
            title={titleOfRel(rel)}
            disabled={isRenaming}
            readOnly={!isLoaded}
            onCommit={rename}
            className="field-sizing-content min-w-40"
          />
        </Hint>
      </ScreenHeader>
      {page.loading && <LoadingText text={t('common.loading')} className="m-auto pb-24" />}
      {page.error !== null && <ErrorState title={page.error} className="flex-1 pb-24" />}
      {isDeleted && <EmptyState title={t('page:peek.missing')} className="flex-1 pb-24" />}
      {isLoaded && (
        <OutputDocEditor {...links} page={page} focusEnd={isCaretWanted} onFocusedEnd={() => setIsCaretWanted(false)} />
      )}
    </>
  )
}

interface OutputDocEditorProps extends Pick<OutputDocumentPageProps, 'onOpenPage' | 'onOpenBook' | 'onBrowse'> {
  page: PageDocument
  /**
   * Asks the body to put the caret at the end of the text. The body answers with `onFocusedEnd`,
   * which takes the request back.
   */
  focusEnd: boolean
  onFocusedEnd(): void
}

function OutputDocEditor({ page, onOpenPage, onOpenBook, onBrowse, ...caret }: OutputDocEditorProps) {
  const { rel, content } = page
  const { index, updatePageSoon } = useWikiIndex()
  const names = buildTitleIndex(index)
  const notes = useReviewNotes(page)
  // Shared by two sides: the body fills it with its editor, and the map's `onCite` writes through
  // it.
  const editor = useRef<WikiEditorHandle>(null)

  // The shell is there from the start, also before the index has the page: moving the editor into it later would lose
  // the user's caret.
  const indexed = index.byRel.get(rel)
  // A boolean, so that the effect below runs when the entry appears or goes, and not whenever the
  // index replaces the entry's object.
  const isIndexed = indexed !== undefined
  // What the shell gets while the index has no entry: a page without links. It is remembered per
  // rel, so that renders in between do not hand the shell a new object.
  const unindexed = useMemo(() => ({ ...pageEntryFromText(rel, '', null), outLinks: [], danglingLinks: [] }), [rel])
  useEffect(() => {
    if (!isIndexed) updatePageSoon(rel)
  }, [isIndexed, rel, updatePageSoon])

  // The cited pages come from the index and the cited blocks from the page's own text, so both are
  // dependencies: the two need not change at the same time.
  const outputMap = useMemo<OutputMapOptions>(
    () => ({
      citedRels: outputCitedRels(index, rel),
      citedBlocks: outputCitedBlocks(content, names),
      onBrowse,
      // `useShellMap` calls this after the map has stopped covering the window. Without an editor
      // nothing is inserted, and so nothing is confirmed either.
      onCite({ title }) {
        if (!editor.current) return
        editor.current.insertWikiLink(title)
        toast(i18n.t('editor:outputDoc.inserted'), { duration: CONFIRMATION_MS })
      },
    }),
    [index, names, rel, content, onBrowse],
  )

  async function beforeOpenMap(): Promise<void> {
    // Throwing is what keeps the map closed: `expand` in `useShellMap` waits for this function,
    // and on an error it shows a message of its own instead of this text.
    if (!(await page.flush())) throw new Error(i18n.t('editor:common.saveFailed'))
  }

  // No `left` is given, so the map treats the page as no topic. Because `outputMap` is given,
  // `localGraphHeight` returns 520 instead of 460. Links in the text use the shell's `openPage`,
  // not `onOpenPage` directly.
  return (
    <DocumentShell
      index={index}
      names={names}
      outputMap={outputMap}
      beforeOpenMap={beforeOpenMap}
      onOpenPage={onOpenPage}
      onOpenBook={onOpenBook}
      page={indexed ?? unindexed}
      body={(openPage) => (
        <PageDocumentBody
          {...caret}
          page={page}
          notes={notes}
          names={names}
          onOpenBook={onOpenBook}
          fromType="output"
          kind="output"
          editorRef={editor}
          onOpenPage={openPage}
        />
      )}
    />
  )
}
