// One section of a book on the screen, page by page.

import type { ReaderSettings } from '../../library/readerSettings.ts'
import { Columns } from './columns.ts'
import { FixedPage } from './fixedPage.ts'
import { openPageFrame } from './pageFrame.ts'
import type { PageLayout, PageSize } from './pageLayout.ts'
import { boxOf, collectPieces, firstThat, isText, lastBoxOf, type Piece } from './pageText.ts'
import type { BookPage } from './preparePage.ts'
import { splitPage } from './splitPage.ts'

/** After this time, a page is shown without the pictures that are still missing. */
const PICTURES_TIMEOUT_MS = 1000
/**
 * The number of last texts and pictures that are checked for the page on which a section ends: some books draw them out
 * of order.
 */
const LAST_PIECES = 10

export interface PageStart {
  /** The place of the page: its first text, or a picture's element. */
  at: Range | Element
  /** The share of the section's text that lies before the page, from 0 to 1. */
  share: number
}

export class SectionPages {
  readonly frame: HTMLIFrameElement
  readonly document: Document
  readonly #page: BookPage
  readonly #layout: PageLayout
  /** The parts of the section, of which one is laid out at a time. */
  readonly #parts: readonly Element[][]
  readonly #lengths: readonly number[]
  #size: PageSize
  #font: ReaderSettings
  #part = 0
  #pieces: readonly Piece[] | undefined
  /** The place that stays in view when the text is laid out anew. */
  #anchor: Range | Element | undefined
  /** Called when the browser itself has scrolled to another page, as it does for a link that the keyboard reaches. */
  onMoved = () => {}

  /** Lays out a section, which is invisible at first. */
  static async open(host: HTMLElement, page: BookPage, size: PageSize, font: ReaderSettings): Promise<SectionPages> {
    const pages = new SectionPages(await openPageFrame(host, page), page, size, font)
    pages.#flow()
    await pages.#settle()
    return pages
  }

  private constructor(frame: HTMLIFrameElement, page: BookPage, size: PageSize, font: ReaderSettings) {
    this.frame = frame
    this.document = frame.contentDocument as Document
    this.#page = page
    this.#size = size
    this.#font = font
    this.#layout = page.drawnSize
      ? new FixedPage(this.document, page.drawnSize)
      : new Columns(this.document, () => {
          this.#anchor = undefined
          this.onMoved()
        })
    this.#parts = splitPage(this.document.body)
    this.#lengths = this.#parts.map((elements) =>
      elements.reduce((sum, { textContent }) => sum + textContent.length, 0),
    )
    for (const elements of this.#parts.slice(1)) setFar(elements, true)
  }

  get isAtStart(): boolean {
    return this.#part === 0 && this.#layout.page === 0
  }

  get isAtEnd(): boolean {
    return this.#part === this.#parts.length - 1 && this.#layout.page === this.#layout.count - 1
  }

  /** Lays the section out again, and keeps the place that was last turned to in view. */
  layOut(size: PageSize, font: ReaderSettings): void {
    const isSame = size.width === this.#size.width && size.height === this.#size.height && font === this.#font
    this.#size = size
    this.#font = font
    if (!isSame) this.#flow()
  }

  /** Turns the page. Returns false when the section has no further one in that direction. */
  turn(step: 1 | -1): boolean {
    const page = this.#layout.page + step
    if (page >= 0 && page < this.#layout.count) this.#layout.show(page)
    else if (this.#parts[this.#part + step]) {
      this.#showPart(this.#part + step)
      if (step === -1) this.#layout.show(this.#layout.count - 1)
    } else return false
    this.#anchor = undefined
    return true
  }

  showStart(): void {
    this.#showPart(0)
    this.#layout.show(0)
    this.#anchor = undefined
  }

  showEnd(): void {
    this.#showPart(this.#parts.length - 1)
    this.#layout.show(this.#layout.count - 1)
    this.#anchor = undefined
  }

  show(target: Range | Element): void {
    const [node, offset] = startOf(target)
    this.#showPart(this.#partOf(node))
    this.#anchor = target
    const box = boxOf(node, offset) ?? this.#boxAfter(node)
    if (box) this.#layout.show(this.#layout.pageAt(box))
  }

  /** Returns whether the element begins on this page or on an earlier one. */
  hasReached(element: Element): boolean {
    const part = this.#partOf(element)
    if (part !== this.#part) return part < this.#part
    const box = boxOf(element) ?? this.#boxAfter(element)
    return !box || this.#layout.pageAt(box) <= this.#layout.page
  }

  start(): PageStart {
    const pieces = this.#piecesOfPart()
    const isReached = (box: DOMRect | undefined) => !box || this.#layout.pageAt(box) >= this.#layout.page
    const index = firstThat(0, pieces.length - 1, (index) => isReached(lastBoxOf((pieces[index] as Piece).node)))
    const piece = pieces[index]
    if (!piece) return { at: this.document.body, share: 0 }

    const total = sum(this.#lengths) || 1
    const { node, before } = piece
    const offset = isText(node) ? firstThat(0, node.length - 1, (offset) => isReached(boxOf(node, offset))) : 0
    const at = isText(node) ? rangeAt(node, offset) : node
    this.#anchor ??= at
    return { at, share: (before + offset) / total }
  }

  /** Draws these highlights in place of the earlier ones. */
  highlight(ranges: readonly Range[]): void {
    const view = this.document.defaultView as Window & typeof globalThis
    view.CSS.highlights.set('hl', new view.Highlight(...ranges))
  }

  setVisible(isVisible: boolean): void {
    this.frame.style.visibility = isVisible ? '' : 'hidden'
  }

  close(): void {
    this.frame.remove()
    this.#page.release()
  }

  /** Lays the text out again when its pictures and fonts have arrived. */
  async #settle(): Promise<void> {
    const { fonts, images } = this.document
    const missing = [...images].filter((image) => !image.complete && boxOf(image))
    if (missing.length === 0 && fonts.status === 'loaded') return
    const arrival = Promise.all([fonts.ready, ...missing.map((image) => image.decode().catch(() => {}))])
    const isLate = new Promise((resolve) => setTimeout(resolve, PICTURES_TIMEOUT_MS))
    await Promise.race([arrival.then(() => this.#flow()), isLate])
  }

  #flow(): void {
    this.frame.width = String(this.#size.width)
    this.frame.height = String(this.#size.height)
    this.#layout.layOut(this.#size, this.#font)
    const ends = this.#piecesOfPart()
      .slice(-LAST_PIECES)
      .flatMap(({ node }) => lastBoxOf(node) ?? [])
    if (ends.length > 0) this.#layout.endAt(Math.max(...ends.map((box) => this.#layout.pageAt(box))))
    if (this.#anchor) this.show(this.#anchor)
  }

  #showPart(index: number): void {
    if (index === this.#part) return
    setFar(this.#parts[this.#part] ?? [], true)
    setFar(this.#parts[index] ?? [], false)
    this.#part = index
    this.#pieces = undefined
    this.#anchor = undefined
    this.#flow()
  }

  #piecesOfPart(): readonly Piece[] {
    this.#pieces ??= collectPieces(this.#parts[this.#part] ?? [], sum(this.#lengths.slice(0, this.#part)))
    return this.#pieces
  }

  #partOf(node: Node): number {
    const isBefore = ([first]: Element[]) =>
      first && (first.contains(node) || first.compareDocumentPosition(node) & Node.DOCUMENT_POSITION_FOLLOWING)
    return Math.max(0, this.#parts.findLastIndex(isBefore))
  }

  #boxAfter(node: Node): DOMRect | undefined {
    const isAfter = (piece: Piece) => node.compareDocumentPosition(piece.node) & Node.DOCUMENT_POSITION_FOLLOWING
    const pieces = this.#piecesOfPart()
    const piece = pieces.find(isAfter) ?? pieces.at(-1)
    return piece && boxOf(piece.node)
  }
}

function setFar(elements: readonly Element[], isFar: boolean): void {
  for (const element of elements) element.toggleAttribute('data-far', isFar)
}

function startOf(target: Range | Element): [node: Node, offset: number] {
  if (!('startContainer' in target)) return [target, 0]
  const { startContainer, startOffset } = target
  if (isText(startContainer)) return [startContainer, startOffset]
  return [startContainer.childNodes[startOffset] ?? startContainer, 0]
}

function rangeAt(node: Text, offset: number): Range {
  const range = node.ownerDocument.createRange()
  range.setStart(node, offset)
  return range
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}
