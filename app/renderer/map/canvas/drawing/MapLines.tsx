// The canvas with the map's lines. It receives no pointer events, so it computes which line is under the pointer, and
// shows that line's description as the tooltip of the surface.

import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { describeMapEdge } from '../../../wiki/relationMap.ts'
import { distanceToLine, holds, toMap } from '../model/view.ts'
import { useMap, useMapState } from '../useMap.ts'
import { createLinePainter, type LineFrame } from './linePainter.ts'

/**
 * In screen pixels, so the reach on the map grows as it shrinks: at a scale of 0.5 it is 6 units.
 */
const TOOLTIP_REACH_PX = 3

type MapLinesProps = Pick<LineFrame, 'drawing' | 'view' | 'mood'> & { opacity?: number }

export function MapLines({ drawing, view, mood, opacity }: MapLinesProps) {
  const { store } = useMap()
  const size = useMapState((state) => state.size)
  const flashing = useMapState((state) => state.flashing)
  const canvas = useRef<HTMLCanvasElement>(null)
  // Kept across renders because the painter holds the state of a running fade or flash.
  const painter = useRef<ReturnType<typeof createLinePainter> | null>(null)

  // Must stand before the effect that calls `show`: effects run in order, and the first drawing
  // needs the painter. Its cleanup cancels a pending frame.
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d')
    painter.current = context ? createLinePainter(context) : null
    return painter.current?.stop
  }, [])
  useLayoutEffect(
    () => painter.current?.show({ drawing, view, size, flashing, mood }),
    [drawing, view, size, flashing, mood],
  )

  // An effect event sees the latest drawing and view, so the listener is added only once.
  const describeLineAt = useEffectEvent(({ clientX, clientY }: PointerEvent, surface: Element) => {
    const { x, y } = surface.getBoundingClientRect()
    const point = toMap({ x: clientX - x, y: clientY - y }, view)
    // Lines are erased inside a clearing, so none may be described there.
    if (drawing.clearings.some((clearing) => holds(clearing, point))) return ''
    let nearest = { edge: drawing.lines[0]?.edge, distance: Number.POSITIVE_INFINITY }
    for (const { edge, from, to } of drawing.lines) {
      const distance = distanceToLine(point, from, to) * view.scale
      if (distance < nearest.distance) nearest = { edge, distance }
    }
    const { edge, distance } = nearest
    return edge && distance <= TOOLTIP_REACH_PX ? describeMapEdge(edge, store.getState().inputs.graph) : ''
  })

  useEffect(() => {
    const surface = canvas.current?.parentElement
    if (!surface) return
    // While a button is pressed, as in a drag, the tooltip stays empty.
    const describe = (event: PointerEvent) => {
      surface.title = event.buttons === 0 ? describeLineAt(event, surface) : ''
    }
    surface.addEventListener('pointermove', describe)
    // The surface can outlive this canvas, so its last tooltip is removed too.
    return () => {
      surface.removeEventListener('pointermove', describe)
      surface.title = ''
    }
  }, [])

  return <canvas ref={canvas} className="pointer-events-none absolute top-0 left-0" style={{ ...size, opacity }} />
}
