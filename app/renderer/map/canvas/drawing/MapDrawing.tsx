// The map at the mid and near tiers, in three layers ("sheets"): regions, lines, and the nodes in sight. A pan or a
// zoom moves the sheets; their content changes only with `sight` or the emphasis.

import { type CSSProperties, memo, type ReactNode, useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useTranslation, useUiLanguage } from '../../../i18n/index.ts'
import { isLocal, tierOf } from '../model/mapState.ts'
import { UNSORTED_KEY } from '../model/scene.ts'
import type { View } from '../model/view.ts'
import { useEmphasis, useMapState } from '../useMap.ts'
import { legibleLabelScale, SATELLITE_LABEL_SCALE } from './labels.ts'
import { MapLines } from './MapLines.tsx'
import { MapNode } from './MapNode.tsx'
import { inSight, type LineDrawing, pictureOf, type RegionLook } from './picture.ts'

/** Enlarges the regions' titles at the mid tier, where they guide the user but would shrink to 6 px. */
const MID_TITLE_SCALE = 1.6

/**
 * Collects what the picture depends on, narrows the scene to the nodes in sight, and hands the
 * finished elements to Sheets. The view must not be selected whole here, or every frame of a pan
 * would build the picture again.
 */
export function MapDrawing() {
  const { t } = useTranslation('map')
  const language = useUiLanguage()
  const scene = useMapState((state) => state.scene)
  const sight = useMapState((state) => state.sight)
  const isNear = useMapState((state) => tierOf(state) === 'near')
  const emphasis = useEmphasis()
  // The selector builds a new object each time; the shallow comparison returns the old one while
  // its fields are equal, which keeps the memo around `pictureOf` valid. In a local mode,
  // `labelScale` still follows a zoom within the limits of its clamp.
  const options = useMapState(
    useShallow(
      ({ inputs: { graph, centerId, openRels, citedRels, sharedHoverId, mode }, selectedId, detailsId, view }) => ({
        graph,
        centerId,
        openRels,
        citedRels,
        sharedHoverId,
        selectedId,
        cardId: detailsId === selectedId ? detailsId : null,
        // The scale is rounded to the one at which more labels appear, so that a zoom computes no labels again.
        scaleForLabels: view.scale >= SATELLITE_LABEL_SCALE ? SATELLITE_LABEL_SCALE : 1,
        labelScale: isLocal(mode) ? legibleLabelScale(view.scale) : 1,
      }),
    ),
  )

  const titleScale = isNear ? options.labelScale : MID_TITLE_SCALE

  // Memoized apart from the picture, so that a change of selection or emphasis does not search for
  // the nodes in sight again.
  const shown = useMemo(() => inSight(scene, sight, isNear), [scene, sight, isNear])
  const { nodes, regions, drawing } = useMemo(
    () => pictureOf(scene, shown, { ...options, titleScale, emphasis, unsortedTitle: t('knowledgeMap.unsorted') }),
    [scene, shown, options, titleScale, emphasis, t],
  )

  return (
    <Sheets
      drawing={drawing}
      mood={emphasis}
      labelScale={options.labelScale}
      titleScale={titleScale}
      ground={<Regions regions={regions} />}
    >
      {regions.map((region) => (
        <RegionTitle key={region.key} region={region} />
      ))}
      {nodes.map((look) => (
        <MapNode key={look.node.id} {...look} language={language} />
      ))}
    </Sheets>
  )
}

/**
 * A point is scaled first and then moved: 100 on the map, at a scale of 0.5 and an x of 20, lands
 * at 70. A label scale of 1 is written as `none`, so a rule that reads the property must accept
 * that keyword as well as a number.
 */
export function sheetStyle({ x, y, scale }: View, labelScale: number, titleScale: number): CSSProperties {
  return {
    transform: `translate(${x}px, ${y}px) scale(${scale})`,
    '--map-label-scale': labelScale === 1 ? 'none' : labelScale,
    '--map-title-scale': titleScale,
  } as CSSProperties
}

interface SheetsProps {
  ground: ReactNode
  drawing: LineDrawing
  /**
   * Compared by identity in the painter: a new object starts a fade, even if its content is equal.
   */
  mood: unknown
  labelScale: number
  titleScale: number
  children: ReactNode
}

/** The only part that is rendered for every frame of a pan. */
function Sheets({ ground, drawing, mood, labelScale, titleScale, children }: SheetsProps) {
  // The elements in `ground` and `children` were created by MapDrawing and keep their identity
  // when only the view changes, so React skips them here.
  const view = useMapState((state) => state.view)
  // Regions lie lowest, then the lines, then nodes and titles; all three take the same shift and
  // scale, or they would drift apart. There is no wrapper, since MapLines puts its tooltip on the
  // parent of its canvas.
  return (
    <>
      <svg aria-hidden="true" className="absolute inset-0 size-full">
        <g transform={`translate(${view.x} ${view.y}) scale(${view.scale})`}>{ground}</g>
      </svg>
      <MapLines drawing={drawing} view={view} mood={mood} />
      <div className="map-sheet" style={sheetStyle(view, labelScale, titleScale)}>
        {children}
      </div>
    </>
  )
}

const Regions = memo(function Regions({ regions }: { regions: readonly RegionLook[] }) {
  // In a local mode the unsorted region does not react to the pointer, so it counts as not
  // hovered.
  const hovered = useMapState(({ inputs, hoveredRegion }) =>
    isLocal(inputs.mode) && hoveredRegion === UNSORTED_KEY ? null : hoveredRegion,
  )
  return regions.map(({ key, box, isMarked, opacity }) => (
    <rect
      key={key}
      {...box}
      className="map-region"
      data-region={key}
      data-unsorted={key === UNSORTED_KEY || undefined}
      data-state={isMarked ? 'marked' : key === hovered ? 'hovered' : undefined}
      style={{ '--map-ink': opacity } as CSSProperties}
    />
  ))
})

/**
 * The unsorted group is no topic, so its title is plain text. Others are buttons whose visible
 * text may differ from the title; the label and the tooltip carry the full one.
 */
function RegionTitle({ region: { key, title, shownTitle, titleBox, opacity } }: { region: RegionLook }) {
  const { t } = useTranslation('map')
  // In map units, since the sheet around the title applies the view.
  const style = { translate: `${titleBox.x}px ${titleBox.y}px`, opacity }
  if (key === UNSORTED_KEY) {
    return (
      <span className="map-title" data-unsorted style={style}>
        {title}
      </span>
    )
  }
  const name = t('knowledgeMap.topicLabel', { title })
  return (
    <button type="button" className="map-title" data-region-title={key} aria-label={name} title={name} style={style}>
      {shownTitle}
    </button>
  )
}
