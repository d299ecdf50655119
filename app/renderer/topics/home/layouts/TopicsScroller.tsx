// The area in which a layout scrolls. A new search scrolls it back to the top.

import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { keepFocusAmongRows } from '../../../widgets/keepFocusAmongRows.ts'
import { useWikiStore } from '../../../wiki/useWikiStore.ts'
import { topicCell } from '../topicHandlers.ts'

export function TopicsScroller({ query, children }: { query: string; children: ReactNode }) {
  const viewport = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the search is another
  useLayoutEffect(() => {
    if (viewport.current) viewport.current.scrollTop = 0
  }, [query])
  useEffect(() => keepFocusAmongRows(viewport.current, cellOfSameTopic), [])
  return (
    // The kit's scroll area would make the page paint in every frame because of its bar. `will-change-scroll` gives
    // this one a layer of its own, without which all visible cards would be painted again. The scroll padding keeps a
    // card that is scrolled into view from lying under the sticky head.
    <div
      ref={viewport}
      tabIndex={-1}
      className="min-h-0 flex-1 scroll-pt-12 scroll-pb-3 overflow-y-auto outline-none will-change-scroll"
    >
      {children}
    </div>
  )
}

/** The topic of a removed cell may have a new name, or stand in another group. */
function cellOfSameTopic(removed: Element): HTMLElement | undefined {
  const rel = removed.getAttribute('data-topic-rel')
  const move = useWikiStore.getState().lastRelMoves?.moves.find(({ from }) => from === rel)
  const cell = topicCell(move?.to ?? rel)
  // A row of the list begins with its checkbox, where Enter opens nothing.
  return cell?.querySelector<HTMLElement>('[data-opens-topic]') ?? cell
}
