// Which labels are printed, and where. As in an atlas, no label is printed over another: the weightier one stays.

import type { RelationMapNode } from '../../../wiki/relationMap.ts'
import { mapNodeTier } from '../../mapBoxes.ts'
import { type Emphasis, isBackground } from '../model/emphasis.ts'
import { GLYPH_LIFT, type Scene, type SceneNode, sceneNode } from '../model/scene.ts'
import { grown, overlaps, type Rect } from '../model/view.ts'
import { LABEL_FONT_SIZE, LABEL_LINE_HEIGHT, LABEL_WIDTH, labelTextWidth, wrapMapLabel } from './labels.ts'

/** From a node's position down to its label, and from a satellite's glyph across to its own. */
const LABEL_DROP = 3
const SATELLITE_LABEL_GAP = 7
/** A line's box is higher than its letters, so two boxes may overlap by twice this. */
const LINE_SLACK = 1.5

export interface Label {
  text: string
  /** Satellites stand too close for labels below them: theirs point away from their source, on one line. */
  side: 'below' | 'left' | 'right'
  /** In map coordinates. */
  box: Rect
}

type Wrapped = { text: string; width: number; height: number }

const wrappedTitles = new WeakMap<RelationMapNode, Wrapped>()

export function placeLabels(
  wanted: ReadonlyArray<{ place: SceneNode; node: RelationMapNode }>,
  scene: Scene,
  emphasis: Emphasis,
  labelScale: number,
): Map<string, Label> {
  const ranked = wanted.map((entry) => ({ ...entry, rank: rankOf(entry.place, emphasis) }))
  const labels = new Map<string, Label>()
  const taken: Rect[] = []
  for (const { place, node } of ranked.sort((a, b) => a.rank - b.rank)) {
    const label = labelOf(place, wrappedTitle(node, place.parent ? 1 : 2), scene, labelScale)
    const letters = grown(label.box, -LINE_SLACK * labelScale)
    if (label.text === '' || taken.some((other) => overlaps(other, letters))) continue
    taken.push(letters)
    labels.set(place.id, label)
  }
  return labels
}

function rankOf({ id, type, parent }: SceneNode, emphasis: Emphasis): number {
  if (id === emphasis.activeId) return 0
  const standing = emphasis.neighbours?.has(id) ? 0 : isBackground(emphasis, id) ? 2 : 1
  return standing * 10 + (parent ? 4 : mapNodeTier(type))
}

function labelOf(place: SceneNode, wrapped: Wrapped, scene: Scene, labelScale: number): Label {
  const { text } = wrapped
  const [width, height] = [wrapped.width * labelScale, wrapped.height * labelScale]
  const source = place.parent ? sceneNode(scene, place.parent) : null
  if (!source) return { text, side: 'below', box: { x: place.x - width / 2, y: place.y + LABEL_DROP, width, height } }
  const side = place.x > source.x ? 'right' : 'left'
  const x = side === 'right' ? place.x + SATELLITE_LABEL_GAP : place.x - SATELLITE_LABEL_GAP - width
  return { text, side, box: { x, y: place.y - GLYPH_LIFT - height / 2, width, height } }
}

function wrappedTitle(node: RelationMapNode, maxLines: number): Wrapped {
  let wrapped = wrappedTitles.get(node)
  if (!wrapped) {
    const lines = wrapMapLabel(node.title, LABEL_WIDTH, maxLines)
    const width = Math.max(0, ...lines.map((line) => labelTextWidth(line, LABEL_FONT_SIZE)))
    wrapped = { text: lines.join('\n'), width, height: lines.length * LABEL_LINE_HEIGHT }
    wrappedTitles.set(node, wrapped)
  }
  return wrapped
}
