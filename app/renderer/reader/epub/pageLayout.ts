// How a section becomes pages: text flows into columns, while a comic's page only has to fit.

import type { ReaderSettings } from '../../library/readerSettings.ts'

export interface PageSize {
  width: number
  height: number
}

export interface PageLayout {
  /** Pages count from 0. */
  readonly page: number
  readonly count: number
  /** Shows the first page afterwards. */
  layOut(size: PageSize, font: ReaderSettings): void
  show(page: number): void
  /** Makes this the last page: nothing is drawn on those after it. */
  endAt(page: number): void
  /** Returns the page on which the box is drawn. */
  pageAt(box: DOMRect): number
}
