// The index of the chosen folder's pages. It is empty as long as no folder has been read.

import { create } from 'zustand'
import { emptyWikiIndex, type WikiIndex } from './wikiIndex.ts'

interface WikiIndexState {
  index: WikiIndex
  /** The folder that the index was built for. */
  indexedRoot: string | null
  loading: boolean
  error: string | null
}

export const useWikiIndexStore = create<WikiIndexState>()(() => ({
  index: emptyWikiIndex(),
  indexedRoot: null,
  loading: false,
  error: null,
}))

/** For views that show pages. */
export function useWikiIndex(): Pick<WikiIndexState, 'index' | 'loading'> {
  const index = useWikiIndexStore((state) => state.index)
  const loading = useWikiIndexStore((state) => state.loading)
  return { index, loading }
}
