// The positions that one view of one folder's map shows: what is stored, what the worker adds for nodes without a
// place, and what the user drags. Each change of the map's shape starts a run, which ends the one before it.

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
  /** The same table for as long as no point changes, and throughout a drag. It has no satellites. */
  positions: Positions
  /** What was moved since the last `save`, which folds it into `positions`. Draw these points in place of those. */
  moved: Positions
  /** Reading, computing or paused. */
  busy: boolean
  failure: LayoutFailure | null
}

export interface LayoutTask {
  map: RelationMap
  /** The map is complete and current: only then are vanished nodes forgotten and changed groups acted on. */
  canPrune: boolean
  paused: boolean
}

interface Run extends Omit<LayoutTask, 'paused'> {
  ending: AbortController
  isDone: boolean
  /** What the user has moved since the run chose its known points; it wins over the worker's answer. */
  userMoves: Map<string, Point>
}

const NO_POSITIONS: Positions = new Map()
const NOTHING_STORED: StoredLayout = { positions: NO_POSITIONS, groups: new Map() }

export function createHeldLayout(root: string) {
  const store = createStore<LayoutState>(() => ({
    positions: NO_POSITIONS,
    moved: NO_POSITIONS,
    busy: true,
    failure: null,
  }))
  const { getState: get, setState: set } = store
  let groups: GroupKeys = new Map()
  let task: LayoutTask = { map: EMPTY_RELATION_MAP, canPrune: false, paused: true }
  /** Running or done; one that fails is forgotten, so that the next task tries again. */
  let run: Run | null = null
  let hasRead = false
  /** What the settings are known to hold. Even a write that changes nothing has to fetch their megabyte. */
  let saved: StoredLayout | null = null

  /**
   * Every return to the window pauses the map while the folder is scanned, and mostly nothing has changed. A run
   * therefore goes on, or stays done, for as long as the map keeps its shape and allows no more than the run could do.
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
    // Once is enough: from then on, all that is stored comes from here.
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

  /** With `onlyIds`, what is stored of all other nodes is forgotten. */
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
    // A drag that outlives a change of folder names nodes of another map.
    const nodes = nodesById(task.map)
    const sound = [...points].filter(([id, { x, y }]) => nodes.has(id) && Number.isFinite(x) && Number.isFinite(y))
    if (sound.length > 0) set({ moved: new Map([...get().moved, ...sound]) })
  }

  /** Also while the layout is paused or computes. Pruning is left to the runs: a drag makes no node vanish. */
  function save(): void {
    settleMoves()
    if (hasRead) void write(null)
  }

  /** For a change that is being made to the settings as well. */
  function apply(change: LayoutChange): void {
    const changed = change({ positions: get().positions, groups })
    groups = changed.groups
    saved = null
    show(changed.positions)
  }

  const move = (id: string, x: number, y: number) => moveMany(new Map([[id, { x, y }]]))
  return { store, follow, stop, apply, move, moveMany, save, retry: () => follow(task) }
}

/** Null when the run was ended first. */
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

/** Changes `table`, and answers it. */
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
