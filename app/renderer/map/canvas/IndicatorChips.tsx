// The chips at the border of a map with a centre. Each points to a neighbour out of sight, and a click goes there.

import { ArrowRight } from 'lucide-react'
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Chip } from '../../ui/index.ts'
import { nodesById } from '../../wiki/relationMap.ts'
import { mapTypeLabelKey } from '../mapCategories.ts'
import { edgesByNode } from '../mapTables.ts'
import { indicatorChipWidth, offscreenIndicators } from './model/indicators.ts'
import { sceneNode } from './model/scene.ts'
import { grown, middleOf, type Rect } from './model/view.ts'
import { useMap, useMapState } from './useMap.ts'

const CONTROL_GAP = 4

export function IndicatorChips() {
  const centerId = useMapState((state) => state.inputs.centerId)
  return centerId !== null && <Chips centerId={centerId} />
}

function Chips({ centerId }: { centerId: string }) {
  const { t } = useTranslation('map')
  const { selection } = useMap()
  const view = useMapState((state) => state.view)
  const size = useMapState((state) => state.size)
  const flashing = useMapState((state) => state.flashing)
  const targets = useTargets(centerId)

  const layer = useRef<HTMLDivElement>(null)
  const [controls, setControls] = useState<Rect[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the controls move with the size, and grow with their texts
  useLayoutEffect(() => setControls(controlsBeside(layer.current)), [size, t])

  return (
    <div ref={layer} className="contents">
      {offscreenIndicators(targets, view, size, controls).map(({ id, left, top, width, angle }) => {
        const target = targets.find((other) => other.id === id)
        if (!target) return null
        return (
          <Chip
            key={id}
            aria-label={t('knowledgeMap.locate', { title: target.title })}
            title={target.title}
            data-flashing={flashing.has(target.edgeId) || undefined}
            className="map-chip absolute h-7 justify-center gap-1 bg-paper px-2 text-tiny shadow-menu hover:bg-hover active:bg-press"
            style={{ left, top, width }}
            onClick={() => {
              // The chip is about to disappear, and the map would lose the focus with it.
              layer.current?.parentElement?.focus({ preventScroll: true })
              selection.locate(id, target.point)
            }}
          >
            <ArrowRight className="size-3 text-ink-3" style={{ rotate: `${angle}deg` }} />
            <span className="max-w-30 truncate font-serif text-ink">{target.title}</span>
            <span className="shrink-0 text-ink-3">{target.typeText}</span>
          </Chip>
        )
      })}
    </div>
  )
}

/** Returns the centre, then its direct neighbours, without satellites, since these lie beside their source. */
function useTargets(centerId: string) {
  const { t } = useTranslation('map')
  const scene = useMapState((state) => state.scene)
  const graph = useMapState((state) => state.inputs.graph)
  const named = useMemo(() => {
    const edges = edgesByNode(graph).get(centerId) ?? []
    const neighbours = edges.map(({ id, source, target }) => ({
      id: source === centerId ? target : source,
      edgeId: id,
    }))
    return [{ id: centerId, edgeId: '' }, ...neighbours].flatMap(({ id, edgeId }) => {
      const node = nodesById(graph).get(id)
      if (!node) return []
      const typeText = t(id === centerId ? 'knowledgeMap.thisDoc' : mapTypeLabelKey(node.type))
      return { id, edgeId, title: node.title, typeText, width: indicatorChipWidth(node.title, typeText) }
    })
  }, [graph, centerId, t])
  return useMemo(
    () =>
      named.flatMap((target) => {
        const place = sceneNode(scene, target.id)
        if (!place || (place.parent && target.id !== centerId)) return []
        const region = scene.regions.get(target.id)
        return { ...target, region, point: region ? middleOf(region) : place }
      }),
    [named, scene, centerId],
  )
}

/**
 * Returns the places of the buttons over the map, also of buttons outside this component, if they carry
 * `data-map-control`.
 */
function controlsBeside(layer: Element | null): Rect[] {
  const corner = layer?.parentElement?.getBoundingClientRect() ?? { x: 0, y: 0 }
  return [...document.querySelectorAll('[data-map-control]')].map((control) => {
    const { x, y, width, height } = control.getBoundingClientRect()
    return grown({ x: x - corner.x, y: y - corner.y, width, height }, CONTROL_GAP)
  })
}
