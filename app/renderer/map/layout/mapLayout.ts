// Keeps the positions for one view of a folder's map: the stored ones, those that the worker computes for new nodes,
// and those that the user drags. Each change of the map's shape starts a new run and ends the one before.

import { createStore } from 'zustand'
import { shallow } from 'zustand/shallow'
import { readStoredLayout, type StoredLayout, saveRootGroups, saveRootLayout } from '../../wiki/layoutStorage.ts'
import { EMPTY_RELATION_MAP, nodesById, type RelationMap } from '../../wiki/relationMap.ts'
import type { LayoutChange } from '../../wiki/rename/placeOnMap.ts'
import type { Point, Positions } from '../mapBoxes.ts'
import { buildLayoutInput, changedGroupIds, type GroupKeys } from './layoutInput.ts'
import type { LayoutWorkerReply, LayoutWorkerRequest } from './layoutMessages.ts'

export type LayoutFailure = 'readFailed' | 'computeFailed' | 'saveFailed'

export interface LayoutState {
  /** Stays the same object while no position changes, and during a drag. Has no satellites. */
  positions: Positions
  /** The nodes moved since the last `save`, which merges them into `positions`. Until then, these positions win. */
  moved: Positions
  /** True while the layout is reading, computing or paused. */
  busy: boolean
  failure: LayoutFailure | null
}

export interface LayoutTask {
  map: RelationMap
  /** The map is complete and current. Only then are deleted nodes forgotten and nodes with a new group moved. */
  canPrune: boolean
  paused: boolean
}

interface Run extends Omit<LayoutTask, 'paused'> {
  ending: AbortController
  isDone: boolean
  /** What the user has moved since the run sent its request. It wins over the worker's reply. */
  userMoves: Map<string, Point>
}

const NO_POSITIONS: Positions = new Map()
const NOTHING_STORED: StoredLayout = { positions: NO_POSITIONS, groups: new Map() }

export function createMapLayout(root: string) {
  const store = createStore<LayoutState>(() => ({
    positions: NO_POSITIONS,
    moved: NO_POSITIONS,
    busy: true,
    failure: null,
  }))
  const { getState: get, setState: set } = store
  let groups: GroupKeys = new Map()
  let task: LayoutTask = { map: EMPTY_RELATION_MAP, canPrune: false, paused: true }
  /** The current or last run; null after a failure, so that the next task tries again. */
  let run: Run | null = null
  let hasRead = false
  /** What the settings hold, if known. Prevents needless writes, each of which first has to read a megabyte. */
  let saved: StoredLayout | null = null

  /**
   * When the user returns to the window, the map is paused while the folder is scanned, and mostly nothing has changed.
   * So a run is kept while the map has the same shape, unless pruning has become possible since it started.
   */
  function follow(next: LayoutTask): void {
    task = next
    const { map, canPrune, paused } = next
    if (run && (run.map.edges !== map.edges || (canPrune && !run.canPrune))) stop()
    if (!run && !paused) {
      run = { map, canPrune, ending: new AbortController(), isDone: false, userMoves: new Map() }
      void layOut(run)
    }
    set({ busy: paused || !run?.isDone, failure: null })
  }

  function stop(): void {
    run?.ending.abort()
    run = null
  }

  async function layOut(own: Run): Promise<void> {
    // The stored layout is read only once: from then on, every change of it is made here or reported to `apply`.
    const stored = hasRead ? NOTHING_STORED : await read(own)
    if (!stored || run !== own) return
    if (!hasRead) saved = stored
    hasRead = true
    groups = layOver(new Map(stored.groups), groups)

    const { ids, groups: currentGroups, ...request } = buildLayoutInput(own.map)
    settleMoves()
    own.userMoves.clear()
    const points = layOver(new Map(stored.positions), get().positions)
    if (own.canPrune) for (const id of changedGroupIds(groups, currentGroups)) points.delete(id)

    if (!ids.every((id) => points.has(id))) {
      show(new Map(points))
      const asking = askWorker({ ...request, positions: points }, own.ending.signal)
      const reply = await asking.catch((error) => fail(own, 'computeFailed', error))
      if (!reply || run !== own) return
      settleMoves()
      layOver(layOver(points, reply), own.userMoves)
    }
    if (own.canPrune) groups = currentGroups
    own.isDone = true
    show(own.canPrune ? only(ids, points) : points)
    set({ busy: task.paused })
    await write(own.canPrune ? ids : null)
  }

  async function read(own: Run): Promise<StoredLayout | undefined> {
    try {
      return await readStoredLayout(root)
    } catch (error) {
      fail(own, 'readFailed', error)
    }
  }

  function fail(own: Run, failure: LayoutFailure, error: unknown): void {
    console.warn(`[map] ${failure}:`, error)
    if (run !== own) return
    run = null
    set({ busy: task.paused, failure })
  }

  function show(positions: Positions): void {
    if (!havePointsAlike(positions, get().positions)) set({ positions })
  }

  function settleMoves(): void {
    const { positions, moved } = get()
    if (moved.size === 0) return
    if (run) layOver(run.userMoves, moved)
    set({ positions: layOver(new Map(positions), moved), moved: NO_POSITIONS })
  }

  /** Stores the positions and groups. With `onlyIds`, also deletes the stored values of all other nodes. */
  async function write(onlyIds: readonly string[] | null): Promise<void> {
    const [ids, prune] = [onlyIds ?? [], onlyIds !== null]
    const [{ positions }, before] = [get(), saved]
    saved = { positions, groups }
    try {
      await Promise.all([
        (before && havePointsAlike(before.positions, positions)) || saveRootLayout(root, positions, ids, prune),
        (before && shallow(before.groups, groups)) || saveRootGroups(root, groups, ids, prune),
      ])
      if (get().failure === 'saveFailed') set({ failure: null })
    } catch (error) {
      console.warn('[map] saveFailed:', error)
      saved = null
      if (run?.isDone) run = null
      set({ failure: 'saveFailed' })
    }
  }

  function moveMany(points: Positions): void {
    // A drag that goes on after a change of folder may still move nodes of the earlier folder's map.
    const nodes = nodesById(task.map)
    const sound = [...points].filter(([id, { x, y }]) => nodes.has(id) && Number.isFinite(x) && Number.isFinite(y))
    if (sound.length > 0) set({ moved: new Map([...get().moved, ...sound]) })
  }

  /** Works also while the layout is paused or computing. Never prunes, since a drag deletes no node. */
  function save(): void {
    settleMoves()
    if (hasRead) void write(null)
  }

  /** Applies a change that the caller also makes to the stored settings. */
  function apply(change: LayoutChange): void {
    const changed = change({ positions: get().positions, groups })
    groups = changed.groups
    saved = null
    show(changed.positions)
  }

  const move = (id: string, x: number, y: number) => moveMany(new Map([[id, { x, y }]]))
  return { store, follow, stop, apply, move, moveMany, save, retry: () => follow(task) }
}

/** Resolves to null when the run is ended first. */
function askWorker(request: LayoutWorkerRequest, signal: AbortSignal): Promise<LayoutWorkerReply | null> {
  let worker: Worker | undefined
  return new Promise<LayoutWorkerReply | null>((resolve, reject) => {
    worker = new Worker(new URL('./layoutWorker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message))
    signal.addEventListener('abort', () => resolve(null))
    worker.postMessage(request)
  }).finally(() => worker?.terminate())
}

/** Adds `values` to `table` and returns `table`. */
function layOver<Value>(table: Map<string, Value>, values: ReadonlyMap<string, Value>): Map<string, Value> {
  for (const [id, value] of values) table.set(id, value)
  return table
}

function only(ids: readonly string[], positions: Positions): Positions {
  const wanted = new Set(ids)
  return new Map(positions.entries().filter(([id]) => wanted.has(id)))
}

function havePointsAlike(a: Positions, b: Positions): boolean {
  return a.size === b.size && a.entries().every(([id, { x, y }]) => b.get(id)?.x === x && b.get(id)?.y === y)
}
