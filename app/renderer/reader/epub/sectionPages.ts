// One section of a book on the screen, page by page.

import { Columns, type PageSize } from './columns.ts'
import { splitPage } from './farText.ts'
import { openPageFrame } from './pageFrame.ts'
import { boxOf, collectPieces, firstThat, isText, lastBoxOf, type Piece } from './pageText.ts'
import type { BookPage } from './preparePage.ts'
import { applyReaderTheme, type ReaderFont } from './readerTheme.ts'

/** A page is shown without the pictures that take longer. */
const PICTURES_TIMEOUT_MS = 1000

export interface PageStart {
  /** A picture stands for itself. */
  at: Range | Element
  /** How much of the section's text lies before it, from 0 to 1. */
  share: number
}

export class SectionPages {
  readonly frame: HTMLIFrameElement
  readonly document: Document
  readonly #page: BookPage
  readonly #columns: Columns
  /** One of them is there at a time. */
  readonly #parts: readonly Element[][]
  readonly #lengths: readonly number[]
  #size: PageSize
  #layout = ''
  #part = 0
  #pieces: readonly Piece[] | undefined
  /** What stays in view when the text flows anew. */
  #anchor: Range | Element | undefined

  /** Invisible at first. */
  static async open(host: HTMLElement, page: BookPage, size: PageSize, font: ReaderFont): Promise<SectionPages> {
    const pages = new SectionPages(await openPageFrame(host, page), page, size)
    pages.layOut(size, font)
    await pages.#settle()
    return pages
  }

  private constructor(frame: HTMLIFrameElement, page: BookPage, size: PageSize) {
    this.frame = frame
    this.document = frame.contentDocument as Document
    this.#page = page
    this.#size = size
    this.#columns = new Columns(this.document)
    this.#parts = splitPage(this.document.body)
    this.#lengths = this.#parts.map((elements) =>
      elements.reduce((sum, { textContent }) => sum + textContent.length, 0),
    )
    for (const elements of this.#parts.slice(1)) setFar(elements, true)
  }

  get isAtStart(): boolean {
    return this.#part === 0 && this.#columns.page === 0
  }

  get isAtEnd(): boolean {
    return this.#part === this.#parts.length - 1 && this.#columns.page === this.#columns.count - 1
  }

  /** Keeps the page that was last turned to. */
  layOut(size: PageSize, font: ReaderFont): void {
    const layout = JSON.stringify([size, font])
    if (layout === this.#layout) return
    this.#layout = layout
    if (this.#pieces) this.#anchor ??= this.start().at
    this.#size = size
    this.frame.width = String(size.width)
    this.frame.height = String(size.height)
    applyReaderTheme(this.document.body, font)
    this.#flow()
  }

  /** Answers whether the section has a page on that side. */
  turn(step: 1 | -1): boolean {
    const page = this.#columns.page + step
    if (page >= 0 && page < this.#columns.count) this.#columns.show(page)
    else if (this.#parts[this.#part + step]) {
      this.#showPart(this.#part + step)
      if (step === -1) this.#columns.show(this.#columns.count - 1)
    } else return false
    this.#anchor = undefined
    return true
  }

  showStart(): void {
    this.#showPart(0)
    this.#columns.show(0)
    this.#anchor = undefined
  }

  showEnd(): void {
    this.#showPart(this.#parts.length - 1)
    this.#columns.show(this.#columns.count - 1)
    this.#anchor = undefined
  }

  show(target: Range | Element): void {
    const [node, offset] = startOf(target)
    this.#showPart(this.#partOf(node))
    this.#anchor = target
    const box = boxOf(node, offset) ?? this.#boxAfter(node)
    if (box) this.#columns.show(this.#columns.pageAt(box))
  }

  /** Whether the element begins on this page or on an earlier one. */
  hasReached(element: Element): boolean {
    const part = this.#partOf(element)
    if (part !== this.#part) return part < this.#part
    const box = boxOf(element) ?? this.#boxAfter(element)
    return !box || this.#columns.pageAt(box) <= this.#columns.page
  }

  start(): PageStart {
    const before = this.#lengths.slice(0, this.#part).reduce((sum, length) => sum + length, 0)
    this.#pieces ??= collectPieces(this.#parts[this.#part] ?? [], before)
    const pieces = this.#pieces
    const isReached = (box: DOMRect | undefined) => !box || this.#columns.pageAt(box) >= this.#columns.page
    const index = firstThat(0, pieces.length - 1, (index) => isReached(lastBoxOf((pieces[index] as Piece).node)))
    const piece = pieces[index]
    if (!piece) return { at: this.document.body, share: 0 }

    const total = this.#lengths.reduce((sum, length) => sum + length, 0) || 1
    const { node } = piece
    if (!isText(node)) return { at: node, share: piece.before / total }
    const offset = firstThat(0, node.length - 1, (offset) => isReached(boxOf(node, offset)))
    const at = this.document.createRange()
    at.setStart(node, offset)
    return { at, share: (piece.before + offset) / total }
  }

  /** Replaces what was marked before. */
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

  /** Pictures and fonts come after the text, and move it. */
  async #settle(): Promise<void> {
    const { fonts, images } = this.document
    const missing = [...images].filter((image) => !image.complete && boxOf(image))
    if (missing.length === 0 && fonts.status === 'loaded') return
    const arrival = Promise.all([fonts.ready, ...missing.map((image) => image.decode().catch(() => {}))])
    const isLate = new Promise((resolve) => setTimeout(resolve, PICTURES_TIMEOUT_MS))
    await Promise.race([arrival.then(() => this.#flow()), isLate])
  }

  #flow(): void {
    this.#columns.layOut(this.#size)
    if (this.#anchor) this.show(this.#anchor)
  }

  #showPart(index: number): void {
    if (index === this.#part) return
    setFar(this.#parts[this.#part] ?? [], true)
    setFar(this.#parts[index] ?? [], false)
    this.#part = index
    this.#pieces = undefined
    this.#columns.layOut(this.#size)
  }

  #partOf(node: Node): number {
    const isBefore = ([first]: Element[]) =>
      first && (first.contains(node) || first.compareDocumentPosition(node) & Node.DOCUMENT_POSITION_FOLLOWING)
    return Math.max(0, this.#parts.findLastIndex(isBefore))
  }

  #boxAfter(node: Node): DOMRect | undefined {
    const isAfter = (piece: Piece) => node.compareDocumentPosition(piece.node) & Node.DOCUMENT_POSITION_FOLLOWING
    this.start()
    const piece = this.#pieces?.find(isAfter) ?? this.#pieces?.at(-1)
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
