// The state of a document shell's one knowledge map: whether it is asked for, in which slot it stands, and whether it
// covers the window.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { topicMemberSets } from '../../map/grouping.ts'
import { useRelationMap } from '../../map/useRelationMap.ts'
import { pageNodeId } from '../../wiki/relationMap.ts'
import { activeTabOf, mainPane, type PageTabsState } from '../../wiki/tabs/tabsState.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import type { DocumentShellProps, MapActions } from '../shellProps.ts'

interface MapState {
  /** The folder and the page to which this state belongs. */
  owner: string
  isExpanded: boolean
  isDrawerOpen: boolean
  /** These two are counters: a step sends the view back to its centre, or opens the local graph's popover. */
  homeRequest: number
  revealRequest: number
  /** The page to cite once the map no longer covers the window, and the editor can have the focus again. */
  pendingCite: WikiPageEntry | null
}

export type ShellMapState = ReturnType<typeof useShellMap>

export function useShellMap(tabs: PageTabsState, shell: DocumentShellProps) {
  const { page, index, left } = shell
  const isTopic = left !== undefined
  const root = useWikiStore((state) => state.root)
  const owner = `${root}\0${page.rel}`
  const [state, setState] = useState(() => initialState(owner))
  if (state.owner !== owner) setState(initialState(owner))
  const [container, setContainer] = useState<HTMLElement | null>(null)

  const change = (changes: Partial<MapState>) => setState((old) => ({ ...old, ...changes }))

  /** A counter: a step cancels an expansion that still waits for the page to be saved. */
  const generation = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another folder or page cancels it too
  useEffect(() => () => void generation.current++, [owner])

  async function expand(): Promise<void> {
    const asked = ++generation.current
    try {
      await shell.beforeOpenMap?.()
      if (asked === generation.current) change({ isExpanded: true })
    } catch {
      // The page shows by itself why it cannot be saved.
      toast.error(i18n.t('page:shell.saveFailedBeforeMap'))
    }
  }

  const runPendingCite = useEffectEvent((cited: WikiPageEntry) => {
    change({ pendingCite: null })
    shell.outputMap?.onCite(cited)
  })
  useEffect(() => void (state.pendingCite && runPendingCite(state.pendingCite)), [state.pendingCite])

  const handlers = {
    expand,
    collapse: () => change({ isExpanded: false }),
    reveal: () => change({ revealRequest: state.revealRequest + 1 }),
    resetView: () => change({ homeRequest: state.homeRequest + 1 }),
    cite: (cited: WikiPageEntry) => change({ isExpanded: false, pendingCite: cited }),
  }

  // Only a topic's listing needs the graph at once. Any other page is drawn before its graph is built.
  const { graph, loading } = useRelationMap(isTopic ? index : null)
  const hasMembers = Boolean(topicMemberSets(graph).get(pageNodeId(page.rel))?.size)
  const isInline = isTopic && page.noResearchNote === true && activeTabOf(tabs, mainPane(tabs).id)?.main === true
  const isAskedFor = !isTopic || state.isExpanded || (isInline ? hasMembers : state.isDrawerOpen)
  const actions: MapActions = {
    mapOpen: state.isDrawerOpen,
    toggleMap: () => setState((old) => ({ ...old, isDrawerOpen: !old.isDrawerOpen })),
    mapInline: isInline,
    mapGraph: graph,
  }
  return {
    ...state,
    handlers,
    actions,
    container,
    setContainer,
    isShown: root !== null && isAskedFor,
    showsDrawer: isTopic && state.isDrawerOpen && !isInline,
    /** The topic does not count as empty while its graph is still being built. */
    isEmptyTopic: root !== null && !hasMembers && !(loading && graph.nodes.length === 0),
  }
}

function initialState(owner: string): MapState {
  return { owner, isExpanded: false, isDrawerOpen: false, homeRequest: 0, revealRequest: 0, pendingCite: null }
}
