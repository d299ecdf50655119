// The state of a document shell's one knowledge map: whether it is asked for, in which slot it stands, and whether it
// covers the window.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'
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
  /** The folder and the page that all this is about. */
  owner: string
  isExpanded: boolean
  isDrawerOpen: boolean
  /** Counters: each step sends the view back to its centre, or opens the local graph's popover. */
  homeRequest: number
  revealRequest: number
  /** Cited from the full map: the link goes in once the editor can have the keyboard again. */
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

  const latest = useRef({ state, shell })
  useLayoutEffect(() => {
    latest.current = { state, shell }
  })
  const [handlers] = useState(() => {
    const change = (changes: (state: MapState) => Partial<MapState>) => setState((old) => ({ ...old, ...changes(old) }))
    return createMapHandlers(() => latest.current, change)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: another owner ends the wait for `beforeOpenMap`
  useEffect(() => handlers.cancelExpansion, [handlers, owner])

  const { pendingCite } = state
  useEffect(() => {
    if (!pendingCite) return
    setState((old) => ({ ...old, pendingCite: null }))
    latest.current.shell.outputMap?.onCite(pendingCite)
  }, [pendingCite])

  // Only a topic's listing needs the graph at once. Any other page is drawn before its graph is built.
  const { graph, loading } = useRelationMap(isTopic ? index : null)
  const hasMembers = Boolean(topicMemberSets(graph).get(pageNodeId(page.rel))?.size)
  const isInline = isTopic && page.noResearchNote === true && activeTabOf(tabs, mainPane(tabs).id)?.main === true
  const isAskedFor = !isTopic || state.isExpanded || (isInline ? hasMembers : state.isDrawerOpen)
  const actions: MapActions = {
    mapOpen: state.isDrawerOpen,
    toggleMap: handlers.toggleDrawer,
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
    /** Not said of a topic whose graph is still to come. */
    isEmptyTopic: root !== null && !hasMembers && !(loading && graph.nodes.length === 0),
  }
}

function initialState(owner: string): MapState {
  return { owner, isExpanded: false, isDrawerOpen: false, homeRequest: 0, revealRequest: 0, pendingCite: null }
}

/** The same functions for as long as the shell lives, so that typing in the page never draws the map again. */
function createMapHandlers(
  now: () => { state: MapState; shell: DocumentShellProps },
  change: (changes: (state: MapState) => Partial<MapState>) => void,
) {
  let generation = 0
  return {
    async expand(): Promise<void> {
      const asked = ++generation
      try {
        await now().shell.beforeOpenMap?.()
        if (asked === generation) change(() => ({ isExpanded: true }))
      } catch {
        // The page shows by itself why it cannot be saved.
        toast.error(i18n.t('page:shell.saveFailedBeforeMap'))
      }
    },
    cancelExpansion: () => void generation++,
    collapse: () => change(() => ({ isExpanded: false })),
    reveal: () => change(({ revealRequest }) => ({ revealRequest: revealRequest + 1 })),
    resetView: () => change(({ homeRequest }) => ({ homeRequest: homeRequest + 1 })),
    toggleDrawer: () => change(({ isDrawerOpen }) => ({ isDrawerOpen: !isDrawerOpen })),
    cite(page: WikiPageEntry): void {
      if (now().state.isExpanded) change(() => ({ isExpanded: false, pendingCite: page }))
      else now().shell.outputMap?.onCite(page)
    },
    browse: () => now().shell.outputMap?.onBrowse(),
  }
}
