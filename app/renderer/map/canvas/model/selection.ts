// The actions that select something on the map, by pointer, key, menu or search, and move the view to it.

import { type MapNodeType, nodesById, type RelationMapNode } from '../../../wiki/relationMap.ts'
import type { WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import type { Point, Positions } from '../../mapBoxes.ts'
import { ALL_MAP_TYPES } from '../../mapCategories.ts'
import { satelliteParents } from '../../satellites.ts'
import { type Camera, wholeMapView } from './camera.ts'
import { focusedRegionOf, type MapStore, NO_SEARCH } from './mapState.ts'
import { centredView, regionView } from './view.ts'

const LOCATE_MS = 200

/** What the map calls in the component that shows it. */
export interface MapHost {
  openPage(rel: string): void
  openBook(bookId: string): void
  cite(page: WikiPageEntry): void
  browse(): void
  expand(): void
  close(): void
  moveNodes(points: Positions): void
  savePositions(): void
  retryLayout(): void
}

export type Selection = ReturnType<typeof createSelection>

/**
 * `host` is a function, so each action asks for the host at the moment it runs. The type filter is
 * changed through `showTypes`, not by setting `types` here.
 */
export function createSelection(
  { getState: get, setState: set }: MapStore,
  camera: Camera,
  host: () => MapHost,
  showTypes: (types: ReadonlySet<MapNodeType>) => void,
) {
  function selectNode(id: string): void {
    set({ selectedId: id, detailsId: id, isAutoFit: false })
  }

  function selectRegion(key: string): void {
    // A key whose region has no box in the scene is ignored, so the selection stays as it was.
    if (get().scene.regions.has(key)) set({ selectedId: key, detailsId: null, isAutoFit: false })
  }

  function zoomToRegion(key: string): void {
    const region = get().scene.regions.get(key)
    if (!region) return
    set({ isAutoFit: false })
    // The scale stays between 0.75 and 1.6, so the view ends in the near tier. A region of 336 by
    // 212 on a canvas of 632 by 316 gets min(568 / 336, 252 / 212), about 1.19. A very large
    // region may not fit whole.
    camera.animateView(regionView(region, get().size))
  }

  function clear(): void {
    set({ selectedId: null, detailsId: null })
  }

  function showAll(): void {
    clear()
    const view = wholeMapView(get())
    if (view) camera.animateView(view)
  }

  function showAllTypes(): void {
    showTypes(ALL_MAP_TYPES)
  }

  function toggleType(type: MapNodeType): void {
    // Removes the type if it is shown and adds it if not, in a new set, so the set in the state is
    // not altered.
    showTypes(get().types.symmetricDifference(new Set([type])))
  }

  function viewRelations(id: string): void {
    // A move still waiting is dropped before the types change; the new one is requested only once
    // the selection is set.
    set({ request: null })
    showAllTypes()
    set({ selectedId: id, hoveredId: null, search: NO_SEARCH, isAutoFit: false })
    camera.request({ show: 'neighbourhood', id })
  }

  function goHome(): void {
    const { centerId } = get().inputs
    // Must be read before `clear`, which removes the selection that the focus is derived from.
    const wasFocused = focusedRegionOf(get()) !== null
    clear()
    showAllTypes()
    if (centerId !== null) viewRelations(centerId)
    else if (wasFocused) showAll()
    else camera.request({ show: 'all' })
  }

  function open(id: string): void {
    const node = nodesById(get().inputs.graph).get(id)
    if (!node?.available) return
    // A node with a book id opens as a book even if it also has a page.
    if (node.bookId !== undefined) host().openBook(node.bookId)
    else if (node.page) host().openPage(node.page.rel)
  }

  function locate(id: string, point: Point): void {
    set({ selectedId: id, isAutoFit: false })
    // Keeps the scale. At scale 1 on a canvas of 632 by 316, the point (200, 300) gives the view x
    // = 116, y = -142.
    camera.animateView(centredView(point, get().view.scale, get().size), LOCATE_MS)
  }

  function typeSearch(text: string): void {
    // Blank text is kept as typed but leaves the list closed. Each edit returns to the first
    // result.
    set({ search: { text, isOpen: text.trim() !== '', activeIndex: 0 }, isAutoFit: false })
  }

  function showResults(isOpen: boolean, activeIndex = get().search.activeIndex): void {
    const { text } = get().search
    set({ search: { text, isOpen: isOpen && text.trim() !== '', activeIndex } })
  }

  /** The search ignores the type filter, so this shows the result's type again if it was hidden. */
  function pickResult({ id, type }: RelationMapNode): void {
    const { types, inputs } = get()
    // An excerpt that hangs on a source is hidden along with it, so showing the excerpt's type
    // alone would not be enough.
    const needed = new Set<MapNodeType>(satelliteParents(inputs.graph).has(id) ? [type, 'book'] : [type])
    if (!needed.isSubsetOf(types)) showTypes(types.union(needed))
    selectNode(id)
    showResults(false)
    camera.request({ show: 'node', id })
  }

  /** Closes one thing: the list of results, else the focus on a region, else the map itself. */
  function stepBack(): void {
    if (get().search.isOpen) showResults(false)
    else if (focusedRegionOf(get()) !== null) clear()
    else host().close()
  }

  return {
    selectNode,
    selectRegion,
    zoomToRegion,
    clear,
    showAll,
    viewRelations,
    goHome,
    open,
    locate,
    stepBack,
    showAllTypes,
    toggleType,
    typeSearch,
    showResults,
    pickResult,
  }
}
