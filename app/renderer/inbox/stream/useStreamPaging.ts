// Draws the stream a hundred rows at a time, and brings the user back to the place that they left in it.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'

export const STREAM_PAGE_SIZE = 100

/**
 * A row and how far its top lies above the upper edge. A distance from the list's top would not do: rows out of view
 * only have an estimated height, and new items may have arrived above.
 */
interface Place {
  itemId: string
  passedPx: number
}

/** Only of the list that was shown last. Without a place it stood at its top. */
let streamScrollMemory: { key: string; limit: number; place: Place | null } | null = null

export function useStreamPaging(listKey: string, scrollRoot: HTMLElement | null, itemCount: number) {
  const [paging, setPaging] = useState(() => ({
    key: listKey,
    limit: streamScrollMemory?.key === listKey ? streamScrollMemory.limit : STREAM_PAGE_SIZE,
  }))
  if (paging.key !== listKey) setPaging({ key: listKey, limit: STREAM_PAGE_SIZE })
  const { key, limit } = paging
  const sentinel = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    if (!scrollRoot) return
    const place = streamScrollMemory?.key === key ? streamScrollMemory.place : null
    const row = place && [...rowsIn(scrollRoot)].find(({ dataset }) => dataset.itemId === place.itemId)
    scrollRoot.scrollTop = place && row ? row.offsetTop + place.passedPx : 0
    const memory = { key, limit: STREAM_PAGE_SIZE, place }
    streamScrollMemory = memory
    const remember = () => {
      memory.place = placeIn(scrollRoot)
    }
    scrollRoot.addEventListener('scroll', remember, { passive: true })
    return () => scrollRoot.removeEventListener('scroll', remember)
  }, [key, scrollRoot])
  useLayoutEffect(() => {
    if (scrollRoot && streamScrollMemory?.key === key) streamScrollMemory.limit = limit
  }, [key, limit, scrollRoot])

  const hasMore = limit < itemCount
  useEffect(() => {
    if (!hasMore || !scrollRoot || !sentinel.current) return
    const observer = new IntersectionObserver(
      (entries) => entries.at(-1)?.isIntersecting && setPaging({ key, limit: limit + STREAM_PAGE_SIZE }),
      { root: scrollRoot, rootMargin: '0px 0px 100% 0px' },
    )
    observer.observe(sentinel.current)
    return () => observer.disconnect()
  }, [hasMore, key, limit, scrollRoot])

  return { limit, sentinel }
}

function rowsIn(scrollRoot: HTMLElement): HTMLCollectionOf<HTMLElement> {
  return scrollRoot.getElementsByTagName('li')
}

function placeIn(scrollRoot: HTMLElement): Place | null {
  const { scrollTop } = scrollRoot
  const rows = rowsIn(scrollRoot)
  let [low, high] = [0, rows.length - 1]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if ((rows[middle]?.offsetTop ?? 0) <= scrollTop) low = middle
    else high = middle - 1
  }
  const row = rows[low]
  return row && scrollTop > 0 ? { itemId: row.dataset.itemId ?? '', passedPx: scrollTop - row.offsetTop } : null
}
