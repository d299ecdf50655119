// The positions of a map's nodes, for the view that draws them. They are stored, so that the map looks the same again.

import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useTranslation } from '../i18n/index.ts'
import type { RelationMap } from '../wiki/relationMap.ts'
import { onPlaceHandedOn, useIsRenaming } from '../wiki/rename/placeOnMap.ts'
import { createMapLayout, type LayoutState } from './layout/mapLayout.ts'
import type { Positions } from './mapBoxes.ts'

/** The functions change only when the user chooses another folder. */
export interface MapLayout extends Omit<LayoutState, 'failure'> {
  error: string | null
  /** `move` and `moveMany` change only `moved`, so a pointer event costs the same however large the map is. */
  move(id: string, x: number, y: number): void
  moveMany(points: Positions): void
  /** Call this at the end of a drag. */
  save(): void
  retry(): void
}

/**
 * `canPrune`: the map is complete and current, so the positions of nodes that it lacks may be deleted.
 * `paused`: the map is still loading or has nothing to show. The layout then stays busy and keeps its positions.
 */
export function useMapLayout(root: string, map: RelationMap, canPrune: boolean, paused: boolean): MapLayout {
  const { t } = useTranslation('map')
  const waits = useIsRenaming() || paused
  const layout = useMemo(() => createMapLayout(root), [root])
  useEffect(() => layout.stop, [layout])
  useEffect(() => onPlaceHandedOn(root, layout.apply), [root, layout])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `edges` stands for the map's shape
  useEffect(() => layout.follow({ map, canPrune, paused: waits }), [layout, map.edges, canPrune, waits])

  const { failure, ...state } = useStore(layout.store)
  const { move, moveMany, save, retry } = layout
  return { ...state, error: failure && t(`layout.${failure}`), move, moveMany, save, retry }
}
