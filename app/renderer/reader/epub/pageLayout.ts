// The interface of a section's layout in pages: text flows into columns, while a comic's page only has to fit.

import type { ReaderSettings } from '../../library/readerSettings.ts'

export interface PageSize {
  width: number
  height: number
}

export interface PageLayout {
  /** The shown page, counted from 0. */
  readonly page: number
  readonly count: number
  /** Lays the section out again, and shows its first page. */
  layOut(size: PageSize, font: ReaderSettings): void
  show(page: number): void
  /** Makes `page` the last one: nothing is drawn on those after it. */
  endAt(page: number): void
  /** Returns the page on which the box is drawn. */
  pageAt(box: DOMRect): number
}
