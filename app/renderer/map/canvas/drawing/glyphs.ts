// The fill and stroke of each kind of node. Kinds differ by shape and weight, never by colour.

import type { MapNodeType } from '../../../wiki/relationMap.ts'

export const MAP_GREYS = {
  900: 'var(--map-900)',
  700: 'var(--map-700)',
  500: 'var(--map-500)',
  400: 'var(--map-400)',
  300: 'var(--map-300)',
  100: 'var(--map-100)',
} as const

export type MapGrey = keyof typeof MAP_GREYS

export const MAP_PAPER = 'var(--paper)'

export interface Paint {
  fill: string
  stroke?: string
  strokeWidth?: number
}

export const MAP_GLYPH_RADII: Record<MapNodeType, number> = {
  book: 8,
  output: 6.5,
  concept: 4.5,
  entity: 5,
  excerpt: 3,
  question: 7,
}

export const MAP_TYPE_PAINTS: Record<MapNodeType, Paint> = {
  book: { fill: MAP_GREYS[900] },
  output: { fill: MAP_GREYS[700] },
  concept: { fill: MAP_PAPER, stroke: MAP_GREYS[400], strokeWidth: 1.25 },
  entity: { fill: MAP_PAPER, stroke: MAP_GREYS[500], strokeWidth: 1.5 },
  excerpt: { fill: MAP_GREYS[300] },
  question: { fill: MAP_GREYS[100], stroke: MAP_GREYS[500], strokeWidth: 1 },
}

/** `cited` is false for pages that the map's summary does not cite. They are drawn hollow. */
export function nodePaint(type: MapNodeType, available: boolean, cited: boolean | undefined, lit: boolean): Paint {
  const base = available ? MAP_TYPE_PAINTS[type] : { fill: MAP_GREYS[300] }
  if (cited === false)
    return { fill: MAP_PAPER, stroke: base.stroke ?? base.fill, strokeWidth: base.strokeWidth ?? 1.5 }
  return lit && base.stroke ? { ...base, stroke: MAP_GREYS[900] } : base
}
