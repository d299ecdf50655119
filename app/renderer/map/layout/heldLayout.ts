// The positions that one view of one folder's map shows: what is stored, what the worker adds for nodes without a
// place, and what the user drags. Each change of the map starts a run, which ends the one before it.

import { createStore } from 'zustand'
import { nodesById, type RelationMap } from '../../wiki/relationMap.ts'
import type { Point, Positions } from '../mapBoxes.ts'
import { buildLayoutInput, changedGroupIds, type GroupKeys } from './layoutInput.ts'
import type { LayoutWorkerReply, LayoutWorkerRequest } from './layoutMessages.ts'
import { readRootGroups, readRootLayout, saveRootGroups, saveRootLayout } from './layoutStorage.ts'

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

interface Run extends LayoutTask {
  signal: AbortSignal
  hasRead: boolean
  /** What the user has moved since the run chose its known points; it wins over the worker's answer. */
  userMoves: Map<string, Point>
}

const NO_POSITIONS: Positions = new Map()

export function createHeldLayout(root: string) {
  const store = createStore<LayoutState>(() => ({
    positions: NO_POSITIONS,
    moved: NO_POSITIONS,
    busy: true,
    failure: null,
  }))
  const { getState: get, setState: set } = store
  let groups: GroupKeys = new Map()
  let current: Run | null = null
  /** The last run that came to its end, unless another has touched the positions since. */
  let completed: Run | null = null
  let isUnreadable = false

  /** Answers the way to end the run. */
  function start(task: LayoutTask): () => void {
    const ending = new AbortController()
    // Every return to the window pauses the map while the folder is scanned, and mostly nothing has changed.
    const isDone = completed?.map.edges === task.map.edges && (completed.canPrune || !task.canPrune)
    const run: Run = { ...task, signal: ending.signal, hasRead: isDone && !task.paused, userMoves: new Map() }
    current = run
    set({ busy: !run.hasRead, failure: null })
    if (!task.paused && !isDone) void layOut(run)
    return () => ending.abort()
  }

  async function layOut(run: Run): Promise<void> {
    completed = null
    const stored = await Promise.all([readRootLayout(root), readRootGroups(root)]).catch(fail(run, 'readFailed'))
    if (run.signal.aborted) return
    isUnreadable = !stored
    if (!stored) return

    const { ids, groups: currentGroups, ...request } = buildLayoutInput(run.map)
    settleMoves()
    run.userMoves.clear()
    run.hasRead = true
    const known = layOver(stored[0], get().positions)
    if (run.canPrune) for (const id of changedGroupIds(layOver(stored[1], groups), currentGroups)) known.delete(id)

    let computed: Positions = NO_POSITIONS
    if (!ids.every((id) => known.has(id))) {
      show(new Map(known))
      const reply = await askWorker({ ...request, positions: known }, run.signal).catch(fail(run, 'computeFailed'))
      if (!reply || run.signal.aborted) return
      computed = reply
      settleMoves()
    }
    const all = layOver(layOver(known, computed), run.userMoves)
    if (run.canPrune) groups = currentGroups
    show(run.canPrune ? only(ids, all) : all)
    set({ busy: false })
    completed = run
    await write(run)
  }

  function show(positions: Positions): void {
    if (!areEqual(positions, get().positions)) set({ positions })
  }

  function settleMoves(): void {
    const { positions, moved } = get()
    if (moved.size === 0) return
    if (current) layOver(current.userMoves, moved)
    set({ positions: layOver(new Map(positions), moved), moved: NO_POSITIONS })
  }

  async function write(run: Run): Promise<void> {
    // A drag can end while the folder is being scanned: it is saved all the same, but nothing is forgotten then.
    const prune = run.canPrune && run.hasRead
    const ids = prune ? buildLayoutInput(run.map).ids : []
    try {
      await Promise.all([saveRootLayout(root, get().positions, ids, prune), saveRootGroups(root, groups, ids, prune)])
      if (get().failure === 'saveFailed') set({ failure: null })
    } catch (error) {
      console.warn('[map] saveFailed:', error)
      completed = null
      set({ failure: 'saveFailed' })
    }
  }

  function fail(run: Run, failure: LayoutFailure) {
    return (error: unknown): null => {
      console.warn(`[map] ${failure}:`, error)
      if (!run.signal.aborted) set({ busy: false, failure })
      return null
    }
  }

  function moveMany(points: Positions): void {
    // A drag that outlives a change of folder names nodes of another map.
    const nodes = current && nodesById(current.map)
    const sound = [...points].filter(([id, { x, y }]) => nodes?.has(id) && Number.isFinite(x) && Number.isFinite(y))
    if (sound.length > 0) set({ moved: new Map([...get().moved, ...sound]) })
  }

  function save(): void {
    settleMoves()
    if (current && !isUnreadable) void write(current)
  }

  const move = (id: string, x: number, y: number) => moveMany(new Map([[id, { x, y }]]))
  return { store, start, move, moveMany, save }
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

function areEqual(a: Positions, b: Positions): boolean {
  return a.size === b.size && a.entries().every(([id, { x, y }]) => b.get(id)?.x === x && b.get(id)?.y === y)
}
