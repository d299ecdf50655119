// A long list that shares its scroller with other things. It is drawn in stretches, each only while it is near the
// screen; `useRowWindow` is for a list that has a scroller to itself.

import { type ReactNode, useEffect, useRef, useState } from 'react'

const STRETCH_ROWS = 30

export interface RowsInSightProps<Row> {
  label: string
  rows: readonly Row[]
  rowHeight: number
  /** Returns an element with a key and the role "listitem". */
  children(row: Row): ReactNode
}

export function RowsInSight<Row>({ label, rows, rowHeight, children }: RowsInSightProps<Row>) {
  const starts = Array.from({ length: Math.ceil(rows.length / STRETCH_ROWS) }, (_, at) => at * STRETCH_ROWS)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a list element may not hold the stretches
    <div role="list" aria-label={label}>
      {starts.map((start) => (
        <Stretch key={start} isFirst={start === 0} height={Math.min(STRETCH_ROWS, rows.length - start) * rowHeight}>
          {() => rows.slice(start, start + STRETCH_ROWS).map(children)}
        </Stretch>
      ))}
    </div>
  )
}

/**
 * The first stretch is always drawn, so that a short list is there at once. One that has the focus stays drawn when the
 * user scrolls away: otherwise the focus would be lost.
 */
function Stretch({ isFirst, height, children }: { isFirst: boolean; height: number; children(): ReactNode }) {
  const element = useRef<HTMLDivElement>(null)
  const [isNear, setIsNear] = useState(false)
  useEffect(() => {
    if (isFirst || !element.current) return
    const near = { rootMargin: '600px', scrollMargin: '600px' }
    const stretch = element.current
    const observer = new IntersectionObserver(
      (entries) => setIsNear(entries.at(-1)?.isIntersecting || stretch.contains(document.activeElement)),
      near,
    )
    observer.observe(stretch)
    return () => observer.disconnect()
  }, [isFirst])
  return (
    <div ref={element} role="none" style={{ height }}>
      {(isFirst || isNear) && children()}
    </div>
  )
}
