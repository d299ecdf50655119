// Turns an EPUB into pages inside one element, and tells what the reader does there.

import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import type { BookSource } from '../../library/import/source.ts'
import { DEFAULT_READER_SETTINGS } from '../../library/readerSettings.ts'
import type { EpubLocation, ReaderSelection } from '../types.ts'
import { BookPages } from './bookPages.ts'
import { placeInReader } from './frameSelection.ts'
import { listenToPage } from './listenToPage.ts'
import { type EpubBook, openBook } from './openBook.ts'
import type { ReaderFont } from './readerTheme.ts'

const RESIZE_DEBOUNCE_MS = 150
const CLOSED = { ready: false, error: null, location: null }

export interface EpubRenditionInput {
  /** Another object is another book. */
  source: BookSource | null
  bookId: string
  /** Where to begin; later changes do not move the page. */
  initialCfi: string | undefined
  initialFontFamily: string | undefined
  /** Fractions of the visible page, from its top and from its left. */
  onPointerMove: (yFraction: number, xFraction: number) => void
  /** A plain tap anywhere, before it turns a page. */
  onTap: () => void
  onCentreTap?: () => void
  onSelected: (selection: ReaderSelection) => void
  onSelectionCleared: () => void
}

export interface EpubRendition {
  /** The element that the book is drawn into. */
  containerRef: RefObject<HTMLDivElement | null>
  ready: boolean
  error: string | null
  location: EpubLocation | null
  fontFamily: string
  fontSize: number
  prev: () => Promise<void>
  next: () => Promise<void>
  /** Shows a CFI or the file of a chapter. Fails when the book has no such place. */
  display: (target: string) => Promise<void>
  /** Shows an entry of the contents. */
  displayToAnchor: (href: string) => Promise<void>
  /** Shows the page that holds the text of a stored CFI. */
  displayToCfi: (cfi: string) => Promise<void>
  setFontFamily: (family: string) => void
  setFontSize: (pixels: number) => void
  addHighlight: (cfiRange: string, id: string) => void
  removeHighlight: (cfiRange: string) => void
  /** Whether the shown chapter's file has been read up to the element with this id. */
  hasReached: (id: string) => boolean
  getBook: () => EpubBook | null
  /** Pausing forgets a resize that has not been answered yet. */
  setResizePaused: (paused: boolean) => void
  reflowNow: (onDone?: () => void) => void
  /** From the reader's own box; null when the text is not in the section on the screen. */
  getHighlightRect: (cfiRange: string) => Pick<ReaderSelection, 'x' | 'y' | 'yBottom'> | null
  /** Once, when the next section has come onto the screen. */
  waitForRendered: (onRendered: () => void) => void
}

export function useEpubRendition(input: EpubRenditionInput): EpubRendition {
  const { source } = input
  const containerRef = useRef<HTMLDivElement>(null)
  const opened = useRef<BookPages>(null)
  const resizeTimer = useRef<number>(undefined)
  const [state, setState] = useState<Pick<EpubRendition, 'ready' | 'error' | 'location'>>(CLOSED)
  const [font, setFont] = useState<ReaderFont>({
    family: input.initialFontFamily ?? DEFAULT_READER_SETTINGS.fontFamily,
    size: DEFAULT_READER_SETTINGS.fontSize,
  })

  const tell = useEffectEvent((report: (input: EpubRenditionInput) => void) => report(input))
  const createPages = useEffectEvent((book: EpubBook, host: HTMLElement) => {
    let stopListening = () => {}
    const pages = new BookPages(book, host, font, {
      onRelocated: (location) => setState((state) => ({ ...state, location })),
      onRendered({ frame }, section) {
        stopListening()
        stopListening = listenToPage(frame, {
          bookId: input.bookId,
          cfiOf: (range) => book.cfiOf(section, range),
          onLink: (href) => void pages.followLink(href),
          onTurn: (step) => void pages.turn(step),
          onTap: () => tell(({ onTap }) => onTap()),
          onCentreTap: () => tell(({ onCentreTap }) => onCentreTap?.()),
          onPointerMove: (y, x) => tell(({ onPointerMove }) => onPointerMove(y, x)),
          onSelected: (selection) => tell(({ onSelected }) => onSelected(selection)),
          onSelectionCleared: () => tell(({ onSelectionCleared }) => onSelectionCleared()),
        })
      },
    })
    return { pages, initialCfi: input.initialCfi }
  })

  useEffect(() => {
    const host = containerRef.current
    if (!source || !host) return
    let isClosed = false
    async function open(source: BookSource, host: HTMLElement): Promise<void> {
      const book = await openBook(source)
      if (isClosed) return
      const { pages, initialCfi } = createPages(book, host)
      opened.current = pages
      await displayFirst(pages, initialCfi)
      if (isClosed) return
      setState((state) => ({ ...state, ready: true }))
      pages.countLocations().catch(() => {}) // what the sizes of the files say is near enough
    }
    open(source, host).catch((error) => {
      if (!isClosed) setState((state) => ({ ...state, error: messageOf(error) }))
    })
    return () => {
      isClosed = true
      opened.current?.close()
      opened.current = null
      setState(CLOSED)
    }
  }, [source])

  useEffect(() => opened.current?.layOut(font), [font])

  useEffect(() => {
    if (!state.ready || !containerRef.current) return
    const observer = new ResizeObserver(() => {
      clearTimeout(resizeTimer.current)
      resizeTimer.current = window.setTimeout(() => opened.current?.layOut(), RESIZE_DEBOUNCE_MS)
    })
    observer.observe(containerRef.current)
    return () => {
      observer.disconnect()
      clearTimeout(resizeTimer.current)
    }
  }, [state.ready])

  const actions = useMemo(
    () => ({
      next: async () => opened.current?.turn(1),
      prev: async () => opened.current?.turn(-1),
      display: async (target: string) => opened.current?.display(target),
      // Contents may name places that the book does not have.
      displayToAnchor: async (href: string) => opened.current?.display(href).catch(() => {}),
      async displayToCfi(cfi: string) {
        if (!containerRef.current?.offsetWidth) await new Promise(requestAnimationFrame)
        if (containerRef.current?.offsetWidth) await opened.current?.display(cfi).catch(() => {})
        else console.warn('[epub.displayToCfi] container width still 0 after rAF, giving up position correction')
      },
      setFontFamily: (family: string) => setFont((font) => ({ ...font, family })),
      setFontSize: (size: number) => setFont((font) => ({ ...font, size })),
      addHighlight: (cfiRange: string) => opened.current?.highlight(cfiRange, true),
      removeHighlight: (cfiRange: string) => opened.current?.highlight(cfiRange, false),
      hasReached: (id: string) => opened.current?.hasReached(id) ?? false,
      getBook: () => opened.current?.book ?? null,
      setResizePaused(paused: boolean) {
        if (paused) clearTimeout(resizeTimer.current)
      },
      reflowNow(onDone?: () => void) {
        opened.current?.layOut()
        if (onDone) requestAnimationFrame(onDone)
      },
      getHighlightRect(cfiRange: string) {
        const range = opened.current?.rangeOf(cfiRange)
        return range ? placeInReader(range) : null
      },
      waitForRendered: (onRendered: () => void) => opened.current?.onceRendered(onRendered),
    }),
    [],
  )
  return { containerRef, ...state, fontFamily: font.family, fontSize: font.size, ...actions }
}

async function displayFirst(pages: BookPages, cfi: string | undefined): Promise<void> {
  try {
    await pages.display(cfi)
  } catch (error) {
    if (!cfi) throw error
    console.warn('[epub] display() with initial CFI failed, degrading to book start:', error)
    await pages.display()
  }
}

/** What went wrong, without the code that other parts of the program read. */
function messageOf(error: unknown): string {
  return String(error instanceof Error ? error.message : error).replace(/^[A-Z_]+: /, '')
}
