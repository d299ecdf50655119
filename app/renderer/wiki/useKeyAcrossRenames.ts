// The React key of a view that shows one page: it changes with the page, but not with the page's name.

import { useState } from 'react'
import { useWikiStore } from './useWikiStore.ts'

/**
 * Returns the key. Another page gets a new view, but a renamed one keeps its own, since the user may be typing there.
 */
export function useKeyAcrossRenames(rel: string): number {
  const lastMoves = useWikiStore((state) => state.lastRelMoves)
  const [shown, setShown] = useState({ rel, lastMoves, key: 0 })
  if (shown.rel === rel) return shown.key
  const isRenamed =
    lastMoves !== shown.lastMoves && lastMoves?.moves.some(({ from, to }) => from === shown.rel && to === rel)
  const key = isRenamed ? shown.key : shown.key + 1
  setShown({ rel, lastMoves, key })
  return key
}
