// The buttons over the drawing: zoom, and back to the centre or the whole map.

import { LocateFixed, Minus, Plus, Scan } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, IconButton, Separator } from '../../ui/index.ts'
import { nodesById } from '../../wiki/relationMap.ts'
import type { MapMode } from './model/mapState.ts'
import { useMap, useMapState } from './useMap.ts'

/**
 * A zoom factor, not an amount to add. Zooming out passes 1 / 1.25 = 0.8, so one step in and one
 * step out multiply to 1.
 */
const ZOOM_STEP = 1.25
/** A full map reaches into the corner of the window, so its buttons are placed above the assistant's button. */
const PLACES = { bare: 'right-2 bottom-2', modal: 'right-3 bottom-3 flex-col', full: 'right-8.5 bottom-23 flex-col' }

export function MapControls({ mode }: { mode: MapMode }) {
  const { t } = useTranslation('map')
  const { camera, selection } = useMap()
  const hasCentre = useMapState((state) => state.inputs.centerId !== null)
  // True only when a centre is set and the graph has no node for it. That disables the home
  // button, as there is no place to go back to. Without a centre the button means "show all" and
  // stays enabled.
  const isLost = useMapState(({ inputs: { graph, centerId } }) => centerId !== null && !nodesById(graph).has(centerId))
  const homeLabel = t(hasCentre ? 'knowledgeMap.backToPage' : 'knowledgeMap.showAll')

  // A local map gets just the home button, with its label written out. PLACES has no entry for
  // this mode, so the lookup below depends on this early return.
  if (mode === 'local') {
    return (
      <div
        data-map-control
        className="absolute inset-x-0 bottom-3 mx-auto flex w-fit rounded-full bg-paper shadow-menu"
      >
        <Button variant="ghost" size="sm" className="rounded-full" disabled={isLost} onClick={selection.goHome}>
          <LocateFixed className="size-3.5" />
          {homeLabel}
        </Button>
      </div>
    )
  }

  // In a row, minus stands left of plus. In a column, plus stands on top. The hints open upwards
  // from a row and to the left from a column, which stands near the right edge.
  const isRow = mode === 'bare'
  const button = { size: 'sm', hintSide: isRow ? 'top' : 'left', className: cn(isRow && 'size-6') } as const
  const zoomIn = (
    <IconButton {...button} label={t('knowledgeMap.zoomIn')} onClick={() => camera.zoom(ZOOM_STEP)}>
      <Plus className="size-3.5" />
    </IconButton>
  )
  const zoomOut = (
    <IconButton {...button} label={t('knowledgeMap.zoomOut')} onClick={() => camera.zoom(1 / ZOOM_STEP)}>
      <Minus className="size-3.5" />
    </IconButton>
  )
  return (
    <div data-map-control className={cn('absolute flex gap-0.5 rounded-menu bg-paper p-0.5 shadow-menu', PLACES[mode])}>
      {isRow ? zoomOut : zoomIn}
      {isRow ? zoomIn : zoomOut}
      <Separator orientation={isRow ? 'vertical' : 'horizontal'} className={cn(isRow && 'my-1')} />
      <IconButton {...button} label={homeLabel} disabled={isLost} onClick={selection.goHome}>
        {hasCentre ? <LocateFixed className="size-3.5" /> : <Scan className="size-3.5" />}
      </IconButton>
    </div>
  )
}
