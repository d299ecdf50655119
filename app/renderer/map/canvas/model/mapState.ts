// The state of one knowledge map: the inputs from its host, the visible part, and what the user has chosen.

import type { StoreApi } from 'zustand'
import type { MapNodeType, RelationMap } from '../../../wiki/relationMap.ts'
import type { Positions, Size } from '../../mapBoxes.ts'
import { ALL_MAP_TYPES } from '../../mapCategories.ts'
import { type Scene, sceneNode, UNSORTED_KEY } from './scene.ts'
import { type DetailTier, type Rect, tierAtScale, type View } from './view.ts'

/**
 * "modal" covers the window, "full" shows the whole wiki in a container, "local" the neighbours of one page, and "bare"
 * the same without a header.
 */
export type MapMode = 'modal' | 'full' | 'local' | 'bare'

export interface MapInputs {
  root: string
  graph: RelationMap
  mode: MapMode
  centerId: string | null
  homeRequest: number
  scope: ReadonlySet<string> | null
  emphasis: ReadonlySet<string> | null
  openRels: ReadonlySet<string> | null
  /** Null unless the map belongs to a summary. */
  citedRels: ReadonlySet<string> | null
  citedBlocks: ReadonlyMap<string, readonly string[]> | null
  /** The node whose row, in the list below a bare map, is under the pointer. */
  sharedHoverId: string | null
  positions: Positions
  moved: Positions
  isLayoutBusy: boolean
}

/** A move of the view that waits until the nodes have positions and the surface is mounted. */
export type ViewRequest = { show: 'all' } | { show: 'neighbourhood' | 'node'; id: string }

export interface MapState extends ReturnType<typeof initialInteraction> {
  inputs: MapInputs
  scene: Scene
  view: View
  size: Size
  /** True when the surface is mounted and large enough to fit nodes into it. */
  hasSurface: boolean
  /** False until the view has been fitted for the first time; nothing is drawn before. */
  isFitted: boolean
  /** The part of the map that is drawn: somewhat more than is shown, so that most frames of a pan add no element. */
  sight: Rect
  /** The ids of edges to the centre that were just added. */
  flashing: ReadonlySet<string>
}

export type MapStore = StoreApi<MapState>

export const NO_SEARCH = { text: '', isOpen: false, activeIndex: 0 }

export function initialInteraction(centerId: string | null) {
  return {
    /** A node, or `UNSORTED_KEY`. */
    selectedId: centerId,
    detailsId: null as string | null,
    hoveredId: null as string | null,
    hoveredRegion: null as string | null,
    types: ALL_MAP_TYPES as ReadonlySet<MapNodeType>,
    search: NO_SEARCH,
    request: (centerId === null ? { show: 'all' } : { show: 'neighbourhood', id: centerId }) as ViewRequest | null,
    /** True until the user moves the view. It is then fitted to a new size or to new neighbours. */
    isAutoFit: true,
    fittedSize: null as Size | null,
    /** How far the cards of the far tier are scrolled. The view's own `y` applies again after zooming in. */
    gridOffset: 0,
  }
}

export function isLocal(mode: MapMode): boolean {
  return mode === 'local' || mode === 'bare'
}

/** Returns true for a summary without citations, which shows a hint instead of its map. */
export function isOutputEmpty({ citedRels }: MapInputs): boolean {
  return citedRels?.size === 0
}

export function tierOf({ inputs, view }: MapState): DetailTier {
  return isLocal(inputs.mode) ? 'near' : tierAtScale(view.scale)
}

/** Returns the selected topic, or `UNSORTED_KEY`, which stands out from the rest of a full map. */
export function focusedRegionOf({ inputs, scene, selectedId }: MapState): string | null {
  if (selectedId === null || isLocal(inputs.mode)) return null
  if (selectedId === UNSORTED_KEY) return scene.regions.has(UNSORTED_KEY) ? selectedId : null
  return sceneNode(scene, selectedId)?.type === 'question' ? selectedId : null
}

/** Returns the node whose neighbours are highlighted: the hovered one, else the selected one. */
export function activeIdOf({ inputs, scene, hoveredId, selectedId }: MapState): string | null {
  return [hoveredId, inputs.sharedHoverId, selectedId].find((id) => id !== null && scene.visible.has(id)) ?? null
}
