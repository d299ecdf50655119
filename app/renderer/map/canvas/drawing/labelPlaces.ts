// Finds a place for each label so that none overlaps another: the less important one moves to another side of its
// glyph, or is hidden until the pointer is on its node.

import type { RelationMapNode } from '../../../wiki/relationMap.ts'
import { mapNodeTier } from '../../mapBoxes.ts'
import { type Emphasis, isBackground, isDimmed } from '../model/emphasis.ts'
import { glyphCentre, type Scene, type SceneNode, sceneNode } from '../model/scene.ts'
import { grown, holds, overlaps, type Rect } from '../model/view.ts'
import { MAP_GLYPH_RADII } from './glyphs.ts'
import { LABEL_FONT_SIZE, LABEL_LINE_HEIGHT, LABEL_WIDTH, labelTextWidth, wrapMapLabel } from './labels.ts'

/** The gaps between the centre of a glyph and its label, for nodes and for satellites; map.css has the same two. */
const LABEL_GAP = 11
const SATELLITE_LABEL_GAP = 7
/** Labels may overlap by this much above and below, since a line's box is higher than its letters. */
const LINE_SLACK = 1.5
/** The gap that two labels side by side need. */
const WORD_GAP = 1.5
const SIDES = ['below', 'above', 'right', 'left'] as const

export interface Label {
  text: string
  side: (typeof SIDES)[number]
  /** The label's box in map coordinates. */
  box: Rect
}

type Wrapped = { text: string; width: number; height: number }

const wrappedTitles = new WeakMap<RelationMapNode, Wrapped>()

export function placeLabels(
  wanted: ReadonlyArray<{ place: SceneNode; node: RelationMapNode }>,
  drawn: readonly SceneNode[],
  scene: Scene,
  emphasis: Emphasis,
  labelScale: number,
): Map<string, Label> {
  const ranked = wanted.map(({ place, node }) => ({ place, node, rank: rankOf(place, emphasis) }))
  const labels = new Map<string, Label>()
  const taken: Rect[] = []
  const coversGlyph = (box: Rect) =>
    drawn.some((place) => holds(grown(box, MAP_GLYPH_RADII[place.type]), glyphCentre(place)))
  for (const { place, node } of ranked.sort((a, b) => a.rank - b.rank)) {
    const wrapped = wrappedTitle(node, place.parent ? 1 : 2)
    for (const side of wrapped.text ? sidesFor(place, scene, emphasis) : []) {
      const box = labelBox(place, side, wrapped.width * labelScale, wrapped.height * labelScale)
      const letters = lettersIn(box)
      // The layout has left room for a label below a large node.
      const mayCoverGlyph = (side === 'below' && mapNodeTier(place.type) < 3) || place.id === emphasis.activeId
      if (taken.some((other) => overlaps(other, letters)) || (!mayCoverGlyph && coversGlyph(letters))) continue
      taken.push(letters)
      labels.set(place.id, { text: wrapped.text, side, box })
      break
    }
  }
  return labels
}

function rankOf({ id, type, parent }: SceneNode, emphasis: Emphasis): number {
  if (id === emphasis.activeId) return 0
  const standing = emphasis.neighbours?.has(id) ? 0 : isBackground(emphasis, id) ? 2 : 1
  return standing * 10 + (parent ? 4 : mapNodeTier(type))
}

/**
 * Satellites are too close together for labels below them, so their labels point away from the source. A dimmed label
 * does not move to another side, since that would attract attention.
 */
function sidesFor(place: SceneNode, scene: Scene, emphasis: Emphasis): ReadonlyArray<Label['side']> {
  const source = place.parent ? sceneNode(scene, place.parent) : null
  if (source) return [place.x > source.x ? 'right' : 'left']
  return isDimmed(emphasis, place.id) ? ['below'] : SIDES
}

function labelBox(place: SceneNode, side: Label['side'], width: number, height: number): Rect {
  const { x, y } = glyphCentre(place)
  const gap = place.parent ? SATELLITE_LABEL_GAP : LABEL_GAP
  return side === 'below' || side === 'above'
    ? { x: x - width / 2, y: side === 'below' ? y + gap : y - gap - height, width, height }
    : { x: side === 'right' ? x + gap : x - gap - width, y: y - height / 2, width, height }
}

function lettersIn({ x, y, width, height }: Rect): Rect {
  return { x: x - WORD_GAP, y: y + LINE_SLACK, width: width + 2 * WORD_GAP, height: height - 2 * LINE_SLACK }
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
