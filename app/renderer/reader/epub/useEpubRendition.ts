// Shows the pages of an EPUB inside one element, and reports what the user does there.

import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import type { BookSource } from '../../library/import/source.ts'
import type { ReaderSettings } from '../../library/readerSettings.ts'
import { openUrl } from '../../platform/index.ts'
import { explainOpenFailure } from '../explainOpenFailure.ts'
import type { EpubLocation, ReaderSelection } from '../types.ts'
import { BookPages } from './bookPages.ts'
import { listenToPage } from './listenToPage.ts'
import { type EpubBook, openBook } from './openBook.ts'

const RESIZE_DEBOUNCE_MS = 150
const OUTSIDE_LINK = /^\s*(https?|mailto):/i
const CLOSED = { ready: false, error: null, location: null }

export interface EpubRenditionInput {
  /** The file of the book. Another object opens another book. */
  source: BookSource | null
  bookId: string
  /** The place at which the book opens; later changes do not move the page. */
  initialCfi: string | undefined
  font: ReaderSettings
  /** Receives how far down the visible page the pointer is, from 0 to 1. */
  onPointerMove: (yFraction: number) => void
  /** Called for a plain tap anywhere, before it turns a page. */
  onTap: () => void
  onSelected: (selection: ReaderSelection) => void
  onSelectionCleared: () => void
}

export interface EpubRendition {
  /** The element that the book is drawn into. */
  containerRef: RefObject<HTMLDivElement | null>
  ready: boolean
  error: string | null
  location: EpubLocation | null
  prev: () => Promise<void>
  next: () => Promise<void>
  /** Shows an entry of the contents. */
  displayToAnchor: (href: string) => Promise<void>
  /** Shows the page that holds the text of a stored CFI. */
  displayToCfi: (cfi: string) => Promise<void>
  /** Returns whether the shown chapter's file has been read up to the element with this id. */
  hasReached: (id: string) => boolean
  addHighlight: (cfiRange: string) => void
}

export function useEpubRendition(input: EpubRenditionInput): EpubRendition {
  const { source, font } = input
  const containerRef = useRef<HTMLDivElement>(null)
  const opened = useRef<BookPages>(null)
  const [state, setState] = useState<Pick<EpubRendition, 'ready' | 'error' | 'location'>>(CLOSED)

  const tell = useEffectEvent((report: (input: EpubRenditionInput) => void) => report(input))
  const createPages = useEffectEvent((book: EpubBook, host: HTMLElement) => {
    const pages = new BookPages(book, host, font, {
      onRelocated: (location) => setState((state) => ({ ...state, location })),
      onRendered: ({ frame }, section) =>
        listenToPage(frame, {
          bookId: input.bookId,
          cfiOf: (range) => book.cfiOf(section, range),
          onLink: (href) => followLink(pages, href),
          onTurn: (step) => void pages.turn(step),
          onTap: () => tell(({ onTap }) => onTap()),
          onPointerMove: (yFraction) => tell(({ onPointerMove }) => onPointerMove(yFraction)),
          onSelected: (selection) => tell(({ onSelected }) => onSelected(selection)),
          onSelectionCleared: () => tell(({ onSelectionCleared }) => onSelectionCleared()),
        }),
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
      pages.countLocations().catch(() => {}) // without the count, the percentage is estimated from the sizes of the files
    }
    open(source, host).catch((error) => {
      if (!isClosed) setState((state) => ({ ...state, error: explainOpenFailure(error, source.path) }))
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
    let timer: number | undefined
    const observer = new ResizeObserver(() => {
      clearTimeout(timer)
      timer = window.setTimeout(() => opened.current?.layOut(), RESIZE_DEBOUNCE_MS)
    })
    observer.observe(containerRef.current)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [state.ready])

  const actions = useMemo(
    () => ({
      next: async () => opened.current?.turn(1),
      prev: async () => opened.current?.turn(-1),
      // The target may be missing: contents may name places that the book does not have.
      displayToAnchor: async (href: string) => opened.current?.display(href).catch(() => {}),
      async displayToCfi(cfi: string) {
        if (!containerRef.current?.offsetWidth) await new Promise(requestAnimationFrame)
        if (containerRef.current?.offsetWidth) await opened.current?.display(cfi).catch(() => {})
        else console.warn('[epub.displayToCfi] container width still 0 after rAF, giving up position correction')
      },
      hasReached: (id: string) => opened.current?.hasReached(id) ?? false,
      addHighlight: (cfiRange: string) => opened.current?.addHighlight(cfiRange),
    }),
    [],
  )
  return { containerRef, ...state, ...actions }
}

function followLink(pages: BookPages, href: string): void {
  const following = OUTSIDE_LINK.test(href) ? openUrl(href.trim()) : pages.followLink(href)
  following.catch((error) => console.warn('[epub] the link cannot be followed:', href, error))
}

async function displayFirst(pages: BookPages, cfi: string | undefined): Promise<void> {
  try {
    await pages.display(cfi || undefined)
  } catch (error) {
    if (!cfi) throw error
    console.warn('[epub] display() with initial CFI failed, degrading to book start:', error)
    await pages.display()
  }
}
