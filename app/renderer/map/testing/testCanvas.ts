// For tests: a small map with fixed places, and a controller for it whose host keeps drags as the real layout does.

import { vi } from 'vitest'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { createMapController } from '../canvas/model/mapController.ts'
import type { MapInputs } from '../canvas/model/mapState.ts'
import type { MapHost } from '../canvas/model/selection.ts'
import type { Point, Positions } from '../mapBoxes.ts'
import { testMap } from './testMap.ts'

/**
 * A page's id is "page:" and its path, a source's is "book:" and its id, so a path changed in
 * `CANVAS_PAGES` must change here too.
 */
export const LAKES = 'page:questions/Lakes.md'
export const TIDES = 'page:questions/Tides.md'
export const WALDEN = 'book:walden'
export const MOON = 'book:moon'
/** Members of Lakes. */
export const GREEN = 'page:输出/Green.md'
export const MUD = 'page:concepts/Mud.md'
/** A satellite of Walden. */
export const QUOTES = 'page:excerpts/Quotes.md'
/** Near Lakes, and unclassified. */
export const SHORE = 'page:entities/Shore.md'
export const LOOSE = 'page:concepts/Loose.md'

export const CANVAS_PAGES: Record<string, Partial<WikiPageEntry>> = {
  'questions/Lakes.md': { bookIds: ['walden'] },
  'questions/Tides.md': { bookIds: ['moon'] },
  '输出/Green.md': { topic: 'Lakes', linkNames: ['Mud', 'Quotes', 'book:moon'] },
  'concepts/Mud.md': { topic: 'Lakes' },
  'excerpts/Quotes.md': { bookId: 'walden' },
  'entities/Shore.md': { linkNames: ['Lakes'] },
  'concepts/Loose.md': {},
}

/**
 * Quotes has no entry, because a satellite's place follows from its source: as the first one of
 * Walden, at -60 degrees and radius 20, it belongs at about (110, 82.7).
 */
const POSITIONS: Positions = new Map<string, Point>([
  [LAKES, { x: 200, y: 150 }],
  [WALDEN, { x: 100, y: 100 }],
  [GREEN, { x: 300, y: 100 }],
  [MUD, { x: 200, y: 200 }],
  [TIDES, { x: 600, y: 100 }],
  [MOON, { x: 600, y: 100 }],
  [SHORE, { x: 200, y: 300 }],
  [LOOSE, { x: 600, y: 300 }],
])

/** The canvas has 800 by 480 px, enough for the whole map at scale 1. */
export function testCanvas(first: Partial<MapInputs> = {}) {
  // `change` replaces this object and does not alter it. `first` is spread last, so a test can
  // override any default.
  let inputs: MapInputs = {
    root: '/wiki',
    graph: testMap(CANVAS_PAGES),
    mode: 'full',
    centerId: null,
    homeRequest: 0,
    scope: null,
    emphasis: null,
    openRels: null,
    citedRels: null,
    citedBlocks: null,
    sharedHoverId: null,
    positions: POSITIONS,
    moved: new Map(),
    isLayoutBusy: false,
    ...first,
  }
  // `savePositions` spreads `moved` after `positions`, so a dragged point wins: Mud, dragged from
  // (200, 200) to (250, 200), is kept at (250, 200). The same update empties `moved`.
  const host = {
    openPage: vi.fn(),
    openBook: vi.fn(),
    cite: vi.fn(),
    browse: vi.fn(),
    expand: vi.fn(),
    close: vi.fn(),
    retryLayout: vi.fn(),
    // Replaces the whole of `moved`, so a node that an earlier call named and this one lacks falls
    // back to its kept position.
    moveNodes: (moved: Positions) => change({ moved }),
    savePositions: vi.fn(() =>
      change({ positions: new Map([...inputs.positions, ...inputs.moved]), moved: new Map() }),
    ),
  } satisfies MapHost
  // `change` reads `controller`, so no host method that calls it may run before this constant has
  // its value.
  const controller = createMapController(inputs, host)
  // The same `host` is passed at each update, so its mocks go on counting their calls.
  function change(changed: Partial<MapInputs>): void {
    inputs = { ...inputs, ...changed }
    controller.update(inputs, host)
  }
  controller.camera.resize({ width: 800, height: 480 })
  // `state` is the store's getter and not a snapshot: call it again after each step.
  return { ...controller, host, change, state: controller.store.getState }
}
