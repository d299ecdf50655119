// How the parts of a knowledge map reach its state and its actions.

import { createContext, use, useMemo } from 'react'
import { useStore } from 'zustand'
import { type Emphasis, emphasisOf } from './model/emphasis.ts'
import type { MapController } from './model/mapController.ts'
import { activeIdOf, focusedRegionOf, type MapState } from './model/mapState.ts'

export const MapContext = createContext<MapController | null>(null)

export function useMap(): MapController {
  const controller = use(MapContext)
  if (!controller) throw new Error('This component belongs inside a KnowledgeMap')
  return controller
}

/**
 * The component renders again when the selected value is a different one by identity. `select`
 * should therefore return existing values, not build a new object on each call.
 */
export function useMapState<Part>(select: (state: MapState) => Part): Part {
  return useStore(useMap().store, select)
}

export function useEmphasis(): Emphasis {
  const shape = useMapState((state) => state.scene.shape)
  const activeId = useMapState(activeIdOf)
  const focusedRegion = useMapState(focusedRegionOf)
  const asked = useMapState((state) => state.inputs.emphasis)
  // A drag replaces the scene but keeps its `shape`, so the emphasis is not computed again for
  // every move.
  return useMemo(() => emphasisOf(shape, activeId, focusedRegion, asked), [shape, activeId, focusedRegion, asked])
}
