// A page with a fixed size, like a comic's. It is shown whole, as large as there is room.

import type { PageLayout, PageSize } from './pageLayout.ts'
import { impose, READER_BACKGROUND } from './readerTheme.ts'

export class FixedPage implements PageLayout {
  readonly page = 0
  readonly count = 1
  readonly #document: Document
  readonly #drawn: PageSize

  constructor(document: Document, drawn: PageSize) {
    this.#document = document
    this.#drawn = drawn
  }

  layOut({ width, height }: PageSize): void {
    // The smaller ratio lets both sides fit. A page of 1000 × 1500 in a room of 600 × 780 gets
    // min(0.6, 0.52) = 0.52, so it is 520 wide and stands 40 from the left and 0 from the top.
    const scale = Math.min(width / this.#drawn.width, height / this.#drawn.height)
    const [left, top] = [(width - this.#drawn.width * scale) / 2, (height - this.#drawn.height * scale) / 2]
    impose(this.#document.documentElement, { margin: '0', overflow: 'hidden', background: READER_BACKGROUND })
    impose(this.#document.body, {
      margin: '0',
      width: `${this.#drawn.width}px`,
      height: `${this.#drawn.height}px`,
      position: 'absolute',
      left: '0',
      top: '0',
      'transform-origin': '0 0',
      transform: `translate(${left}px, ${top}px) scale(${scale})`,
    })
  }

  /**
   * The one page is shown whole, so there is nothing to turn to.
   */
  show(): void {}
  endAt(): void {}
  pageAt = () => 0
}

/** Returns the size that the page states, or null. */
export function drawnSizeOf(page: Document): PageSize | null {
  const viewport = page.querySelector('meta[name="viewport"]')?.getAttribute('content') ?? ''
  const [width, height] = ['width', 'height'].map((side) =>
    Number(new RegExp(`${side}\\s*=\\s*(\\d+)`).exec(viewport)?.[1]),
  )
  // A side without digits, as in "width=device-width", gives NaN, and NaN or 0 makes the result
  // null.
  return width && height ? { width, height } : null
}
