// Builds the view model of an open source for its layouts, from the book, its pages, the panels, the selection and the
// reading progress.

import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Book } from '../../library/book.ts'
import { parseReaderPosition } from '../../library/position.ts'
import { useBookDetails } from '../../library/useBookDetails.ts'
import { getBookSource, useBookStore } from '../../library/useBookStore.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { findTocHref, findTocLabel } from '../contents/toc.ts'
import { readerGlassStyles } from '../epub/readerGlassStyles.ts'
import { READER_BACKGROUND, READER_TEXT_COLOR } from '../epub/readerTheme.ts'
import { type EpubRendition, useEpubRendition } from '../epub/useEpubRendition.ts'
import { useChapterReadTracker } from '../progress/useChapterReadTracker.ts'
import { useEpubProgressSaver } from '../progress/useEpubProgressSaver.ts'
import { useMarkBookOpened } from '../progress/useMarkBookOpened.ts'
import { useNonEpubProgress } from '../progress/useNonEpubProgress.ts'
import { useOwnBubble } from '../selection/useOwnBubble.ts'
import { useReaderSettings } from '../settings/useReaderSettings.ts'
import type { EmbeddedReader, NonEpubReaderHandle, ReaderPosition, ReaderSelection, ReaderViewModel } from '../types.ts'
import { useCoverPhase } from './useCoverPhase.ts'
import { useImmersiveNav } from './useImmersiveNav.ts'
import { SAVED_KEY_SHOW_MS, useKeyDrafts } from './useKeyDrafts.ts'
import { useLocateTarget } from './useLocateTarget.ts'
import { useReaderKeys } from './useReaderKeys.ts'
import { useReaderViewportGuards } from './useReaderViewportGuards.ts'
import { useSavedHighlights } from './useSavedHighlights.ts'
import { useSelectionActions } from './useSelectionActions.ts'

/**
 * One shared object, so that the details keep their identity between renders while there are none,
 * and the chapter is not looked up anew each time.
 */
const NO_DETAILS = { coverData: null, toc: [] }

export interface ReaderControllerInput {
  bookId: string
  /** True for the one of several open readers that takes keys and requests. */
  active: boolean
  embedded: EmbeddedReader
  locate: ReaderPosition | undefined
  onLocated: () => void
}

/**
 * The book from the store yields the source, the rendition turns that into ready, error and
 * location, and the hooks after it derive chapter, progress, cover and locating from these. The
 * result is one flat object, in which a later spread replaces an earlier key of the same name.
 */
export function useReaderController(input: ReaderControllerInput): ReaderViewModel {
  const { bookId, active, embedded } = input
  // Only the book is taken from the store, which also changes with every step of a transcription.
  const book = useBookStore(({ books }) => books.find(({ id }) => id === bookId))
  // Tells a book that is absent because the store is still loading from one that does not exist:
  // bookMissing needs both no book and this flag.
  const loaded = useBookStore(({ loaded }) => loaded)
  // Read with getState, which subscribes to nothing, so this line never causes a render.
  const { saveProgress } = useBookStore.getState()
  // Has three states: undefined while there is no book, then true or false. useLocateTarget holds
  // a request back as long as it is undefined.
  const isEpub = book && book.format === 'epub'
  const details = useBookDetails(bookId) ?? NO_DETAILS
  const source = useSource(book)
  const { offerActions, closeBubble } = useTranslationStore.getState()
  const bubble = useOwnBubble(bookId, active)
  const [settingsOpen, setSettingsOpen] = useState(false)
  const [tocOpen, setTocOpen] = useState(false)
  const readerAreaRef = useRef<HTMLDivElement>(null)
  const contentAreaRef = useRef<HTMLDivElement>(null)
  const nav = useImmersiveNav()
  const { settings, setFontFamily, setFontSize } = useReaderSettings()

  const handleSelected = useCallback(
    (selection: ReaderSelection) => offerActions({ ...selection, bookId }),
    [offerActions, bookId],
  )
  const rendition = useEpubRendition({
    source,
    bookId,
    initialCfi: book?.progress?.cfiPosition,
    font: settings,
    onPointerMove: nav.handleIframeMouseMove,
    onTap: closeBubble,
    onSelected: handleSelected,
    onSelectionCleared: closeBubble,
  })
  const { ready, error, location, containerRef } = rendition
  const turns = usePageTurns(rendition)

  const { hasReached } = rendition
  // Both lookups get the same arguments, so link and label describe the same entry. Without a
  // location the href is empty, which gives null and an empty label. The whole location is a
  // dependency, not just its href, because another place in the same file can change what
  // hasReached answers.
  const [activeHref, chapterLabel] = useMemo(() => {
    const place = [details.toc, location?.href ?? '', hasReached] as const
    return [findTocHref(...place), findTocLabel(...place)]
  }, [details, location, hasReached])
  const onLocationChange = useChapterReadTracker(activeHref, book?.id ?? null)
  useEpubProgressSaver({ location, bookId, chapterLabel, saveProgress })
  useMarkBookOpened(bookId, book !== undefined)
  const nonEpub = useNonEpubReader(book)

  // Taken out as a string, so that a new location object with the same CFI does not by itself
  // close the bubble.
  const cfi = location?.cfi
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the page is another one
  useEffect(() => {
    closeBubble()
    onLocationChange()
  }, [cfi, closeBubble, onLocationChange])
  useSavedHighlights(bookId, rendition)

  useReaderKeys({
    active,
    ...turns,
    tocOpen,
    setTocOpen,
    bubble,
    closeBubble,
    isPaged: isEpub === true,
    onExitFocus: embedded.focused ? embedded.onToggleFocus : undefined,
  })
  const isResizing = useReaderViewportGuards({ ready, readerAreaRef, ...turns })
  // The request, active and onLocated come from the input, the handle of a PDF from nonEpub. Which
  // of the two ways to a position is used depends on isEpub.
  useLocateTarget({ ...input, ...nonEpub, isEpub, ready, displayToCfi: rendition.displayToCfi })

  // saveApiKey is taken out of the spread because the view model offers it only in the wrapped
  // form that also closes the settings.
  const { saveApiKey, ...keys } = useKeyDrafts()
  return {
    book,
    details,
    source,
    embedded,
    bookMissing: !book && loaded,
    readerSettings: settings,
    ...settings,
    handleFontFamily: setFontFamily,
    handleFontSize: setFontSize,
    settingsOpen,
    setSettingsOpen,
    ...keys,
    async handleSaveApiKey() {
      // A failed save throws again after its notice, so the timer below is not reached and the
      // settings stay open with the draft.
      await saveApiKey()
      setTimeout(() => setSettingsOpen(false), SAVED_KEY_SHOW_MS)
    },
    tocOpen,
    setTocOpen,
    activeHref,
    chapterLabel,
    displayToAnchor: rendition.displayToAnchor,
    containerRef,
    ready,
    error,
    location,
    ...turns,
    themeBg: READER_BACKGROUND,
    themeFg: READER_TEXT_COLOR,
    ...readerGlassStyles(),
    coverPhase: useCoverPhase(ready, error),
    isResizing,
    ...nav,
    readerAreaRef,
    contentAreaRef,
    bubble,
    closeBubble,
    handleSelected,
    ...useSelectionActions({ book, bubble, addHighlight: rendition.addHighlight }),
    ...nonEpub,
  }
}

/** Returns the source of an EPUB, as the same object for the same book: another one would open the book again. */
function useSource(book: Book | undefined) {
  const opened = useRef<{ id: string; source: ReturnType<typeof getBookSource> }>(undefined)
  if (book?.format !== 'epub') return null
  // Compares ids, not book objects: when the store replaces the object of the same book, the
  // source made first is kept. Another id makes a new one.
  if (opened.current?.id !== book.id) opened.current = { id: book.id, source: getBookSource(book) }
  return opened.current.source
}

/** Turns one page at a time: requests during a turn are dropped, so that a held key does not run ahead. */
function usePageTurns({ next, prev }: EpubRendition) {
  // A ref changes at once, where state would wait for the next render, so a second key press in
  // between already finds the turn under way.
  const isTurning = useRef(false)
  async function turn(go: () => Promise<void>): Promise<void> {
    if (isTurning.current) return
    isTurning.current = true
    try {
      await go()
    } finally {
      // Runs also when the turn fails; otherwise one rejection would block every later turn.
      isTurning.current = false
    }
  }
  // Both directions share one lock: a turn back is dropped as well while a turn forward is
  // running.
  return { goNext: () => void turn(next), goPrev: () => void turn(prev) }
}

function useNonEpubReader(book: Book | undefined) {
  const nonEpubReaderRef = useRef<NonEpubReaderHandle>(null)
  const { handleProgress } = useNonEpubProgress(book)
  const [nonEpubProgress, setPercent] = useState(0)
  const [nonEpubCurPage, setPage] = useState(1)
  const handleNonEpubProgress = useCallback(
    (position: ReaderPosition, percent: number) => {
      const parsed = parseReaderPosition(position)
      // A position that is not a page leaves the page number as it was, while the percentage is
      // taken over and passed on in either case.
      if (parsed.type === 'page') setPage(parsed.page)
      setPercent(percent)
      handleProgress(position, percent)
    },
    [handleProgress],
  )
  return { nonEpubReaderRef, nonEpubProgress, nonEpubCurPage, handleNonEpubProgress }
}
