// An open book on the screen: turns its pages, from one section into the next, and reports the location.

import type { ReaderSettings } from '../../library/readerSettings.ts'
import type { EpubLocation } from '../types.ts'
import { BookLocations } from './bookLocations.ts'
import type { BookPlace, BookSection, EpubBook } from './openBook.ts'
import { pageSizeIn } from './pageFrame.ts'
import { SectionPages } from './sectionPages.ts'

export interface BookPagesHandlers {
  onRelocated(location: EpubLocation): void
  /** Called when another section is shown. Returns the function that stops listening to that section. */
  onRendered(pages: SectionPages, section: BookSection): () => void
}

interface Shown {
  section: BookSection
  pages: SectionPages
}

export class BookPages {
  readonly #book: EpubBook
  readonly #host: HTMLElement
  readonly #handlers: BookPagesHandlers
  readonly #locations: BookLocations
  readonly #closing = new AbortController()
  /** The highlights as CFI ranges of the whole book. */
  readonly #highlights = new Set<string>()
  #isDrawingSoon = false
  /** The shown section and those beside it, so that no turn waits for a file. */
  readonly #open = new Map<BookSection, Promise<SectionPages>>()
  #font: ReaderSettings
  #shown: Shown | undefined
  #stopListening = () => {}
  #lastRequest = 0

  constructor(book: EpubBook, host: HTMLElement, font: ReaderSettings, handlers: BookPagesHandlers) {
    this.#book = book
    this.#host = host
    this.#font = font
    this.#handlers = handlers
    this.#locations = new BookLocations(book)
  }

  /** Shows the target, or without one the beginning of the book. Fails when the target is not in the book. */
  async display(target?: string): Promise<void> {
    const place = target === undefined ? this.#beginning() : target && this.#book.find(target)
    if (!place) throw new Error(`The book has no place ${target}`)
    await this.#show(place)
  }

  async followLink(href: string): Promise<void> {
    const place = this.#book.find(href, this.#shown?.section)
    if (place) await this.#show(place)
  }

  async turn(step: 1 | -1): Promise<void> {
    if (!this.#shown) return
    if (this.#shown.pages.turn(step)) return this.#report()
    const section = this.#neighbour(this.#shown.section, step)
    if (section) await this.#show({ section }, step === 1 ? 'start' : 'end')
  }

  /** Keeps the text in view, whatever the new size and font. */
  layOut(font = this.#font): void {
    this.#font = font
    this.#shown?.pages.layOut(pageSizeIn(this.#host), font)
    this.#report()
  }

  /** Counts the book's locations, then reports the location once more with its exact percentage. */
  async countLocations(): Promise<void> {
    await this.#locations.generate(this.#book, this.#closing.signal)
    if (!this.#closing.signal.aborted) this.#report()
  }

  addHighlight(cfiRange: string): void {
    if (this.#highlights.has(cfiRange)) return
    this.#highlights.add(cfiRange)
    // The highlights are drawn together: an opened book gets all of them one after another.
    if (!this.#isDrawingSoon) queueMicrotask(() => this.#drawHighlights())
    this.#isDrawingSoon = true
  }

  /** Returns whether the shown page is at or after the element with this id. */
  hasReached(id: string): boolean {
    const element = this.#shown?.pages.document.getElementById(id)
    return element != null && this.#shown?.pages.hasReached(element) === true
  }

  close(): void {
    this.#closing.abort()
    this.#lastRequest++
    this.#stopListening()
    this.#shown = undefined
    this.#keepOnly([])
  }

  async #show({ section, cfi, fragment }: BookPlace, edge: 'start' | 'end' = 'start'): Promise<void> {
    const request = ++this.#lastRequest
    const pages = await this.#load(section)
    // Another place was requested meanwhile, or the book was closed.
    if (request !== this.#lastRequest) return
    pages.layOut(pageSizeIn(this.#host), this.#font)
    const { document } = pages
    const found = cfi ? this.#book.rangeOf(cfi, document) : fragment && document.getElementById(fragment)
    if (found) pages.show(found)
    else if (edge === 'end') pages.showEnd()
    else pages.showStart()

    if (pages !== this.#shown?.pages) {
      pages.setVisible(true)
      pages.onMoved = () => this.#report()
      // A hidden frame would keep the keys, and nobody listens to it any more.
      if (window.document.activeElement === this.#shown?.pages.frame) pages.frame.focus({ preventScroll: true })
      this.#shown?.pages.setVisible(false)
      this.#shown = { section, pages }
      this.#drawHighlights()
      this.#stopListening()
      this.#stopListening = this.#handlers.onRendered(pages, section)
      this.#loadNeighbours(section)
    }
    this.#report()
  }

  #load(section: BookSection): Promise<SectionPages> {
    const known = this.#open.get(section)
    if (known) return known
    const loading = this.#book.loadPage(section).then((page) => {
      // The host may have left the window, and no frame loads there.
      if (this.#closing.signal.aborted) page.release()
      return SectionPages.open(this.#host, page, pageSizeIn(this.#host), this.#font)
    })
    this.#open.set(section, loading)
    loading.catch(() => this.#open.delete(section))
    return loading
  }

  #loadNeighbours(section: BookSection): void {
    const before = this.#neighbour(section, -1)
    const after = this.#neighbour(section, 1)
    this.#keepOnly([before, section, after])
    requestIdleCallback(() => {
      if (after && this.#shown?.section === section) this.#load(after).catch(() => {}) // tried again when it is wanted
    })
  }

  #keepOnly(sections: ReadonlyArray<BookSection | undefined>): void {
    for (const [section, pages] of this.#open) {
      if (sections.includes(section)) continue
      this.#open.delete(section)
      pages.then(
        (pages) => pages.close(),
        () => {}, // the section never opened
      )
    }
  }

  #report(): void {
    if (!this.#shown) return
    const { section, pages } = this.#shown
    const { at, share } = pages.start()
    this.#handlers.onRelocated({
      cfi: this.#book.cfiOf(section, at),
      percentage: this.#locations.percentageAt(section, share),
      href: section.href,
      atStart: pages.isAtStart && !this.#neighbour(section, -1),
      atEnd: pages.isAtEnd && !this.#neighbour(section, 1),
    })
  }

  #drawHighlights(): void {
    this.#isDrawingSoon = false
    if (!this.#shown) return
    const { section, pages } = this.#shown
    const here = [...this.#highlights].filter((cfi) => this.#book.find(cfi)?.section === section)
    pages.highlight(here.flatMap((cfi) => this.#book.rangeOf(cfi, pages.document) ?? []))
  }

  #beginning(): BookPlace | null {
    const section = this.#book.sections.find(({ isLinear }) => isLinear)
    return section ? { section } : null
  }

  #neighbour({ index }: BookSection, step: 1 | -1): BookSection | undefined {
    const { sections } = this.#book
    return step === 1
      ? sections.slice(index + 1).find(({ isLinear }) => isLinear)
      : sections.slice(0, index).findLast(({ isLinear }) => isLinear)
  }
}
