// A document shell's one knowledge map. It draws itself into whichever slot is on screen, or over the whole window.

import { useDeferredValue, useMemo } from 'react'
import { KnowledgeMap } from '../../map/canvas/KnowledgeMap.tsx'
import { nodeNeighbourhood } from '../../map/grouping.ts'
import { useRelationMap } from '../../map/useRelationMap.ts'
import { bookNodeId, nodesById, pageNodeId } from '../../wiki/relationMap.ts'
import { allTabs, bookIdFromTabRel, bookTabRel, type PageTabsState } from '../../wiki/tabs/tabsState.ts'
import type { DocumentShellProps, ShellActions } from '../shellProps.ts'
import type { ShellMapState } from './useShellMap.ts'

/** The height of the map that stands in place of a topic's note. */
export const SHELL_MAP_HEIGHT = 340
export const DRAWER_MAP_HEIGHT = 300
/** The height of the legend below a map. */
export const MAP_LEGEND_HEIGHT = 26
export const localGraphHeight = ({ outputMap }: DocumentShellProps) => (outputMap ? 520 : 460)

interface ShellMapProps {
  shell: DocumentShellProps
  map: ShellMapState
  tabs: PageTabsState
  actions: ShellActions
}

export function ShellMap({ shell, map, tabs, actions }: ShellMapProps) {
  const { page, outputMap } = shell
  const { handlers, isExpanded } = map
  const isTopic = shell.left !== undefined
  // The graph follows later than the page, which is drawn first: as it opens, and when a typed link makes a new graph.
  const index = useDeferredValue(shell.index, null)
  const { root, graph, ...data } = useRelationMap(index)

  const activeId = isTopic && actions.activeRel !== null ? nodeIdOfTab(actions.activeRel) : null
  const centerId = activeId !== null && nodesById(graph).has(activeId) ? activeId : pageNodeId(page.rel)
  const bare = isTopic && !isExpanded
  const emphasis = useMemo(() => (bare ? nodeNeighbourhood(graph, centerId) : null), [bare, graph, centerId])

  function openPage(rel: string): void {
    handlers.collapse()
    if (!isTopic) handlers.reveal()
    actions.openPeek(rel)
  }

  function openBook(bookId: string): void {
    handlers.collapse()
    actions.openPeek(bookTabRel(bookId))
  }

  if (root === null || index === null) return null
  return (
    <KnowledgeMap
      // A new centre only resets the view: a layout that is being computed goes on.
      key={map.owner}
      {...data}
      root={root}
      graph={graph}
      centerId={centerId}
      bare={bare}
      emphasis={emphasis}
      embedded={!isExpanded}
      container={map.container}
      height={actions.mapInline ? SHELL_MAP_HEIGHT : DRAWER_MAP_HEIGHT}
      homeRequest={map.homeRequest}
      openRels={new Set(allTabs(tabs).flatMap(({ rel, main }) => (main ? [] : [rel])))}
      output={outputMap && { ...outputMap, onCite: handlers.cite }}
      onExpand={handlers.expand}
      onClose={handlers.collapse}
      onOpenPage={openPage}
      onOpenBook={openBook}
    />
  )
}

function nodeIdOfTab(rel: string): string {
  const bookId = bookIdFromTabRel(rel)
  return bookId === null ? pageNodeId(rel) : bookNodeId(bookId)
}
