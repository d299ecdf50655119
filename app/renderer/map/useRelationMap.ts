// The relation map of the open folder with the titles of the library, and whether it is complete. The component that
// shows a map passes all of this on to it.

import { useEffect, useMemo } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { EMPTY_RELATION_MAP, type RelationMap } from '../wiki/relationMap.ts'
import { haveSameTies, sharedRelationMap } from '../wiki/sharedRelationMap.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'

export interface RelationMapData {
  graph: RelationMap
  root: string | null
  loading: boolean
  error: string | null
  /** True when the graph is complete and current, so that nodes missing in it have really been deleted. */
  canPrune: boolean
}

/** The graph is empty without an index, and nothing is built. */
export function useRelationMap(index: WikiIndex | null): RelationMapData {
  const { t } = useTranslation('map')
  const root = useWikiStore((state) => state.root)
  const isIndexed = useWikiIndexStore((state) => root !== null && state.indexedRoot === root)
  const isScanning = useWikiIndexStore((state) => state.loading)
  const indexError = useWikiIndexStore((state) => state.error)
  const storedIndex = useWikiIndexStore((state) => state.index)
  // The index of a topic's page includes the page's unsaved text. Pruning waits only while that text changes relations.
  const isCurrent = useMemo(() => index !== null && haveSameTies(storedIndex, index), [storedIndex, index])
  // Once the library is read it keeps its books while it is read again, so no source is ever missing in between.
  const library = useBookStore(({ loaded, error }) => (loaded ? 'read' : error === null ? 'pending' : 'failed'))
  const shared = useBookStore(({ books }) =>
    index && isIndexed && library !== 'pending'
      ? sharedRelationMap(index, books, { dropMissingBooks: library === 'read' })
      : EMPTY_RELATION_MAP,
  )
  useEffect(readLibraryOnce, [])

  const graph = useMemo(() => {
    if (library !== 'failed') return shared
    const summary = t('relationMap.missingBookSummary')
    const nodes = shared.nodes.map((node) =>
      node.available ? node : { ...node, title: t('relationMap.missingBookTitle', { id: node.bookId ?? '' }), summary },
    )
    return { ...shared, nodes }
  }, [shared, library, t])

  const partError = index?.readFailures.length ? t('relationMap.partialRead') : null
  const error = indexError ?? partError ?? (library === 'failed' ? t('relationMap.booksFailed') : null)
  const loading = isScanning || library === 'pending' || (root !== null && !isIndexed && error === null)
  const canPrune = isIndexed && isCurrent && !loading && error === null
  return useMemo(() => ({ graph, root, loading, error, canPrune }), [graph, root, loading, error, canPrune])
}

/** Opening the map again retries after a failure. */
function readLibraryOnce(): void {
  const { loaded, loading, loadBooks } = useBookStore.getState()
  if (!loaded && !loading) void loadBooks()
}
