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
  /** Leaves the first page on show. */
  layOut(size: PageSize, font: ReaderSettings): void
  show(page: number): void
  /** Leaves out the pages behind this one, on which nothing is drawn. */
  endAt(page: number): void
  /** The page on which something is drawn. */
  pageAt(box: DOMRect): number
}
