// Computes what is drawn at the mid and near tiers, and how it looks: the part of the scene that is in sight, with the
// current emphasis. The result is plain data, which the components only have to draw.

import { nodesById, type RelationMapEdge, type RelationMapNode } from '../../../wiki/relationMap.ts'
import { classifyMapNodes } from '../../grouping.ts'
import { type Box, MAP_NODE_WIDTH, type Point } from '../../mapBoxes.ts'
import { BACKGROUND_OPACITY, DIMMED_OPACITY, type Emphasis, isBackground, isDimmed } from '../model/emphasis.ts'
import type { MapInputs } from '../model/mapState.ts'
import { glyphCentre, linesAt, type Scene, type SceneLine, type SceneNode, sceneNode } from '../model/scene.ts'
import { crosses, distance, grown, holds, overlaps, type Rect } from '../model/view.ts'
import { MAP_GLYPH_RADII, type MapGrey } from './glyphs.ts'
import { type Label, placeLabels } from './labelPlaces.ts'
import { ellipsizeToWidth, labelTextWidth, labelVisibleAtScale } from './labels.ts'

const CROSS_OPACITY = 0.15
const UNAVAILABLE_OPACITY = 0.55
/** The distance that lines keep from the centre of a glyph, and from a text. */
const GLYPH_CLEARANCE = 12
const TEXT_CLEARANCE = 3
const TITLE_INSET = { x: 16, y: 7 }
const TITLE_HEIGHT = 18

export interface InSight {
  nodes: SceneNode[]
  lines: SceneLine[]
  regions: Array<[string, Box]>
}

export interface NodeLook extends Point {
  node: RelationMapNode
  satellite: boolean
  focused: boolean
  previewed: boolean
  cited: boolean | undefined
  lit: boolean
  opacity: number
  label: string | undefined
  labelSide: Label['side'] | undefined
}

export interface RegionLook {
  key: string
  box: Box
  /** The whole title; `shownTitle` is the part that fits. */
  title: string
  shownTitle: string
  titleBox: Rect
  isMarked: boolean
  opacity: number
}

export interface Stroke {
  /** Identifies the line in the next picture, so that it can fade from its opacity in this one. */
  id?: string
  edge?: RelationMapEdge
  from: Point
  to: Point
  grey: MapGrey
  width: number
  opacity: number
}

/** What is painted on the canvas, in this order: lines, the areas that are erased from them, the satellites' stems. */
export interface LineDrawing {
  lines: readonly Stroke[]
  clearings: readonly Box[]
  /** Triangles between a glyph and its label, in which the end of a line would otherwise show again. */
  wedges: ReadonlyArray<readonly Point[]>
  stems: readonly Stroke[]
}

export interface PictureOptions extends Pick<MapInputs, 'graph' | 'centerId' | 'openRels' | 'citedRels'> {
  emphasis: Emphasis
  selectedId: string | null
  /** The node whose details card is open. It has no label: the card shows its title, and would cover half of it. */
  cardId: string | null
  sharedHoverId: string | null
  /** The scale that decides which labels show, and the factors by which labels and titles are enlarged. */
  scaleForLabels: number
  labelScale: number
  titleScale: number
  unsortedTitle: string
}

export function inSight(scene: Scene, sight: Rect, withSatellites: boolean): InSight {
  // Includes nodes outside whose label could reach into sight.
  const reach = grown(sight, MAP_NODE_WIDTH * 0.75)
  return {
    nodes: scene.nodes.filter(
      (node): node is SceneNode =>
        node !== null && holds(reach, node) && node.type !== 'question' && (withSatellites || !node.parent),
    ),
    lines: scene.lines.filter(
      (line): line is SceneLine =>
        line !== null && (withSatellites || !line.hasSatellite) && crosses(sight, line.from, line.to),
    ),
    regions: [...scene.regions].filter(([, box]) => overlaps(box, sight)),
  }
}

export function pictureOf(scene: Scene, shown: InSight, options: PictureOptions) {
  const { graph, emphasis, labelScale } = options
  const entries = shown.nodes.flatMap((place) => {
    const node = nodesById(graph).get(place.id)
    return node ? { place, node } : []
  })
  const wanted = entries.filter(({ place }) => place.id !== options.cardId && wantsLabel(place, scene, options))
  const labels = placeLabels(wanted, shown.nodes, scene, emphasis, labelScale)
  const nodes = entries.map(({ place, node }) => nodeLook(place, node, labels.get(place.id), options))
  const regions = regionLooks(scene, shown, options)

  const texts = [...[...labels.values()].map(({ box }) => box), ...regions.map(({ titleBox }) => titleBox)]
  const drawing: LineDrawing = {
    lines: shown.lines.map((line) => lineStroke(line, emphasis)),
    clearings: [...shown.nodes.map(glyphClearing), ...texts.map((box) => ({ ...grown(box, TEXT_CLEARANCE), rx: 4 }))],
    wedges: shown.nodes.flatMap((place) => wedgeOf(place, labels.get(place.id))),
    stems: shown.nodes.flatMap((place) => stemOf(place, scene, emphasis) ?? []),
  }
  return { nodes, regions, drawing }
}

function wantsLabel({ id, type, parent }: SceneNode, scene: Scene, options: PictureOptions): boolean {
  const { neighbours, focusScope } = options.emphasis
  return (
    labelVisibleAtScale(type, options.scaleForLabels, parent !== undefined) ||
    Boolean(neighbours?.has(id) || focusScope?.has(id)) ||
    classifyMapNodes(scene.shape).get(id)?.kind === 'unclassified'
  )
}

function nodeLook(
  place: SceneNode,
  node: RelationMapNode,
  label: Label | undefined,
  options: PictureOptions,
): NodeLook {
  const { emphasis, citedRels } = options
  const { id, page } = node
  const ownOpacity = isDimmed(emphasis, id) ? DIMMED_OPACITY : node.available ? 1 : UNAVAILABLE_OPACITY
  return {
    node,
    x: place.x,
    y: place.y,
    satellite: place.parent !== undefined,
    focused: id === options.selectedId,
    previewed: Boolean(page && options.openRels?.has(page.rel)),
    cited: page && id !== options.centerId ? citedRels?.has(page.rel) : undefined,
    lit: id !== emphasis.activeId && Boolean(emphasis.neighbours?.has(id)),
    opacity: ownOpacity * layerOpacity(emphasis, id),
    label: label?.text,
    labelSide: label?.side,
  }
}

function regionLooks(scene: Scene, shown: InSight, options: PictureOptions): RegionLook[] {
  const { graph, emphasis, titleScale } = options
  const activeLines = emphasis.activeId === null ? [] : linesAt(scene, emphasis.activeId)
  const linked = new Set(activeLines.flatMap(({ edge }) => [edge.source, edge.target]))
  return shown.regions.map(([key, box]) => {
    const title = nodesById(graph).get(key)?.title ?? options.unsortedTitle
    const shownTitle = ellipsizeToWidth(title, (box.width - 2 * TITLE_INSET.x) / titleScale)
    const size = { width: labelTextWidth(shownTitle) * titleScale, height: TITLE_HEIGHT * titleScale }
    return {
      key,
      box,
      title,
      shownTitle,
      titleBox: { x: box.x + TITLE_INSET.x, y: box.y + TITLE_INSET.y, ...size },
      isMarked: key === options.selectedId || key === options.sharedHoverId || linked.has(key),
      opacity: layerOpacity(emphasis, key),
    }
  })
}

function lineStroke({ edge, from, to, isCross }: SceneLine, emphasis: Emphasis): Stroke {
  const { id, source, target } = edge
  const layer = Math.min(layerOpacity(emphasis, source), layerOpacity(emphasis, target))
  if (source === emphasis.activeId || target === emphasis.activeId) {
    return { id, edge, from, to, grey: 900, width: 1.25, opacity: layer }
  }
  // A topic has no lines to its members, so the lines between these stay visible while the topic is active.
  const isDim = emphasis.isTopicActive ? isDimmed(emphasis, source) || isDimmed(emphasis, target) : emphasis.isDimming
  const opacity = (isCross ? CROSS_OPACITY : 1) * (isDim ? DIMMED_OPACITY : 1) * layer
  return { id, edge, from, to, grey: isCross ? 700 : 300, width: 1, opacity }
}

/**
 * Returns the line from a source to its satellite. The line starts at the rim of the glyph, through which it would show
 * when dimmed.
 */
function stemOf(place: SceneNode, scene: Scene, emphasis: Emphasis): Stroke | null {
  const source = place.parent ? sceneNode(scene, place.parent) : null
  if (!source) return null
  const [centre, to] = [glyphCentre(source), glyphCentre(place)]
  const part = MAP_GLYPH_RADII.book / distance(centre, to)
  const from = { x: centre.x + (to.x - centre.x) * part, y: centre.y + (to.y - centre.y) * part }
  const opacity = (isDimmed(emphasis, place.id) ? DIMMED_OPACITY : 1) * layerOpacity(emphasis, place.id)
  return { id: place.id, from, to, grey: 300, width: 0.75, opacity }
}

function glyphClearing(place: SceneNode): Box {
  const radius = place.parent ? GLYPH_CLEARANCE / 2 : GLYPH_CLEARANCE
  return { ...grown({ ...glyphCentre(place), width: 0, height: 0 }, radius), rx: radius }
}

function wedgeOf(place: SceneNode, label: Label | undefined): Point[][] {
  if (label?.side !== 'below') return []
  const { x, y, width } = grown(label.box, TEXT_CLEARANCE)
  const base = [x, x + width].map((end) => ({ x: end, y: y + 1 }))
  return [[glyphCentre(place), ...base]]
}

function layerOpacity(emphasis: Emphasis, id: string): number {
  return isBackground(emphasis, id) ? BACKGROUND_OPACITY : 1
}
