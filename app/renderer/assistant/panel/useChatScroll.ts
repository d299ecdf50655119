// Keeps the end of the chat in view while it grows, unless the user has scrolled away from it.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ChatBlock } from '../chatBlocks.ts'

const AT_BOTTOM_PX = 24
/** A long chat first shows this many of its last turns, and as many more each time the user scrolls near the top. */
const TURNS_AT_ONCE = 4
const NEAR_TOP_PX = 400

export function useChatScroll(blocks: readonly ChatBlock[]) {
  const viewport = useRef<HTMLElement>(null)
  const sticks = useRef(true)
  const lastTop = useRef(0)
  const [isAtBottom, setIsAtBottom] = useState(true)
  // `fromEnd` is the distance from the view to the chat's end when earlier turns were added above.
  const [earlier, setEarlier] = useState({ turnsShown: TURNS_AT_ONCE, fromEnd: 0 })
  const messages = blocks.filter(({ kind }) => kind === 'user')

  /**
   * Returns whether the user has scrolled up. Any movement counts: a touchpad moves only a few pixels per frame, which
   * `follow` would undo each time.
   */
  function hasMovedUp(element: Element): boolean {
    return element.scrollTop < lastTop.current && distanceToEnd(element) > 1
  }

  function follow(): void {
    const element = viewport.current
    if (!element) return
    // The browser reports the user's scrolling only in the next frame.
    if (hasMovedUp(element)) sticks.current = false
    if (sticks.current) {
      element.scrollTop = element.scrollHeight
      lastTop.current = element.scrollTop
    }
    setIsAtBottom(distanceToEnd(element) < AT_BOTTOM_PX)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that a message has been sent
  useLayoutEffect(() => {
    sticks.current = true
    lastTop.current = 0
  }, [messages.at(-1)])
  useLayoutEffect(() => {
    const element = viewport.current
    if (element && earlier.fromEnd) element.scrollTop = element.scrollHeight - earlier.fromEnd
  }, [earlier])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the chat has changed
  useLayoutEffect(() => {
    follow()
    showEarlierTurns()
  }, [blocks, earlier])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `follow` reads only refs
  useEffect(() => {
    // The transcript gets smaller when the composer grows.
    const observer = new ResizeObserver(follow)
    if (viewport.current) observer.observe(viewport.current)
    return () => observer.disconnect()
  }, [])

  function onScroll(): void {
    const element = viewport.current
    if (!element) return
    const distance = distanceToEnd(element)
    if (hasMovedUp(element)) sticks.current = false
    else if (distance < AT_BOTTOM_PX) sticks.current = true
    lastTop.current = element.scrollTop
    setIsAtBottom(sticks.current || distance < AT_BOTTOM_PX)
    showEarlierTurns()
  }

  /**
   * Shows more turns when the user scrolls near the top, and when the turns on the screen are too short to fill the
   * view.
   */
  function showEarlierTurns(): void {
    if (!viewport.current || messages.length < earlier.turnsShown) return
    const { scrollTop, scrollHeight } = viewport.current
    if (scrollTop < NEAR_TOP_PX)
      setEarlier({ turnsShown: earlier.turnsShown + TURNS_AT_ONCE, fromEnd: scrollHeight - scrollTop })
  }

  function jumpToLatest(): void {
    sticks.current = true
    viewport.current?.scrollTo({ top: viewport.current.scrollHeight, behavior: 'smooth' })
  }

  return { viewport, isAtBottom, turnsShown: earlier.turnsShown, onScroll, follow, jumpToLatest }
}

function distanceToEnd({ scrollHeight, scrollTop, clientHeight }: Element): number {
  return scrollHeight - scrollTop - clientHeight
}
