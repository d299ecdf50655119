// Draws the stream a hundred rows at a time, and restores the scroll position when the user returns.

import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

export const STREAM_PAGE_SIZE = 100

/** So many rows are more than a tall window shows. */
const ROWS_AROUND_PLACE = 30

/**
 * A row and how far its top lies above the upper edge. A distance from the list's top would not do: rows out of view
 * only have an estimated height, and new items may have arrived above.
 */
interface Place {
  itemId: string
  passedPx: number
}

/** The scroll position of the list that was shown last. `place` is null for a list at its top. */
let streamScrollMemory: { key: string; limit: number; place: Place | null } | null = null

export function useStreamPaging(listKey: string, scrollRoot: HTMLElement | null, itemCount: number) {
  const [paging, setPaging] = useState(() => ({
    key: listKey,
    limit: streamScrollMemory?.key === listKey ? streamScrollMemory.limit : STREAM_PAGE_SIZE,
  }))
  if (paging.key !== listKey) setPaging({ key: listKey, limit: STREAM_PAGE_SIZE })
  const { key, limit } = paging
  const sentinel = useRef<HTMLDivElement>(null)

  const remember = useEffectEvent((leftKey: string, place: Place | null) => {
    streamScrollMemory = { key: leftKey, limit, place }
  })
  useLayoutEffect(() => {
    if (!scrollRoot) return
    returnTo(streamScrollMemory?.key === key ? streamScrollMemory.place : null, scrollRoot)
    // The rows are still in the document when this is cleaned up.
    return () => remember(key, placeIn(scrollRoot))
  }, [key, scrollRoot])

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

function placeIn(scrollRoot: HTMLElement): Place | null {
  const { scrollTop } = scrollRoot
  if (scrollTop === 0) return null
  const row = [...scrollRoot.querySelectorAll('li')].findLast(({ offsetTop }) => offsetTop <= scrollTop)
  return row ? { itemId: row.dataset.itemId ?? '', passedPx: scrollTop - row.offsetTop } : null
}

function returnTo(place: Place | null, scrollRoot: HTMLElement): void {
  const rows = [...scrollRoot.querySelectorAll('li')]
  const index = rows.findIndex(({ dataset }) => dataset.itemId === place?.itemId)
  const row = rows[index]
  if (!place || !row) {
    scrollRoot.scrollTop = 0
    return
  }
  // Rows near this one that got their real heights only a frame later would push it away.
  for (const near of rows.slice(Math.max(0, index - ROWS_AROUND_PLACE), index + ROWS_AROUND_PLACE)) {
    near.style.contentVisibility = 'visible'
  }
  scrollRoot.scrollTop = row.offsetTop + place.passedPx
}
