// Gives the chosen wiki folder to the screens that show its contents.

import { useEffect } from 'react'
import { onReturnToWindow } from '../platform/windowFocus.ts'
import { useWikiStore } from './useWikiStore.ts'

const FOCUS_REFRESH_GAP_MS = 2000

/**
 * Returns the chosen folder, and keeps the store's `tree` fresh: lists it when the screen appears and when the user
 * comes back to the window.
 */
export function useWikiRoot(): string | null {
  useEffect(() => {
    const { loadRoot, refreshTree } = useWikiStore.getState()
    let listedAt = Date.now()
    void loadRoot()
    return onReturnToWindow(() => {
      if (Date.now() - listedAt < FOCUS_REFRESH_GAP_MS) return
      listedAt = Date.now()
      void refreshTree()
    })
  }, [])
  return useWikiStore((state) => state.root)
}
