// Moves the view over the map: at once, animated, or as soon as the requested nodes have positions.

import { nodeNeighbourhood } from '../../grouping.ts'
import { MAP_NODE_HEIGHT, MAP_NODE_WIDTH, type Point, type Size } from '../../mapBoxes.ts'
import { isLocal, isOutputEmpty, type MapState, type MapStore, tierOf, type ViewRequest } from './mapState.ts'
import { sceneNode, sceneNodes } from './scene.ts'
import {
  centredView,
  distance,
  easeOut,
  FIT_MARGIN,
  fitViewToNodes,
  holdsRect,
  MID_SCALE,
  middleOf,
  NEAR_SCALE,
  nearestBoundaryPoint,
  overlaps,
  type Rect,
  roomAboveLegend,
  shownRect,
  toMap,
  type View,
  zoomedView,
} from './view.ts'

const MOVE_MS = 240
const SIGHT_MARGIN_PX = 80
const REFIT_FROM_PX = 8

export type Camera = ReturnType<typeof createCamera>

export function createCamera({ getState: get, setState: set }: MapStore) {
  let frame = 0

  function stop(): void {
    cancelAnimationFrame(frame)
  }

  function show(view: View, size = get().size): void {
    set({ view, size, sight: sightFor(view, size, get().sight) })
  }

  function jump(view: View): void {
    stop()
    show(view)
  }

  /** Moves the view for the user, after which it is no longer fitted automatically. */
  function steer(view: View): void {
    set({ isAutoFit: false })
    jump(view)
  }

  function zoom(factor: number, from: Point = middleOf(get().size), to = from): void {
    const state = get()
    const isLeavingCards = factor > 1 && tierOf(state) === 'far'
    steer(isLeavingCards ? viewBehindCards(state, factor, from, to) : zoomedView(state.view, factor, from, to))
  }

  function pan(dx: number, dy: number): void {
    const { scale, x, y } = get().view
    steer({ scale, x: x + dx, y: y + dy })
  }

  function animateView(target: View, durationMs = MOVE_MS): void {
    stop()
    const [start, startedAt] = [get().view, performance.now()]
    function step(): void {
      const done = easeOut((performance.now() - startedAt) / durationMs)
      const between = (key: keyof View) => start[key] + (target[key] - start[key]) * done
      show(done === 1 ? target : { scale: between('scale'), x: between('x'), y: between('y') })
      if (done < 1) frame = requestAnimationFrame(step)
    }
    if (prefersReducedMotion()) show(target)
    else frame = requestAnimationFrame(step)
  }

  function request(wanted: ViewRequest): void {
    set({ request: wanted })
    settle()
  }

  /** Carries out the pending request if possible. Call it whenever the scene or the surface has changed. */
  function settle(): void {
    const state = get()
    const { request: wanted, inputs } = state
    if (!wanted || !state.hasSurface || isOutputEmpty(inputs)) return
    if (inputs.isLayoutBusy && wanted.show !== 'node') return
    const view = requestedView(state, wanted)
    if (view) jump(view)
    set(view ? { isFitted: true, request: null, fittedSize: state.size } : { isFitted: true })
  }

  /** `size` is null when the surface is unmounted. Otherwise the middle of the view stays in the middle. */
  function resize(size: Size | null): void {
    const hasSurface = size !== null && Math.min(size.width, size.height) > 2 * FIT_MARGIN
    set({ hasSurface })
    if (!hasSurface) return
    const { view, size: before, fittedSize, isAutoFit, inputs } = get()
    const [wider, higher] = [size.width - before.width, size.height - before.height]
    if (wider || higher) show({ ...view, x: view.x + wider / 2, y: view.y + higher / 2 }, size)
    const { width, height } = fittedSize ?? size
    const change = Math.max(Math.abs(size.width - width), Math.abs(size.height - height))
    const showsAll = inputs.mode === 'full' && inputs.centerId === null
    if (showsAll && isAutoFit && change >= REFIT_FROM_PX) request({ show: 'all' })
    else settle()
  }

  return { stop, jump, zoom, pan, animateView, request, settle, resize }
}

/**
 * Returns the view after zooming in from the cards of the far tier. The cards look the same at every scale, so the zoom
 * starts from the scale at which they end. They are not placed like the map either: where the map would be empty, the
 * view goes to the nearest region.
 */
function viewBehindCards({ view, scene, size }: MapState, factor: number, from: Point, to: Point): View {
  const plain = zoomedView(view, (factor * MID_SCALE) / view.scale, from, to)
  const shown = shownRect(plain, size, -2 * FIT_MARGIN)
  const regions = [...scene.regions.values()]
  if (regions.some((region) => overlaps(region, shown))) return plain
  const aim = toMap(from, view)
  const distanceTo = (region: Rect) => distance(aim, nearestBoundaryPoint(aim, region))
  const [nearest] = regions.sort((a, b) => distanceTo(a) - distanceTo(b))
  return nearest ? centredView(middleOf(nearest), plain.scale, size) : plain
}

/** Fits the whole regions, not only their nodes, so that the titles of the top row are not cut off. */
export function wholeMapView({ inputs, scene, size }: MapState): View | null {
  const corners = [...scene.regions.values()].flatMap(cornersToFit)
  const room = isLocal(inputs.mode) ? size : roomAboveLegend(size)
  return fitViewToNodes([...scene.nodes.filter((node) => node !== null), ...corners], room)
}

/** Returns the positions at which nodes would touch the region's corners, for `fitViewToNodes`. */
function cornersToFit({ x, y, width, height }: Rect): Point[] {
  const [insetX, insetY] = [MAP_NODE_WIDTH / 2, MAP_NODE_HEIGHT / 2]
  return [
    { x: x + insetX, y: y + insetY },
    { x: x + width - insetX, y: y + height - insetY },
  ]
}

export function prefersReducedMotion(): boolean {
  return globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches === true
}

function requestedView(state: MapState, request: ViewRequest): View | null {
  if (request.show === 'all') return wholeMapView(state)
  const { scene, size, view } = state
  const node = sceneNode(scene, request.id)
  if (!node) return null
  if (request.show === 'node') return centredView(node, Math.max(NEAR_SCALE, view.scale), size)
  const neighbours = sceneNodes(scene, nodeNeighbourhood(scene.shape, node.id))
  const region = scene.regions.get(node.id)
  if (region) return regionNeighbourhoodView(region, neighbours, size)
  return fitViewToNodes(neighbours, size, node, NEAR_SCALE)
}

/** Keeps the region's upper left corner, with its title, in view even when the region is larger than the canvas. */
function regionNeighbourhoodView(region: Rect, neighbours: readonly Point[], size: Size): View | null {
  const view = fitViewToNodes([...neighbours, ...cornersToFit(region)], size, middleOf(region), MID_SCALE)
  if (!view) return null
  const { scale, x, y } = view
  return {
    scale,
    x: Math.max(x, FIT_MARGIN - region.x * scale),
    y: Math.max(y, FIT_MARGIN - region.y * scale),
  }
}

/** Returns the same `sight` while it contains the shown part and is not much larger. */
function sightFor(view: View, size: Size, sight: Rect): Rect {
  const shown = shownRect(view, size)
  const fresh = shownRect(view, size, SIGHT_MARGIN_PX)
  return holdsRect(sight, shown) && sight.width < 1.25 * fresh.width ? sight : fresh
}
