// The knowledge map: the wiki as regions, glyphs and lines. It fills a container or covers the window, and keeps its
// state when it switches between the two. Its owner (the "host") may render it at every key press: nothing below is
// rendered again unless an input has really changed.

import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { shallow } from 'zustand/shallow'
import { useMapHoverStore } from '../useMapHoverStore.ts'
import { useMapLayout } from '../useMapLayout.ts'
import type { KnowledgeMapProps } from './knowledgeMapProps.ts'
import { MapFrame } from './MapFrame.tsx'
import { createMapController, type MapController } from './model/mapController.ts'
import type { MapInputs, MapMode } from './model/mapState.ts'
import type { MapHost } from './model/selection.ts'
import { MapContext } from './useMap.ts'
import { useModalFocus } from './useModalFocus.ts'
import './drawing/map.css'

const BARE_HEIGHT = 300

export function KnowledgeMap(props: KnowledgeMapProps) {
  const { root, graph, canPrune, loading = false, output } = props
  const mode = modeOf(props)
  const isOutputEmpty = output?.citedRels.length === 0
  const layout = useMapLayout(root, graph, canPrune, loading || isOutputEmpty)
  const focus = useModalFocus(mode === 'modal')

  const inputs: MapInputs = {
    root,
    graph,
    mode,
    centerId: props.centerId ?? null,
    homeRequest: props.homeRequest ?? 0,
    scope: useSteady(props.scope ?? null),
    emphasis: useSteady(props.emphasis ?? null),
    openRels: useSteady(props.openRels ?? null),
    citedRels: useSteady(output ? new Set(output.citedRels) : null),
    citedBlocks: output?.citedBlocks ?? null,
    sharedHoverId: useMapHoverStore((state) => (mode === 'bare' ? state.id : null)),
    positions: layout.positions,
    moved: layout.moved,
    isLayoutBusy: layout.busy,
  }
  const host: MapHost = {
    openPage: focus.leavingItToHost(props.onOpenPage),
    openBook: focus.leavingItToHost(props.onOpenBook),
    cite: focus.leavingItToHost(output?.onCite),
    browse: focus.leavingItToHost(output?.onBrowse),
    expand() {
      focus.noteEnlarging()
      props.onExpand?.()
    },
    close: () => props.onClose?.(),
    moveNodes: layout.moveMany,
    savePositions: layout.save,
    retryLayout: layout.retry,
  }
  const [controller] = useState(() => createMapController(inputs, host))
  useLayoutEffect(() => controller.update(inputs, host))
  useEffect(() => controller.stop, [controller])
  useEffect(() => (mode === 'bare' ? shareHover(controller) : undefined), [controller, mode])

  const parent = mode === 'modal' ? document.body : props.container
  if (!parent) return null
  return createPortal(
    <MapContext value={controller}>
      <MapFrame
        mode={mode}
        bareHeight={props.height ?? BARE_HEIGHT}
        isLoading={loading}
        error={props.error ?? layout.error}
        canRetry={layout.error !== null}
        enlargeButtonRef={focus.enlargeButtonRef}
      />
    </MapContext>,
    parent,
  )
}

function modeOf({ embedded, centerId, bare }: KnowledgeMapProps): MapMode {
  if (!embedded) return 'modal'
  if (!centerId) return 'full'
  return bare ? 'bare' : 'local'
}

/** Returns the same set object while its members stay the same. */
function useSteady(set: ReadonlySet<string> | null): ReadonlySet<string> | null {
  const steady = useRef(set)
  if (!shallow(steady.current, set)) steady.current = set
  return steady.current
}

/** Tells the rows below a bare map which node is under the pointer. Returns a function that stops this. */
function shareHover({ store }: MapController): () => void {
  const { set } = useMapHoverStore.getState()
  const stop = store.subscribe(({ hoveredId }, before) => {
    if (hoveredId !== before.hoveredId) set(hoveredId)
  })
  return () => {
    stop()
    set(null)
  }
}
