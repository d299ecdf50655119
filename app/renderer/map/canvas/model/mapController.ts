// The state of one knowledge map, without its drawing. It follows the host's inputs, and is changed by the selection,
// the camera and the gestures. It is kept when a local graph is enlarged and made small again.

import { createStore } from 'zustand'
import { shallow } from 'zustand/shallow'
import type { MapNodeType } from '../../../wiki/relationMap.ts'
import { ALL_MAP_TYPES } from '../../mapCategories.ts'
import { edgesByNode } from '../../mapTables.ts'
import { createCamera } from './camera.ts'
import { createGestures } from './gestures.ts'
import { initialInteraction, isLocal, isOutputEmpty, type MapInputs, type MapState } from './mapState.ts'
import { buildScene, type Scene, UNSORTED_KEY, visibleNodeIds, withMoves } from './scene.ts'
import { createSelection, type MapHost } from './selection.ts'
import { MIN_SCALE, shownRect } from './view.ts'

export const FLASH_MS = 1200

const FIRST_VIEW = { scale: 1, x: 0, y: 0 }
const UNMEASURED_SIZE = { width: 800, height: 480 }
const NO_EDGES: ReadonlySet<string> = new Set()

export type MapController = ReturnType<typeof createMapController>

export function createMapController(firstInputs: MapInputs, firstHost: MapHost) {
  const sceneOf = sceneBuilder()
  const store = createStore<MapState>(() => ({
    ...initialInteraction(firstInputs.centerId),
    inputs: firstInputs,
    scene: sceneOf(firstInputs, ALL_MAP_TYPES),
    view: FIRST_VIEW,
    size: UNMEASURED_SIZE,
    sight: shownRect(FIRST_VIEW, UNMEASURED_SIZE),
    hasSurface: false,
    isFitted: false,
    flashing: NO_EDGES,
  }))
  const { getState: get, setState: set } = store
  let host = firstHost
  let flashTimer: ReturnType<typeof setTimeout> | undefined

  const camera = createCamera(store)
  const selection = createSelection(store, camera, () => host, showTypes)
  const gestures = createGestures(store, camera, selection, () => host)

  /** Call this after every render of the host. It does nothing while the inputs stay the same. */
  function update(inputs: MapInputs, nextHost: MapHost): void {
    const before = get().inputs
    const isReset =
      inputs.root !== before.root ||
      inputs.centerId !== before.centerId ||
      inputs.homeRequest !== before.homeRequest ||
      isOutputEmpty(inputs) !== isOutputEmpty(before)
    // The gestures end before `host` changes, so that an interrupted drag is saved in the folder in which it began.
    if (isReset || inputs.mode !== before.mode) gestures.cancel()
    host = nextHost
    if (shallow(inputs, before)) return
    const interaction = isReset ? initialInteraction(inputs.centerId) : {}
    showScene({ ...interaction, inputs, isFitted: get().isFitted && inputs.root === before.root })
    flashNewLinks(before, inputs)
    followCentre(before, inputs)
    // A local graph has no far tier: at the scale of a whole large wiki it would draw every node.
    if (isLocal(inputs.mode) && get().view.scale < MIN_SCALE) camera.zoom(1)
  }

  function showTypes(types: ReadonlySet<MapNodeType>): void {
    showScene({ types })
  }

  function showScene(change: Partial<MapState>): void {
    const state = { ...get(), ...change }
    const { selectedId, hoveredId, request } = state
    const scene = sceneOf(state.inputs, state.types)
    // The centre is selected before the graph has been loaded, and must stay selected until then.
    const isAwaited = request?.show === 'neighbourhood' && request.id === selectedId
    const ifVisible = (id: string | null) => (id !== null && scene.visible.has(id) ? id : null)
    set({
      ...change,
      scene,
      selectedId: isAwaited || selectedId === UNSORTED_KEY ? selectedId : ifVisible(selectedId),
      hoveredId: ifVisible(hoveredId),
    })
    camera.settle()
  }

  /**
   * Fits the view again when the small map of a topic gets new nodes or new positions, since nodes may be in the graph
   * before the layout has placed them. A local graph follows its centre, which a new link can move.
   */
  function followCentre(before: MapInputs, { mode, centerId, graph, positions }: MapInputs): void {
    if (centerId === null || !isLocal(mode) || !get().isAutoFit) return
    const hasChanged =
      mode === 'bare'
        ? graph.edges !== before.graph.edges || positions !== before.positions
        : !shallow(positions.get(centerId), before.positions.get(centerId))
    if (hasChanged) camera.request({ show: 'neighbourhood', id: centerId })
  }

  function flashNewLinks(before: MapInputs, { root, graph, centerId }: MapInputs): void {
    const isSamePage = root === before.root && centerId === before.centerId
    if (isSamePage && graph.edges === before.graph.edges) return
    clearTimeout(flashTimer)
    // The links of a page that was just opened are not new.
    const wasShown = isSamePage && before.graph.nodes.some(({ id }) => id === centerId)
    const linksIn = (map: MapInputs['graph']) =>
      new Set(
        edgesByNode(map)
          .get(centerId ?? '')
          ?.map(({ id }) => id),
      )
    const added = wasShown ? linksIn(graph).difference(linksIn(before.graph)) : NO_EDGES
    set({ flashing: added.size > 0 ? added : NO_EDGES })
    if (added.size > 0) flashTimer = setTimeout(() => set({ flashing: NO_EDGES }), FLASH_MS)
  }

  function stop(): void {
    clearTimeout(flashTimer)
    gestures.cancel()
    camera.stop()
  }

  return { store, camera, selection, gestures, update, stop, host: () => host }
}

/** Computes only the steps whose inputs have changed. */
function sceneBuilder() {
  const visibleOf = lastAnswer<ReadonlySet<string>>()
  const restingOf = lastAnswer<Scene>()
  const movingOf = lastAnswer<Scene>()
  return ({ graph, scope, positions, moved }: MapInputs, types: ReadonlySet<MapNodeType>): Scene => {
    const visible = visibleOf([graph.edges, types, scope], () => visibleNodeIds(graph, types, scope))
    const resting = restingOf([visible, positions], () => buildScene(graph, visible, positions))
    return movingOf([resting, moved], () => withMoves(resting, moved))
  }
}

function lastAnswer<Answer>() {
  let last: { keys: readonly unknown[]; answer: Answer } | null = null
  return (keys: readonly unknown[], compute: () => Answer): Answer => {
    if (!last?.keys.every((key, at) => key === keys[at])) last = { keys, answer: compute() }
    return last.answer
  }
}
