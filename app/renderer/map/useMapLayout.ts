// Where the nodes of a map stand, for the view that draws it. The map looks the same the next time it opens.

import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useTranslation } from '../i18n/index.ts'
import type { RelationMap } from '../wiki/relationMap.ts'
import { onPlaceHandedOn, useIsRenaming } from '../wiki/rename/placeOnMap.ts'
import { createHeldLayout, type LayoutState } from './layout/heldLayout.ts'
import type { Positions } from './mapBoxes.ts'

/** The functions stay the same for as long as the folder does. */
export interface MapLayout extends Omit<LayoutState, 'failure'> {
  error: string | null
  /** These two change only `moved`, so a pointer event costs as much as it moves, however large the map is. */
  move(id: string, x: number, y: number): void
  moveMany(points: Positions): void
  /** At the end of a drag. */
  save(): void
  retry(): void
}

/**
 * `canPrune`: the map is complete and current, so the places of nodes that it lacks may be forgotten.
 * `paused`: it is still loading, or there is nothing to lay out; the layout then stays busy and keeps what it has.
 */
export function useMapLayout(root: string, map: RelationMap, canPrune: boolean, paused: boolean): MapLayout {
  const { t } = useTranslation('map')
  const waits = useIsRenaming() || paused
  const held = useMemo(() => createHeldLayout(root), [root])
  useEffect(() => held.stop, [held])
  useEffect(() => onPlaceHandedOn(root, held.apply), [root, held])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `edges` stands for the map's shape
  useEffect(() => held.follow({ map, canPrune, paused: waits }), [held, map.edges, canPrune, waits])

  const { failure, ...state } = useStore(held.store)
  const { move, moveMany, save, retry } = held
  return { ...state, error: failure && t(`layout.${failure}`), move, moveMany, save, retry }
}
