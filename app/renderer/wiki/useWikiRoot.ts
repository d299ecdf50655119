// The chosen wiki folder, for screens that live from it.

import { useEffect } from 'react'
import { useWikiStore } from './useWikiStore.ts'

export function useWikiRoot(): string | null {
  const root = useWikiStore((state) => state.root)
  const loadRoot = useWikiStore((state) => state.loadRoot)
  useEffect(() => void loadRoot(), [loadRoot])
  return root
}
