// A document shell's one knowledge map. It draws itself into whichever slot is on screen, or over the whole window.
// The shell is drawn again at every key; the map only when something that it shows has changed.

import { memo, useDeferredValue, useMemo } from 'react'
import { KnowledgeMap } from '../../map/canvas/KnowledgeMap.tsx'
import type { OutputMapOptions } from '../../map/canvas/knowledgeMapProps.ts'
import { nodeNeighbourhood } from '../../map/grouping.ts'
import { useRelationMap } from '../../map/useRelationMap.ts'
import { bookNodeId, nodesById, pageNodeId } from '../../wiki/relationMap.ts'
import { allTabs, bookIdFromTabRel, bookTabRel, type PageTabsState } from '../../wiki/tabs/tabsState.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import type { DocumentShellProps, OpenInShell, ShellActions } from '../shellProps.ts'
import type { ShellMapState } from './useShellMap.ts'

/** Of the map that stands in place of a topic's note. */
export const SHELL_MAP_HEIGHT = 340
export const DRAWER_MAP_HEIGHT = 300
export const localGraphHeight = ({ outputMap }: DocumentShellProps) => (outputMap ? 520 : 460)

interface ShellMapProps {
  shell: DocumentShellProps
  map: ShellMapState
  tabs: PageTabsState
  actions: ShellActions
}

export function ShellMap({ shell, map, tabs, actions }: ShellMapProps) {
  const { page, outputMap } = shell
  const { handlers, container, isExpanded, homeRequest } = map
  const isTopic = shell.left !== undefined
  // The page comes first: as it opens, and when a typed link makes a new graph.
  const isPageDrawn = useDeferredValue(true, false)
  const index = useDeferredValue(shell.index)

  const rels = allTabs(tabs).flatMap(({ rel, main }) => (main ? [] : [rel]))
  const openRels = useSameWhile(rels, () => new Set(rels))
  const output = useSameWhile(
    [outputMap?.citedRels, [...(outputMap?.citedBlocks ?? [])]],
    () => outputMap && { ...outputMap, onCite: handlers.cite, onBrowse: handlers.browse },
  )

  if (!map.isShown || !isPageDrawn) return null
  return (
    <CentredMap
      {...{ index, isTopic, handlers, container, isExpanded, homeRequest, openRels, output }}
      pageRel={page.rel}
      activeRel={isTopic ? actions.activeRel : null}
      height={actions.mapInline ? SHELL_MAP_HEIGHT : DRAWER_MAP_HEIGHT}
      openPeek={actions.openPeek}
    />
  )
}

interface CentredMapProps extends Pick<ShellMapState, 'handlers' | 'container' | 'isExpanded' | 'homeRequest'> {
  index: WikiIndex
  isTopic: boolean
  pageRel: string
  /** The tab that the map is about in place of the page, if the graph holds what it shows. */
  activeRel: string | null
  height: number
  openRels: ReadonlySet<string>
  output: OutputMapOptions | undefined
  openPeek: OpenInShell
}

const CentredMap = memo(function CentredMap(props: CentredMapProps) {
  const { index, isTopic, pageRel, activeRel, isExpanded, handlers, openPeek, ...view } = props
  const { root, graph, loading, error, canPrune } = useRelationMap(index)
  const activeId = activeRel === null ? null : nodeIdOfTab(activeRel)
  const centerId = activeId !== null && nodesById(graph).has(activeId) ? activeId : pageNodeId(pageRel)
  const isBare = isTopic && !isExpanded
  // biome-ignore lint/correctness/useExhaustiveDependencies: `edges` stands for the graph's shape
  const emphasis = useMemo(() => (isBare ? nodeNeighbourhood(graph, centerId) : null), [isBare, graph.edges, centerId])

  const opening = useMemo(
    () => ({
      onOpenPage(rel: string) {
        handlers.collapse()
        if (!isTopic) handlers.reveal()
        openPeek(rel)
      },
      onOpenBook(bookId: string) {
        handlers.collapse()
        openPeek(bookTabRel(bookId))
      },
    }),
    [handlers, isTopic, openPeek],
  )

  if (root === null) return null
  return (
    <SteadyMap
      key={`${root}\0${pageRel}\0${centerId}`}
      {...{ root, graph, loading, error, canPrune, centerId, emphasis }}
      {...view}
      {...opening}
      embedded={!isExpanded}
      bare={isBare}
      onExpand={handlers.expand}
      onClose={handlers.collapse}
    />
  )
})

/** A new index mostly gives the graph that was there before. */
const SteadyMap = memo(KnowledgeMap)

function nodeIdOfTab(rel: string): string {
  const bookId = bookIdFromTabRel(rel)
  return bookId === null ? pageNodeId(rel) : bookNodeId(bookId)
}

/** The same value for as long as `content` reads the same. */
function useSameWhile<Value>(content: unknown, make: () => Value): Value {
  // biome-ignore lint/correctness/useExhaustiveDependencies: `content` is all that `make` depends on
  return useMemo(make, [JSON.stringify(content)])
}
