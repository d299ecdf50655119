// The headings of a page as it stands on the screen, and the one that the user has scrolled to.

import { type RefObject, useEffect, useState } from 'react'

/** A heading counts as reached when it is this close to the top of the scrolling element. */
export const HEADING_OFFSET_PX = 64

const HEADINGS = 'h1, h2, h3, h4, h5, h6'

export interface DocHeading {
  element: HTMLElement
  text: string
  level: number
}

/** The list stays the same object while typing changes no heading. */
export function useDocHeadings(body: HTMLElement | null): readonly DocHeading[] {
  const [headings, setHeadings] = useState<readonly DocHeading[]>([])
  useEffect(() => {
    function collect(): void {
      const found = body ? headingsIn(body) : []
      setHeadings((known) => (areSame(known, found) ? known : found))
    }
    collect()
    if (!body) return
    const observer = new MutationObserver((changes) => changes.every(isTypingInProse) || collect())
    observer.observe(body, { childList: true, characterData: true, subtree: true })
    return () => observer.disconnect()
  }, [body])
  return headings
}

/**
 * Returns the index of the last heading reached. At the end of a page that is the last of all, which may never get
 * there.
 */
export function useActiveHeading(
  headings: readonly DocHeading[],
  scrollRef: RefObject<HTMLElement | null>,
  offset = HEADING_OFFSET_PX,
): number {
  const [active, setActive] = useState(0)
  useEffect(() => {
    const scroller = scrollRef.current
    if (!scroller) return
    const update = () => setActive(activeHeading(headings, scroller, offset))
    update()
    scroller.addEventListener('scroll', update, { passive: true })
    return () => scroller.removeEventListener('scroll', update)
  }, [headings, scrollRef, offset])
  return active
}

export function scrollToHeading({ element }: DocHeading, scroller: HTMLElement): void {
  const top = element.getBoundingClientRect().top - scroller.getBoundingClientRect().top - HEADING_OFFSET_PX
  scroller.scrollBy({ top, behavior: matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth' })
}

function isTypingInProse({ type, target }: MutationRecord): boolean {
  return type === 'characterData' && !target.parentElement?.closest(HEADINGS)
}

function headingsIn(body: HTMLElement): DocHeading[] {
  return [...body.querySelectorAll<HTMLElement>(HEADINGS)]
    .map((element) => ({
      element,
      text: ownText(element).replace(/\s+/g, ' ').trim(),
      level: Number(element.tagName[1]),
    }))
    .filter(({ text }) => text !== '')
}

/**
 * Returns the heading's own words. The page also holds what a review has deleted, notes in place of pictures, and every
 * formula three times, once as its source.
 */
function ownText(node: Node): string {
  if (!(node instanceof Element)) return node.textContent ?? ''
  if (node.closest('.review-del, .review-del-block, [data-picture-note]')) return ''
  if (node.matches('br')) return ' '
  if (node.matches('.katex')) return node.querySelector('annotation')?.textContent ?? ''
  return [...node.childNodes].map(ownText).join('')
}

function areSame(a: readonly DocHeading[], b: readonly DocHeading[]): boolean {
  return a.length === b.length && a.every(({ element, text }, at) => element === b[at]?.element && text === b[at].text)
}

function activeHeading(headings: readonly DocHeading[], scroller: HTMLElement, offset: number): number {
  const { scrollTop, scrollHeight, clientHeight } = scroller
  // A page in a hidden tab has no measures.
  if (clientHeight === 0) return 0
  // Both comparisons allow for one pixel: scroll positions are rounded, the places of elements are not.
  const isAtEnd = scrollTop > 0 && scrollTop + clientHeight >= scrollHeight - 1
  const line = scroller.getBoundingClientRect().top + offset + 1
  const reached = headings.findLastIndex(({ element }) => isAtEnd || element.getBoundingClientRect().top <= line)
  return Math.max(reached, 0)
}
