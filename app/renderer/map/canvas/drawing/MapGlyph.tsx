// The glyph of each kind of node, as drawn on the map, in its legend and in the type filter.

import { useTranslation } from '../../../i18n/index.ts'
import { cn } from '../../../ui/index.ts'
import type { MapNodeType } from '../../../wiki/relationMap.ts'
import { MAP_GLYPH_RADII, MAP_GREYS, MAP_PAPER, MAP_TYPE_PAINTS, type Paint } from './glyphs.ts'

/**
 * Reaches 9 units from the centre on each side, enough for the largest glyph, a book with a radius
 * of 8.
 */
const SWATCH_BOX = '-9 -9 18 18'
/**
 * Each key is also the end of a translation key, `legend.` plus the key, so renaming one needs a
 * matching text.
 */
const LEGEND = [
  { key: 'book', types: ['book'] },
  { key: 'summaryExcerpt', types: ['output', 'excerpt'] },
  { key: 'conceptEntity', types: ['concept', 'entity'] },
] as const

/** Draws the glyph centred on the origin. */
export function MapGlyph({ type, paint }: { type: MapNodeType; paint: Paint }) {
  const radius = MAP_GLYPH_RADII[type]
  // The corners lie further out than the radius so that the sides of the diamond are one radius
  // from the centre: 5 gives corners at about 7.07.
  const tip = radius * Math.SQRT2
  if (type === 'output')
    return <rect x={-radius} y={-radius} width={2 * radius} height={2 * radius} rx={3} {...paint} />
  if (type === 'entity') return <polygon points={`0,${-tip} ${tip},0 0,${tip} ${-tip},0`} {...paint} />
  // The remaining kinds are circles that differ only in radius and paint.
  return <circle r={radius} {...paint} />
}

export function MapLegend({ className }: { className?: string }) {
  const { t } = useTranslation('map')
  return (
    <ul aria-label={t('legend.label')} className={cn('map-legend flex flex-wrap gap-x-3.5 gap-y-1', className)}>
      {LEGEND.map(({ key, types }) => (
        <li key={key} className="flex items-center">
          {types.map((type) => (
            <Swatch key={type} type={type} paint={MAP_TYPE_PAINTS[type]} className="h-2.5 w-3" />
          ))}
          <span className="ml-1">{t(`legend.${key}`)}</span>
        </li>
      ))}
    </ul>
  )
}

export function TypeFilterSwatch({ type, on }: { type: MapNodeType; on: boolean }) {
  const paint = MAP_TYPE_PAINTS[type]
  const fill = paint.fill === MAP_PAPER ? MAP_PAPER : MAP_GREYS[300]
  // Switched off, a glyph keeps its form: a hollow one stays hollow with a paler outline, and a
  // filled one turns pale. The stroke is replaced only where there is one, so a book gains no
  // outline.
  const faded = { ...paint, fill, ...(paint.stroke && { stroke: MAP_GREYS[300] }) }
  return (
    <span className="grid size-4 place-items-center">
      <Swatch type={type} paint={on ? paint : faded} className="size-2.5" />
    </span>
  )
}

function Swatch({ type, paint, className }: { type: MapNodeType; paint: Paint; className: string }) {
  return (
    <svg aria-hidden="true" viewBox={SWATCH_BOX} className={cn('overflow-visible', className)}>
      <MapGlyph type={type} paint={paint} />
    </svg>
  )
}
