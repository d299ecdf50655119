// Tells how far through a book a page is. A book is counted in locations of about a screen each; until its text has
// been counted, the sizes of its files say nearly the same.

import type { BookSection, EpubBook } from './openBook.ts'

const LOCATIONS_CHARS = 1024

export class BookLocations {
  /** The number of locations in each section. */
  #counts: readonly number[]

  constructor({ sections }: EpubBook) {
    this.#counts = sections.map((section) => countOf(section, section.size))
  }

  /**
   * Returns how much of the book is read, as a whole number from 0 to 100. `share` is how much of the section lies
   * before the page, from 0 to 1.
   */
  percentageAt({ index }: BookSection, share: number): number {
    const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0)
    const here = this.#counts[index] ?? 0
    const location = sum(this.#counts.slice(0, index)) + Math.min(Math.floor(share * here), Math.max(0, here - 1))
    return Math.round((100 * location) / Math.max(1, sum(this.#counts) - 1))
  }

  /** Counts the locations, reading through the whole book whenever there is nothing else to do. */
  async generate(book: EpubBook, signal: AbortSignal): Promise<void> {
    const counts: number[] = []
    for (const section of book.sections) {
      await new Promise((resolve) => requestIdleCallback(resolve))
      if (signal.aborted) return
      const length = section.isLinear ? await book.countCharacters(section).catch(() => 0) : 0
      counts.push(countOf(section, length))
    }
    this.#counts = counts
  }
}

/** Returns the number of locations, at least 1, since a section that holds only a picture takes a page, too. */
function countOf({ isLinear }: BookSection, length: number): number {
  return isLinear ? Math.max(1, Math.ceil(length / LOCATIONS_CHARS)) : 0
}
