// Keeps the reader's place in an article: from one opening to the next, and while pictures load, the font changes or
// the column gets another width.

import { type RefObject, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react'
import type { ReaderSettings } from '../../library/readerSettings.ts'
import { keepInView } from '../transcript/keepInView.ts'
import { type Extent, percentRead, topmostParagraph } from './articlePlace.ts'
import { numberParagraphs } from './paragraphs.ts'
import { extentInParts, layOutAround } from './parts.ts'

const HIGHLIGHT = 'article-jump-highlight'

export interface PlaceInText {
  paragraph: number
  /** The share of the paragraph that lies above the view. */
  passed: number
}

export interface ArticlePlaceInput {
  scroller: RefObject<HTMLElement | null>
  text: RefObject<HTMLElement | null>
  html: string
  settings: ReaderSettings
  /** The place to begin with. */
  start: PlaceInText
  /**
   * Called for each new place, for the first time when the article has been scrolled to its old one. `passed` is 0 in a
   * paragraph that fits into the view.
   */
  onMove: (place: PlaceInText, percent: number) => void
}

export interface ArticlePlace {
  /** Returns the topmost visible paragraph. */
  current: () => number
  /**
   * Scrolls to the place and marks its paragraph. Returns false when that does not exist, and while the article is
   * behind another tab.
   */
  goTo: (place: PlaceInText) => boolean
}

export function useArticlePlace(input: ArticlePlaceInput): ArticlePlace {
  const { scroller: scrollerRef, text: textRef, html, start } = input
  const { fontFamily, fontSize } = input.settings
  const report = useEffectEvent(input.onMove)
  /** The place at the upper edge of the view. */
  const place = useRef(start)
  const paragraphs = useRef<HTMLElement[]>([])
  /** The function that ends the holding of the old place. */
  const letGo = useRef(() => {})

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other paragraphs, and another font other lines
  useLayoutEffect(() => {
    const scroller = scrollerRef.current as HTMLElement
    const text = textRef.current as HTMLElement
    const all = numberParagraphs(text)
    paragraphs.current = all
    if (!all[place.current.paragraph]) place.current = { paragraph: 0, passed: 0 }
    /** The offset that `keep` has scrolled to. At any other offset, the user has scrolled. */
    let keptAt: number | undefined
    let width = 0
    let told = ''

    /** The first paragraph includes whatever stands before it. */
    const extentOf = (index: number): Extent => {
      const { top, bottom } = extentInParts(all[index] ?? text)
      return { top: index === 0 ? scroller.getBoundingClientRect().top - scroller.scrollTop : top, bottom }
    }
    function tell(): void {
      const { paragraph } = place.current
      const { top, bottom } = extentOf(paragraph)
      // A file of short lines, such as poems, is a single paragraph: its number alone would lead back to the beginning.
      const passed = bottom - top > scroller.clientHeight ? Math.max(0, place.current.passed) : 0
      const isAtEnd = text.getBoundingClientRect().bottom <= scroller.getBoundingClientRect().bottom
      const percent = percentRead(paragraph + passed, all.length, isAtEnd)
      if (told === `${paragraph} ${passed} ${percent}`) return
      told = `${paragraph} ${passed} ${percent}`
      report({ paragraph, passed }, percent)
    }
    /** Scrolls to the old place, as far as the text allows: pictures may still be missing. */
    function keep(): void {
      if (!scroller.clientHeight) return // the article is behind another tab
      // The browser's own anchoring would keep whatever it shows, which may not be the place yet.
      scroller.style.overflowAnchor = 'none'
      layOutAround(all[place.current.paragraph] ?? text)
      const { top, bottom } = extentOf(place.current.paragraph)
      const distance = top + place.current.passed * (bottom - top) - scroller.getBoundingClientRect().top
      if (Math.abs(distance) > 1) scroller.scrollTop += distance
      keptAt = scroller.scrollTop
      width = scroller.clientWidth
      tell()
    }
    letGo.current = () => {
      keptAt = undefined
      scroller.style.overflowAnchor = ''
    }
    function follow(): void {
      if (!scroller.clientHeight || scroller.scrollTop === keptAt) return
      letGo.current()
      const edge = scroller.getBoundingClientRect().top
      const paragraph = topmostParagraph(all.length, extentOf, edge)
      const { top, bottom } = extentOf(paragraph)
      place.current = { paragraph, passed: (edge - top) / Math.max(1, bottom - top) }
      tell()
    }

    keep()
    const observer = new ResizeObserver(() => {
      if (scroller.scrollTop === keptAt || scroller.clientWidth !== width) keep()
      else tell()
    })
    for (const element of [scroller, ...scroller.children]) observer.observe(element)
    scroller.addEventListener('scroll', follow, { passive: true })
    return () => {
      observer.disconnect()
      scroller.removeEventListener('scroll', follow)
    }
  }, [scrollerRef, textRef, html, fontFamily, fontSize])

  return useMemo(
    () => ({
      current: () => place.current.paragraph,
      goTo({ paragraph: index, passed }) {
        const scroller = scrollerRef.current
        const paragraph = paragraphs.current[index]
        if (!paragraph || !scroller?.clientHeight) return false
        for (const marked of paragraphs.current) marked.classList.remove(HIGHLIGHT)
        paragraph.classList.add(HIGHLIGHT)
        letGo.current()
        layOutAround(paragraph)
        if (passed > 0) {
          const { top, height } = paragraph.getBoundingClientRect()
          const distance = top + passed * height - scroller.getBoundingClientRect().top
          scroller.scrollTop += distance - scroller.clientHeight / 3
        } else keepInView(scroller, paragraph, 'smooth')
        return true
      },
    }),
    [scrollerRef],
  )
}
