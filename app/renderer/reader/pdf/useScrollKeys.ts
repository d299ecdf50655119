// Scrolls the pages by keys. The browser drops its own smooth scrolling when pages are drawn or take their size, so a
// key pressed right after opening would be lost. Here each frame goes a part of the way that is left.

import { type RefObject, useEffect } from 'react'

/** The way that an arrow key scrolls, as in the browser. */
const LINE_PX = 40
const PAGE_SHARE = 0.875
/** The time in which two thirds of the way are done. */
const EASE_MS = 60
const FRAME_MS = 16

export function useScrollKeys(scrollerRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const scroller = scrollerRef.current as HTMLElement
    /**
     * The way that is left in pixels. It is infinite on the way to an end, which the pages drawn meanwhile may move.
     */
    let left = 0
    let nextFrame = 0

    function follow(previous: number): void {
      nextFrame = requestAnimationFrame((now) => {
        const { scrollTop, scrollHeight, clientHeight } = scroller
        const way = Math.max(-scrollTop, Math.min(left, scrollHeight - clientHeight - scrollTop))
        const share = prefersReducedMotion() ? 1 : 1 - Math.exp(-(now - previous) / EASE_MS)
        // Each step is at least a pixel, since the browser may round a part of one away.
        scroller.scrollTop += Math.sign(way) * Math.min(Math.abs(way), Math.max(1, Math.abs(way) * share))
        const moved = scroller.scrollTop - scrollTop
        if (Number.isFinite(left)) left = way - moved
        if (moved === 0 || moved === way) stop()
        else follow(now)
      })
    }
    function stop(): void {
      cancelAnimationFrame(nextFrame)
      left = 0
      nextFrame = 0
    }
    function onKeyDown(event: KeyboardEvent): void {
      const distance = distanceOf(event, scroller.clientHeight)
      if (distance === undefined || event.defaultPrevented) return
      event.preventDefault()
      left = Number.isFinite(left) && Number.isFinite(distance) ? left + distance : distance
      if (nextFrame === 0) follow(performance.now() - FRAME_MS)
    }

    scroller.addEventListener('keydown', onKeyDown)
    for (const type of ['wheel', 'pointerdown']) window.addEventListener(type, stop, { capture: true, passive: true })
    return () => {
      stop()
      scroller.removeEventListener('keydown', onKeyDown)
      for (const type of ['wheel', 'pointerdown']) window.removeEventListener(type, stop, { capture: true })
    }
  }, [scrollerRef])
}

function distanceOf({ key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent, height: number): number | undefined {
  if (ctrlKey || metaKey || altKey) return undefined
  const page = height * PAGE_SHARE
  if (key === ' ') return shiftKey ? -page : page
  if (shiftKey) return undefined // this key changes the selection
  const distances: Record<string, number> = {
    ArrowDown: LINE_PX,
    ArrowUp: -LINE_PX,
    PageDown: page,
    PageUp: -page,
    End: Number.POSITIVE_INFINITY,
    Home: Number.NEGATIVE_INFINITY,
  }
  return distances[key]
}

function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}
