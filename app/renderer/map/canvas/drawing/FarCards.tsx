// The far tier: a card for each topic with a dot for its first members, and faint lines between linked topics. Only
// the rows in sight are elements.

import { type CSSProperties, memo, useMemo } from 'react'
import { useTranslation } from '../../../i18n/index.ts'
import { nodesById } from '../../../wiki/relationMap.ts'
import { BACKGROUND_OPACITY, isBackground } from '../model/emphasis.ts'
import { CARD_HEIGHT, CARD_WIDTH, cardCell, cardLinks, cardMembers, farCards, farGridLayout } from '../model/farGrid.ts'
import { UNSORTED_KEY } from '../model/scene.ts'
import { crosses, FIT_MARGIN, grown, overlaps, roomAboveLegend, shownRect } from '../model/view.ts'
import { useEmphasis, useMapState } from '../useMap.ts'
import { MAP_GREYS } from './glyphs.ts'
import { ellipsizeToWidth, legibleLabelScale } from './labels.ts'
import { sheetStyle } from './MapDrawing.tsx'
import { MapLines } from './MapLines.tsx'
import type { LineDrawing } from './picture.ts'

/**
 * FarCard divides this by the label scale, so an enlarged title keeps fewer characters: the limit
 * is 160 at a scale of 1 and 128 at 1.25.
 */
const TITLE_WIDTH = 160
const LINK = { grey: 500, opacity: 1 } as const
/** The opacity of the whole canvas: many links share the narrow gaps, and single faint lines would add up to black. */
const LINKS_OPACITY = 0.18

/**
 * Turns the scene into cards, the cards into a grid, and all three into links, each step memoized
 * on the earlier ones. Scrolling changes only `offset`, so it repeats just the last step, which
 * picks what is in sight.
 */
export function FarCards() {
  const scene = useMapState((state) => state.scene)
  const size = useMapState((state) => state.size)
  const offset = useMapState((state) => state.gridOffset)
  const emphasis = useEmphasis()

  const cards = useMemo(() => farCards(scene), [scene])
  const grid = useMemo(() => farGridLayout(cards.length, roomAboveLegend(size)), [cards, size])
  // Taken out of the grid so that a resize that keeps the number of columns does not compute the
  // links again.
  const { columns } = grid
  const links = useMemo(() => cardLinks(scene, cards, columns), [scene, cards, columns])

  const { view, shown, drawing } = useMemo(() => {
    // The cap stops the grid at its end: with a `maxOffset` of 300, a stored offset of 500 moves
    // it up by 300.
    const view = { ...grid.view, y: grid.view.y - Math.min(offset, grid.maxOffset) }
    const rect = shownRect(view, size)
    // Includes one more row on either side, so that the Tab key can reach it.
    const shown = cards
      .map((key, place) => ({ key, cell: cardCell(place, grid.columns) }))
      .filter(({ cell }) => overlaps(cell, grown(rect, 1.5 * CARD_HEIGHT)))
    // The painter's transform multiplies widths by the scale, so 1 / scale keeps a line one pixel
    // wide while the map is shrunk: at 0.5 it is 2 units wide. The clearings erase the lines under
    // the cards, and their radius must match that of the card's rectangle.
    const drawing: LineDrawing = {
      lines: links.flatMap((link) =>
        crosses(rect, link.from, link.to) ? { ...link, ...LINK, width: 1 / view.scale } : [],
      ),
      clearings: shown.map(({ cell }) => ({ ...cell, rx: 10 })),
      wedges: [],
      stems: [],
    }
    return { view, shown, drawing }
  }, [grid, offset, size, cards, links])

  const labelScale = legibleLabelScale(view.scale)
  return (
    // The cards' area ends above the legend, which would otherwise cover some of them.
    <div
      className="absolute inset-x-0 top-0 overflow-clip"
      style={{ height: roomAboveLegend(size).height - FIT_MARGIN / 2 }}
    >
      <MapLines drawing={drawing} view={view} mood={null} opacity={LINKS_OPACITY} />
      <div className="map-sheet" style={sheetStyle(view, 1, labelScale)}>
        {shown.map(({ key, cell }) => (
          <FarCard
            key={key}
            regionKey={key}
            x={cell.x}
            y={cell.y}
            labelScale={labelScale}
            isFocused={key === emphasis.focusedRegion}
            opacity={isBackground(emphasis, key) ? BACKGROUND_OPACITY : 1}
          />
        ))}
      </div>
    </div>
  )
}

/**
 * Holds only strings, numbers and booleans, so that `memo` can skip a card whose values are equal.
 * `x` and `y` are places in the grid, not on the screen, and stay the same while it scrolls.
 */
interface FarCardProps {
  regionKey: string
  x: number
  y: number
  labelScale: number
  isFocused: boolean
  opacity: number
}

const FarCard = memo(function FarCard({ regionKey, x, y, labelScale, isFocused, opacity }: FarCardProps) {
  const { t } = useTranslation('map')
  const scene = useMapState((state) => state.scene)
  const graph = useMapState((state) => state.inputs.graph)
  // Selects a boolean for this card alone: when the pointer moves to another card, only those
  // whose answer changes are rendered.
  const isHovered = useMapState((state) => state.hoveredRegion === regionKey)
  const members = useMemo(() => cardMembers(scene, graph, regionKey), [scene, graph, regionKey])
  // React would write false as the text "false", which a selector for the bare attribute matches;
  // undefined leaves the attribute out.
  const isUnsorted = regionKey === UNSORTED_KEY || undefined
  const title = nodesById(graph).get(regionKey)?.title ?? t('knowledgeMap.unsorted')
  const name = isUnsorted ? title : t('knowledgeMap.topicLabel', { title })
  // The dots start at 16 and stand 12 apart, so the fifth is at 64. A focused card stays marked
  // while it is hovered.
  return (
    <button
      type="button"
      className="map-card"
      aria-label={name}
      title={name}
      data-card={regionKey}
      style={{ left: x, top: y, '--map-card-ink': opacity } as CSSProperties}
    >
      <svg aria-hidden="true" width={CARD_WIDTH} height={CARD_HEIGHT}>
        <rect
          x={0.5}
          y={0.5}
          width={CARD_WIDTH - 1}
          height={CARD_HEIGHT - 1}
          rx={10}
          className="map-region"
          data-unsorted={isUnsorted}
          data-state={isFocused ? 'marked' : isHovered ? 'hovered' : undefined}
        />
        {members.map(({ id, type }, place) => (
          <circle
            key={id}
            cx={16 + 12 * place}
            cy={58}
            r={type === 'book' ? 4 : 2.5}
            fill={MAP_GREYS[type === 'book' ? 900 : 400]}
          />
        ))}
      </svg>
      <span className="map-title" data-unsorted={isUnsorted}>
        {ellipsizeToWidth(title, TITLE_WIDTH / labelScale)}
      </span>
    </button>
  )
})
