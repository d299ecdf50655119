// The relation map of the open folder with the titles of the library, and how far it can be trusted. The host of a
// map hands all of it on to the map.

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
  /** The graph is complete and current, so what it lacks is really gone. */
  canPrune: boolean
}

/** Without an index the graph is empty, and nothing is built. */
export function useRelationMap(index: WikiIndex | null): RelationMapData {
  const { t } = useTranslation('map')
  const root = useWikiStore((state) => state.root)
  const isIndexed = useWikiIndexStore((state) => root !== null && state.indexedRoot === root)
  const isScanning = useWikiIndexStore((state) => state.loading)
  const indexError = useWikiIndexStore((state) => state.error)
  const storedIndex = useWikiIndexStore((state) => state.index)
  // A topic's page always has its own text folded in. That holds pruning back only while it has unsaved ties.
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

/** After a failure, opening the map again is the way to try again. */
function readLibraryOnce(): void {
  const { loaded, loading, loadBooks } = useBookStore.getState()
  if (!loaded && !loading) void loadBooks()
}
