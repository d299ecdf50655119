// The area in which a layout scrolls. What another search finds is shown from its beginning.

import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { keepFocusAmongRows } from '../../../widgets/keepFocusAmongRows.ts'

export function TopicsScroller({ query, children }: { query: string; children: ReactNode }) {
  const viewport = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the search is another
  useLayoutEffect(() => {
    if (viewport.current) viewport.current.scrollTop = 0
  }, [query])
  useEffect(() => keepFocusAmongRows(viewport.current), [])
  return (
    // Not the kit's scroll area, whose bar makes the page paint in every frame. Without a layer of its own, all that is
    // in sight would be painted again too. The scroll padding keeps what is scrolled to clear of the sticky head.
    <div
      ref={viewport}
      tabIndex={-1}
      className="min-h-0 flex-1 scroll-pt-12 scroll-pb-3 overflow-y-auto outline-none will-change-scroll"
    >
      {children}
    </div>
  )
}
