// Lays a text out in columns as large as its frame. One column is a page: turning it moves the text under the frame.

import type { ReaderSettings } from '../../library/readerSettings.ts'
import type { PageLayout, PageSize } from './pageLayout.ts'
import { boxOf } from './pageText.ts'
import { applyReaderTheme, impose, READER_BACKGROUND } from './readerTheme.ts'

export class Columns implements PageLayout {
  readonly #root: HTMLElement
  readonly #body: HTMLElement
  /** The side on which the next page lies. */
  #flow: 'right' | 'left' | 'down' = 'right'
  #size: PageSize = { width: 0, height: 0 }
  #page = 0
  #count = 1

  constructor(document: Document, onMoved: () => void) {
    this.#root = document.documentElement
    this.#body = document.body
    document.addEventListener('scroll', () => {
      if (Math.abs(this.#scrolled - this.#page * this.#pitch) < 1) return
      // The browser also scrolls after a drag that has left the frame, which must not turn the page.
      const isDragging = this.#root.matches(':active')
      const page = isDragging ? this.#page : (this.#pageOfSelection() ?? Math.round(this.#scrolled / this.#pitch))
      const isMoved = page !== this.#page
      this.show(page)
      if (isMoved) onMoved()
    })
  }

  get page(): number {
    return this.#page
  }

  get count(): number {
    return this.#count
  }

  layOut(size: PageSize, font: ReaderSettings): void {
    applyReaderTheme(this.#body, font)
    const { writingMode, direction } = getComputedStyle(this.#body)
    this.#flow = writingMode.startsWith('vertical') ? 'down' : direction === 'rtl' ? 'left' : 'right'
    this.#size = size
    const [width, height] = [`${size.width}px`, `${size.height}px`]
    const isDown = this.#flow === 'down'
    impose(this.#root, {
      margin: '0',
      padding: '0',
      border: '0',
      width: 'auto',
      height: 'auto',
      'max-width': 'none',
      // The browser's search scrolls to what it finds only where the user could scroll, too.
      overflow: isDown ? 'hidden auto' : 'auto hidden',
      'scrollbar-width': 'none',
      background: READER_BACKGROUND,
      direction,
      'writing-mode': writingMode,
    })
    impose(this.#body, {
      margin: '0',
      border: '0',
      width,
      height,
      'min-width': '0',
      'min-height': '0',
      'max-width': 'none',
      'max-height': 'none',
      position: 'static',
      float: 'none',
      display: 'block',
      'column-fill': 'auto',
      'column-count': isDown ? '1' : 'auto',
      // The gap between two pages is as wide as the margins of one.
      'column-gap': isDown ? '0' : '1em',
      'column-width': isDown ? 'auto' : width,
    })
    this.#fitTables(isDown ? size.height : size.width - font.fontSize)
    const { scrollWidth, scrollHeight } = this.#root
    this.#count = Math.max(1, Math.ceil(((isDown ? scrollHeight : scrollWidth) - 1) / this.#pitch))
    // The root becomes as long as all its pages: otherwise the last one could not move as far as the others.
    impose(this.#root, { [isDown ? 'height' : 'width']: `${this.#count * this.#pitch}px` })
    this.show(0)
  }

  endAt(page: number): void {
    this.#count = Math.min(this.#count, page + 1)
  }

  show(page: number): void {
    this.#page = Math.min(Math.max(page, 0), this.#count - 1)
    const distance = this.#page * this.#pitch
    if (this.#scrolled === distance) return
    if (this.#flow === 'down') this.#root.scrollTop = distance
    else this.#root.scrollLeft = this.#flow === 'left' ? -distance : distance
  }

  pageAt({ left, top, width, height }: DOMRect): number {
    const [x, y] = [left + width / 2, top + height / 2]
    const middle = { right: x, left: this.#size.width - x, down: y }[this.#flow]
    return Math.floor((this.#scrolled + middle) / this.#pitch)
  }

  /** Draws tables smaller that are wider than the page. They would lie over the next one. */
  #fitTables(lineLength: number): void {
    const { writingMode } = getComputedStyle(this.#body)
    // A table inside another one shrinks with it. An element of another namespace has only the name of a table. One that
    // is written across the lines, as in vertical books, does not reach the next page.
    const tables = [...this.#body.querySelectorAll<HTMLElement>('table:not(table table)')].filter(
      (table) => table.style && getComputedStyle(table).writingMode === writingMode,
    )
    for (const table of tables) table.style.removeProperty('zoom')
    // The box of a table that goes on would be as wide as all its pages.
    const lengthOf = (element: Element) => Number.parseFloat(getComputedStyle(element).inlineSize)
    const scales = tables.map((table) => {
      const length = lengthOf(table)
      // The table may be indented, as in a list.
      const room = Math.min(lineLength, lengthOf(table.parentElement as Element) || lineLength)
      return length > lineLength ? room / length : 1
    })
    for (const [index, table] of tables.entries()) if (scales[index] !== 1) impose(table, { zoom: `${scales[index]}` })
  }

  /**
   * Returns the page that holds the end of a selection which the keyboard extends. In a paragraph that began on an
   * earlier page, the browser scrolls back to that one.
   */
  #pageOfSelection(): number | undefined {
    const { activeElement } = this.#body.ownerDocument
    const selection = this.#body.ownerDocument.getSelection()
    if (activeElement !== this.#body || !selection?.focusNode || selection.isCollapsed) return undefined
    const box = boxOf(selection.focusNode, Math.max(0, selection.focusOffset - 1))
    return box && this.pageAt(box)
  }

  get #pitch(): number {
    return this.#flow === 'down' ? this.#size.height : this.#size.width
  }

  get #scrolled(): number {
    return Math.abs(this.#flow === 'down' ? this.#root.scrollTop : this.#root.scrollLeft)
  }
}
