// Handles the pointer and the wheel on the map: pan, pinch, drag a node or a region, hover, click. Points are relative
// to the canvas.

import type { Point } from '../../mapBoxes.ts'
import type { Camera } from './camera.ts'
import { farCards, farGridLayout } from './farGrid.ts'
import { isLocal, type MapStore, tierOf } from './mapState.ts'
import { regionFollowers, sceneNode, UNSORTED_KEY } from './scene.ts'
import type { MapHost, Selection } from './selection.ts'
import { clamp, distance, holdsRect, roomAboveLegend, shownRect, toMap } from './view.ts'

const DRAG_THRESHOLD_PX = 4
const CLICK_GUARD_MS = 300
/** A card waits this long for the second click, which opens its topic instead of zooming. */
const CARD_ZOOM_DELAY_MS = 220
const WHEEL_ZOOM_RATE = 0.002
/** A strip of background narrower than this is too thin to be dragged. */
const BACKGROUND_MIN_PX = 24
/** A trackpad reports a pinch as a wheel with the Control key, in much smaller steps than a real wheel's. */
const PINCH_ZOOM_RATE = 0.01
const PINCH_MAX_STEP = 25

/** What is under a pointer; null is the background. `id` is a node's id or a region's key. */
export type MapTarget = { kind: 'node' | 'region' | 'title' | 'card'; id: string } | null

interface Gesture {
  kind: 'pan' | 'drag' | 'none'
  hasMoved: boolean
  /** The map point where a drag began, and the positions of the dragged nodes at that time. */
  grip: Point
  starts: ReadonlyArray<[string, Point]>
}

export function createGestures(store: MapStore, camera: Camera, selection: Selection, host: () => MapHost) {
  const { getState: get, setState: set } = store
  const pointers = new Map<number, Point>()
  let gesture: Gesture | null = null
  let guardedUntil = 0
  let cardTimer: ReturnType<typeof setTimeout> | undefined

  function wheel(point: Point, deltaY: number, isPinch: boolean): void {
    const step = isPinch ? clamp(deltaY, -PINCH_MAX_STEP, PINCH_MAX_STEP) * PINCH_ZOOM_RATE : deltaY * WHEEL_ZOOM_RATE
    camera.zoom(Math.exp(-step), point)
  }

  function press(pointerId: number, point: Point, target: MapTarget): void {
    camera.stop()
    pointers.set(pointerId, point)
    const grip = toMap(point, get().view)
    if (pointers.size > 1) {
      saveDrag()
      gesture = { kind: 'pan', hasMoved: true, grip, starts: [] }
      return
    }
    const { positions, isLayoutBusy } = get().inputs
    const ids = draggedBy(target)
    const starts = [...new Set(ids)].flatMap((id): Gesture['starts'] => {
      const start = positions.get(id)
      return start ? [[id, start]] : []
    })
    const kind = ids === null ? 'pan' : starts.length > 0 && !isLayoutBusy ? 'drag' : 'none'
    gesture = { kind, hasMoved: false, grip, starts }
  }

  /** Returns the ids of the nodes to drag; null when the whole map is panned. */
  function draggedBy(target: MapTarget): string[] | null {
    const { scene, inputs } = get()
    if (!target || target.kind === 'card') return null
    if (target.kind === 'node') return sceneNode(scene, target.id)?.parent ? [] : [target.id]
    if (isLocal(inputs.mode)) return target.kind === 'title' ? [] : null
    // No background is left to pan the map by. The region can still be dragged by its title.
    if (target.kind === 'region' && fillsCanvas(target.id)) return null
    return regionFollowers(scene.shape, target.id)
  }

  function fillsCanvas(key: string): boolean {
    const { scene, view, size } = get()
    const region = scene.regions.get(key)
    return region !== undefined && holdsRect(region, shownRect(view, size, -BACKGROUND_MIN_PX))
  }

  /** Returns whether this pointer is moving something. */
  function move(pointerId: number, point: Point): boolean {
    const last = pointers.get(pointerId)
    if (!last || !gesture || gesture.kind === 'none') return false
    if (!gesture.hasMoved && distance(last, point) < DRAG_THRESHOLD_PX) return false
    gesture.hasMoved = true
    const before = [...pointers.values()]
    pointers.set(pointerId, point)
    if (pointers.size > 1) pinch(before, [...pointers.values()])
    else if (gesture.kind === 'drag') drag(gesture, toMap(point, get().view))
    else if (tierOf(get()) === 'far') scrollCards(last.y - point.y)
    else camera.pan(point.x - last.x, point.y - last.y)
    return true
  }

  function pinch([a, b]: Point[], [nextA, nextB]: Point[]): void {
    if (!a || !b || !nextA || !nextB) return
    camera.zoom(distance(nextA, nextB) / Math.max(1, distance(a, b)), midpoint(a, b), midpoint(nextA, nextB))
  }

  function drag({ grip, starts }: Gesture, to: Point): void {
    set({ isAutoFit: false })
    host().moveNodes(new Map(starts.map(([id, { x, y }]) => [id, { x: x + to.x - grip.x, y: y + to.y - grip.y }])))
  }

  function scrollCards(by: number): void {
    const { scene, size, gridOffset } = get()
    const { maxOffset } = farGridLayout(farCards(scene).length, roomAboveLegend(size))
    set({ gridOffset: clamp(Math.min(gridOffset, maxOffset) + by, 0, maxOffset), isAutoFit: false })
  }

  function release(pointerId: number): void {
    if (!pointers.delete(pointerId)) return
    if (gesture?.hasMoved) guardedUntil = performance.now() + CLICK_GUARD_MS
    saveDrag()
    if (pointers.size === 0) gesture = null
  }

  function saveDrag(): void {
    if (gesture?.kind === 'drag' && gesture.hasMoved) host().savePositions()
  }

  /** Ends all gestures. Dragged nodes stay where they are. */
  function cancel(): void {
    clearTimeout(cardTimer)
    for (const pointerId of [...pointers.keys()]) release(pointerId)
  }

  function hover(target: MapTarget): void {
    if (gesture?.hasMoved) return
    const hoveredId = target?.kind === 'node' ? target.id : null
    const hoveredRegion = target && target.kind !== 'node' ? target.id : null
    if (hoveredId !== get().hoveredId || hoveredRegion !== get().hoveredRegion) set({ hoveredId, hoveredRegion })
  }

  function click(target: MapTarget, { isByKey = false } = {}): void {
    if (performance.now() < guardedUntil) return
    clearTimeout(cardTimer)
    const isInLocalMap = isLocal(get().inputs.mode)
    if (!target || (target.kind === 'region' && isInLocalMap)) selection.clear()
    else if (target.kind === 'node') selection.selectNode(target.id)
    else if (target.kind === 'title' && (isInLocalMap || isByKey)) selection.open(target.id)
    else selection.selectRegion(target.id)
    if (target?.kind === 'card') cardTimer = setTimeout(() => selection.zoomToRegion(target.id), CARD_ZOOM_DELAY_MS)
  }

  function doubleClick(target: MapTarget): void {
    if (!target || target.id === UNSORTED_KEY || performance.now() < guardedUntil) return
    clearTimeout(cardTimer)
    if (target.kind === 'node' || !isLocal(get().inputs.mode)) selection.open(target.id)
  }

  return { wheel, press, move, release, cancel, hover, click, doubleClick, scrollCards }
}

function midpoint(a: Point, b: Point): Point {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }
}
