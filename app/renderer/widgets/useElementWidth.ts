// Follows the width of an element, for layouts that depend on their pane rather than on the window.

import { useLayoutEffect, useState } from 'react'

/** Returns the width in whole pixels; 0 without an element. */
export function useElementWidth(element: Element | null): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    if (!element) return
    const measure = () => setWidth(Math.round(element.getBoundingClientRect().width))
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    measure()
    return () => observer.disconnect()
  }, [element])
  return element ? width : 0
}
