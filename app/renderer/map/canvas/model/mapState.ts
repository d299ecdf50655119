// All that one knowledge map knows: what its host gave it, where the user looks, and what the user has chosen.

import type { StoreApi } from 'zustand'
import type { MapNodeType, RelationMap } from '../../../wiki/relationMap.ts'
import type { Positions, Size } from '../../mapBoxes.ts'
import { ALL_MAP_TYPES } from '../../mapCategories.ts'
import { type Scene, sceneNode, UNSORTED_KEY } from './scene.ts'
import { type DetailTier, type Rect, tierAtScale, type View } from './view.ts'

/** Over the window; the whole wiki in a container; the neighbours of one page; the same without a header. */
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
  /** The node whose row is under the pointer, below a bare map. */
  sharedHoverId: string | null
  positions: Positions
  moved: Positions
  isLayoutBusy: boolean
}

/** A move of the view that waits for positions, or for a surface to draw on. */
export type ViewRequest = { show: 'all' } | { show: 'neighbourhood' | 'node'; id: string }

export interface MapState extends ReturnType<typeof initialInteraction> {
  inputs: MapInputs
  scene: Scene
  view: View
  size: Size
  /** The surface is on the screen and large enough for a fit. */
  hasSurface: boolean
  /** Nothing is drawn until the view has found its first place. */
  isFitted: boolean
  /** The part of the map that is drawn: somewhat more than is shown, so that most frames of a pan add no element. */
  sight: Rect
  /** The edges that have just been tied to the centre. */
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
    /** The user has not touched the view, so it may be fitted again: to a new size, or to new neighbours. */
    isAutoFit: true,
    fittedSize: null as Size | null,
    /** How far the cards of the far tier are pushed up. It is not the view's own y, to which zooming in returns. */
    gridOffset: 0,
  }
}

export function isLocal(mode: MapMode): boolean {
  return mode === 'local' || mode === 'bare'
}

/** A summary that cites nothing yet has a hint in place of its map. */
export function isOutputEmpty({ citedRels }: MapInputs): boolean {
  return citedRels?.size === 0
}

export function tierOf({ inputs, view }: MapState): DetailTier {
  return isLocal(inputs.mode) ? 'near' : tierAtScale(view.scale)
}

/** The topic, or `UNSORTED_KEY`, that stands out from the rest of a full map. */
export function focusedRegionOf({ inputs, scene, selectedId }: MapState): string | null {
  if (selectedId === null || isLocal(inputs.mode)) return null
  if (selectedId === UNSORTED_KEY) return scene.regions.has(UNSORTED_KEY) ? selectedId : null
  return sceneNode(scene, selectedId)?.type === 'question' ? selectedId : null
}

/** The node whose neighbours are lit: the hovered one, else the selected one. */
export function activeIdOf({ inputs, scene, hoveredId, selectedId }: MapState): string | null {
  return [hoveredId, inputs.sharedHoverId, selectedId].find((id) => id !== null && scene.visible.has(id)) ?? null
}
