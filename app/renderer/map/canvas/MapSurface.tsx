// The dotted background of the map. It reports its size, and passes the events of the pointer, the wheel and the keys
// to the map's gestures, also for everything drawn on it.

import { useLayoutEffect, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import type { Point } from '../mapBoxes.ts'
import { FarCards } from './drawing/FarCards.tsx'
import { MapDrawing } from './drawing/MapDrawing.tsx'
import type { MapTarget } from './model/gestures.ts'
import type { MapController } from './model/mapController.ts'
import { isOutputEmpty, tierOf } from './model/mapState.ts'
import { useMap, useMapState } from './useMap.ts'

const TARGET_ATTRIBUTES = [
  ['node', 'data-node-id'],
  ['title', 'data-region-title'],
  ['card', 'data-card'],
  ['region', 'data-region'],
] as const
const FOCUS_MARGIN_PX = 16

export function MapSurface() {
  const { t } = useTranslation('map')
  const controller = useMap()
  const surface = useRef<HTMLDivElement>(null)
  const tier = useMapState((state) => (state.isFitted && !isOutputEmpty(state.inputs) ? tierOf(state) : null))

  useLayoutEffect(() => (surface.current ? measure(surface.current, controller) : undefined), [controller])
  useLayoutEffect(() => (surface.current ? listen(surface.current, controller) : undefined), [controller])

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      ref={surface}
      role="group"
      aria-label={t('knowledgeMap.canvasLabel')}
      data-tier={tier}
      className="map-surface absolute inset-0"
    >
      {tier !== null && (tier === 'far' ? <FarCards /> : <MapDrawing />)}
    </div>
  )
}

function measure(surface: HTMLElement, { camera }: MapController): () => void {
  const report = () => camera.resize({ width: surface.clientWidth, height: surface.clientHeight })
  const observer = new ResizeObserver(report)
  observer.observe(surface)
  report()
  return () => {
    observer.disconnect()
    camera.resize(null)
  }
}

/** Uses its own listeners: React's wheel handler is passive and cannot prevent the page from scrolling or zooming. */
function listen(surface: HTMLElement, controller: MapController): () => void {
  const { gestures } = controller
  const ending = new AbortController()
  const { signal } = ending
  function on<Type extends keyof HTMLElementEventMap>(type: Type, handle: (event: HTMLElementEventMap[Type]) => void) {
    surface.addEventListener(type, handle, { signal, passive: false })
  }
  function pointOf({ clientX, clientY }: MouseEvent): Point {
    const { x, y } = surface.getBoundingClientRect()
    return { x: clientX - x, y: clientY - y }
  }
  const pressed = new Set<number>()

  on('wheel', (event) => {
    event.preventDefault()
    gestures.wheel(pointOf(event), event.deltaY, event.ctrlKey)
  })
  on('pointerdown', (event) => {
    if (event.button !== 0) return
    release(event)
    pressed.add(event.pointerId)
    gestures.press(event.pointerId, pointOf(event), targetOf(event))
  })
  on('pointerover', (event) => gestures.hover(targetOf(event)))
  on('pointerleave', () => gestures.hover(null))
  on('click', (event) => gestures.click(targetOf(event), { isByKey: event.detail === 0 }))
  on('dblclick', (event) => gestures.doubleClick(targetOf(event)))
  on('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') event.stopPropagation()
  })
  on('focusin', ({ target }) => {
    if (target instanceof Element && target.matches(':focus-visible')) bringIntoView(target, surface, controller)
  })

  // The pointer is followed on the window rather than captured: a captured pointer takes the click from the node.
  function follow(event: PointerEvent): void {
    // Without a pressed button this is no drag. The release may have been missed; the next press then ends the gesture.
    if (!pressed.has(event.pointerId) || event.buttons === 0) return
    if (gestures.move(event.pointerId, pointOf(event))) surface.toggleAttribute('data-moving', true)
  }
  function release(event: PointerEvent): void {
    if (!pressed.delete(event.pointerId)) return
    surface.removeAttribute('data-moving')
    gestures.release(event.pointerId)
    gestures.hover(event.pointerType === 'mouse' && surface.contains(event.target as Node) ? targetOf(event) : null)
  }
  window.addEventListener('pointermove', follow, { signal })
  window.addEventListener('pointerup', release, { signal, capture: true })
  window.addEventListener('pointercancel', release, { signal, capture: true })

  return () => {
    ending.abort()
    gestures.cancel()
    gestures.hover(null)
  }
}

function targetOf({ target }: Event): MapTarget {
  for (const [kind, attribute] of TARGET_ATTRIBUTES) {
    const id = (target as Element).closest(`[${attribute}]`)?.getAttribute(attribute)
    if (id) return { kind, id }
  }
  return null
}

/** The Tab key can focus elements that are drawn just outside the visible part. */
function bringIntoView(element: Element, surface: Element, { store, camera, gestures }: MapController): void {
  // The cards of the far tier have an area of their own, which is smaller than the surface.
  const area = element.closest('.map-sheet')?.parentElement ?? surface
  const [inner, outer] = [element.getBoundingClientRect(), area.getBoundingClientRect()]
  function shift(before: number, after: number): number {
    if (before > 0) return before + FOCUS_MARGIN_PX
    return after > 0 ? -after - FOCUS_MARGIN_PX : 0
  }
  const dx = shift(outer.left - inner.left, inner.right - outer.right)
  const dy = shift(outer.top - inner.top, inner.bottom - outer.bottom)
  if (dx === 0 && dy === 0) return
  if (tierOf(store.getState()) === 'far') gestures.scrollCards(-dy)
  else camera.pan(dx, dy)
}
