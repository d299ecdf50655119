// All that a view needs to edit one page: its text, its autosave, what others do to its file, and its review.
// The rules lie in openPage.ts; this joins them to React, the window and the index.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import type { EditorChange, ShownText } from '../../editor/editorProps.ts'
import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { onLeaveWindow, onReturnToWindow } from '../../platform/windowFocus.ts'
import { copyTextWithToast } from '../../widgets/copyTextWithToast.ts'
import { ACTION_NOTICE_MS } from '../../widgets/noticeTimes.ts'
import { docToMarkdown } from '../../wiki/format/markdown.ts'
import type { SaveState } from '../../wiki/pageAutosave.ts'
import { isPageOpen } from '../../wiki/pageWriteHolds.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiPageType } from '../../wiki/wikiIndex.ts'
import { createIndexDraft, type IndexDraft } from './indexDraft.ts'
import { createOpenPage, type ExternalChange, type OpenPage, type OpenPageState, type SavingRules } from './openPage.ts'
import { type PageReview, usePageReview } from './usePageReview.ts'

const FOCUS_READ_PAUSE_MS = 2000

/** The actions stay the same functions for as long as the view shows the same page. */
export interface PageActions {
  setDraft(body: string, change?: EditorChange): void
  setDocument(doc: EditorNode, change?: EditorChange): void
  showIn(editor: ShownText): () => void
  /** The autosave waits while a suggestion menu is open. */
  setSuggesting(isSuggesting: boolean): void
  /** Saves and commits now. Returns whether the file holds the text. */
  flush(): Promise<boolean>
  /** Reads the file again, for a view that has heard that it was written. Never fails. */
  reread(): Promise<void>
  loadExternalVersion(): Promise<void>
  keepLocalVersion(): Promise<void>
  /** Puts the body on the clipboard, for text that cannot be saved. */
  copyText(): void
}

/** Typing draws no view again. `draft`, `document` and `fullText` are current whenever they are read. */
export interface PageDocument extends PageActions {
  /** See `OpenPage`. */
  key: number
  rel: string
  /** The text as last loaded or saved. */
  content: string
  /** The markdown body that is being edited; empty for a topic. */
  draft: string
  /** The editor's document, for a topic. */
  document: EditorNode | null
  /** The page as it would be saved now. */
  fullText: string
  loading: boolean
  error: string | null
  saveState: SaveState
  saveFailure: string | null
  unsaved: boolean
  externalChange: ExternalChange | null
  isFileGone: boolean
  pageType: WikiPageType | null
  review: PageReview
}

export interface PageDocumentOptions {
  /** Turns the review on whatever the page's kind. */
  alwaysReview?: boolean
  /** Pass a constant: another object opens the page anew. */
  saving?: SavingRules
}

export function usePageDocument(asked: string, { alwaysReview, saving }: PageDocumentOptions = {}): PageDocument {
  const root = useWikiStore((store) => store.root)
  // Without a folder the page is never opened, and so stays empty.
  const page = useOpenPage(root ?? '', asked, saving)
  const { draft, error, editorChanges: _editorChanges, ...state } = usePageState(page)
  const { rel } = state
  const indexDraft = useMemo(() => createIndexDraft(page), [page])
  const actions = useMemo(() => actionsOf(page, indexDraft), [page, indexDraft])
  const pageType = useWikiIndexStore(({ index }) => index.byRel.get(rel)?.type ?? null)
  const review = usePageReview({ key: page.key, rel }, draft && state.content, pageType, page.adoptFileText, {
    always: alwaysReview,
  })

  useEffect(() => {
    if (!root) return
    const close = page.open()
    const stopFollowing = [followWindow(page), followIndex(page), indexDraft.start()]
    return () => {
      for (const stop of stopFollowing) stop()
      void close().then((isSaved) => isSaved || isPageOpen(root, relOf(page)) || tellOfKeptText(page))
    }
  }, [page, indexDraft, root])

  return {
    ...state,
    ...actions,
    key: page.key,
    get draft() {
      return page.store.getState().draft?.body ?? ''
    },
    get document() {
      return page.store.getState().draft?.topic?.doc ?? null
    },
    get fullText() {
      return page.store.getState().draft?.fullText ?? ''
    },
    loading: root !== null && error === null && draft === null,
    error: root === null ? i18n.t('editor:common.noWikiRoot') : error,
    unsaved: page.isUnsaved(),
    pageType,
    review,
  }
}

/** A page that is renamed while it is shown stays the same object: the view follows it to its new path. */
function useOpenPage(root: string, rel: string, saving: SavingRules | undefined): OpenPage {
  const open = () => ({ root, rel, saving, page: createOpenPage(root, rel, saving) })
  const [shown, setShown] = useState(open)
  const isSameView = shown.root === root && shown.saving === saving
  if (isSameView && shown.rel === rel) return shown.page
  const next = isSameView && relOf(shown.page) === rel ? { ...shown, rel } : open()
  setShown(next)
  return next.page
}

const relOf = ({ store }: OpenPage) => store.getState().rel

/** Does not render again for changes that came from the editor: React would walk its whole text to note the caret. */
function usePageState({ store }: OpenPage): OpenPageState {
  const subscribe = useCallback(
    (draw: () => void) => store.subscribe((now, before) => now.editorChanges === before.editorChanges && draw()),
    [store],
  )
  return useSyncExternalStore(subscribe, store.getState)
}

function actionsOf(page: OpenPage, indexDraft: IndexDraft): PageActions {
  return {
    setSuggesting(isSuggesting) {
      page.setPaused(isSuggesting)
      indexDraft.setPaused(isSuggesting)
    },
    showIn: page.showIn,
    flush: page.flush,
    reread: page.reread,
    copyText: () => copyText(page),
    setDraft: (body, change) => page.edit({ body }, change),
    setDocument: (doc, change) => page.edit({ doc }, change),
    loadExternalVersion: () => page.loadExternalVersion().catch(showReadFailure),
    keepLocalVersion: () => page.keepLocalVersion().catch(showReadFailure),
  }
}

/** Leaving the window saves; coming back shows what other programs have written meanwhile. */
function followWindow(page: OpenPage): () => void {
  let lastReadAt = Number.NEGATIVE_INFINITY
  const stopSaving = onLeaveWindow(() => void page.flush())
  const stopReading = onReturnToWindow(() => {
    if (page.isUnsaved() || performance.now() - lastReadAt < FOCUS_READ_PAUSE_MS) return
    lastReadAt = performance.now()
    void page.reread()
  })
  return () => {
    stopSaving()
    stopReading()
  }
}

/** A page that leaves the index has probably been deleted. One that comes back may have another text. */
function followIndex(page: OpenPage): () => void {
  return useWikiIndexStore.subscribe(({ index }, before) => {
    const rel = relOf(page)
    const isIndexed = index.byRel.has(rel)
    if (isIndexed === before.index.byRel.has(rel)) return
    if (!isIndexed || page.store.getState().isFileGone) void page.reread()
  })
}

/** Tells the user that unsaved text was kept, and offers to copy it: a page that was deleted cannot be opened again. */
function tellOfKeptText(page: OpenPage): void {
  if (!page.isTextKept()) return
  const title = shortened(titleOfRel(relOf(page)), NOTICE_TITLE_LENGTH.long)
  toast.warning(i18n.t('page:keptText.notice', { title }), {
    duration: ACTION_NOTICE_MS,
    action: { label: i18n.t('page:keptText.copy'), onClick: () => copyText(page) },
  })
}

function copyText(page: OpenPage): void {
  const { draft } = page.store.getState()
  const text = draft?.topic ? docToMarkdown(draft.topic.doc) : (draft?.body ?? '')
  void copyTextWithToast(text, i18n.t('page:keptText.copied'), i18n.t('page:keptText.copyFailed'))
}

function showReadFailure(error: unknown): void {
  toast.error(errorMessageOr(error, i18n.t('editor:common.readFailed')))
}
