// Turns pages with the wheel, which scrolls nothing around the book, and reports while the window is being resized.

import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { followFrameDocuments } from '../frameDocuments.ts'

const RESIZING_FLAG_MS = 400
/**
 * A turn of the wheel is over when no event has come for this long. A touchpad sends events for a while after the
 * fingers left it.
 */
const WHEEL_REST_MS = 150

export interface ViewportGuards {
  ready: boolean
  /** The element around the pages of a book. */
  readerAreaRef: RefObject<HTMLElement | null>
  goNext: () => void
  goPrev: () => void
}

/** Returns whether the window is being resized. */
export function useReaderViewportGuards(guards: ViewportGuards): boolean {
  useWheel(guards)
  return useIsResizing()
}

/** Turns one page for each turn of the wheel over the book. What lies over the book scrolls. */
function useWheel({ ready, readerAreaRef, goNext, goPrev }: ViewportGuards): void {
  const turn = useEffectEvent((isForward: boolean) => (isForward ? goNext() : goPrev()))

  useEffect(() => {
    const area = readerAreaRef.current
    if (!ready || !area) return
    let lastAt = Number.NEGATIVE_INFINITY
    const onWheel = (event: Event) => {
      const { view, target, deltaX, deltaY, ctrlKey } = event as WheelEvent
      const element = target as Element
      const isOverBook = view !== window || (area.contains(element) && !element.closest('[data-wheel-passthrough]'))
      if (!isOverBook) return
      event.preventDefault()
      event.stopPropagation()
      const now = performance.now()
      const isNew = now - lastAt > WHEEL_REST_MS
      lastAt = now
      const distance = Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY
      if (isNew && distance !== 0 && !ctrlKey) turn(distance > 0)
    }
    const options = { capture: true, passive: false }
    const listen = (target: EventTarget) => {
      target.addEventListener('wheel', onWheel, options)
      return () => target.removeEventListener('wheel', onWheel, options)
    }
    const stops = [listen(window), followFrameDocuments(area, listen)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [ready, readerAreaRef])
}

function useIsResizing(): boolean {
  const [isResizing, setIsResizing] = useState(false)
  useEffect(() => {
    let timer: number | undefined
    const onResize = () => {
      setIsResizing(true)
      clearTimeout(timer)
      timer = window.setTimeout(() => setIsResizing(false), RESIZING_FLAG_MS)
    }
    window.addEventListener('resize', onResize)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('resize', onResize)
    }
  }, [])
  return isResizing
}
