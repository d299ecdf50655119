// The area in which a layout scrolls. What another search finds is shown from its beginning.

import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { ScrollArea } from '../../../ui/index.ts'

export function TopicsScroller({ query, children }: { query: string; children: ReactNode }) {
  const viewport = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the search is another
  useLayoutEffect(() => {
    if (viewport.current) viewport.current.scrollTop = 0
  }, [query])
  return (
    // The padding keeps what is scrolled into view clear of the sticky head.
    <ScrollArea
      viewport={{ ref: viewport, tabIndex: -1, className: 'scroll-pt-12 scroll-pb-3' }}
      className="min-h-0 flex-1"
    >
      {children}
    </ScrollArea>
  )
}
