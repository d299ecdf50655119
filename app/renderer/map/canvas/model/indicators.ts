// Places the chips at the border of the canvas that point to neighbours of the centre outside it.

import { MAP_NODE_HEIGHT, MAP_NODE_WIDTH, type Point, type Size } from '../../mapBoxes.ts'
import { clamp, distance, grown, holds, middleOf, overlaps, type Rect, toScreen, type View } from './view.ts'

const CHIP_HEIGHT = 28
const MAX_CHIPS = 5
const BORDER_GAP = 10
const ON_SCREEN_INSET = 12
const SLIDE_STEP = 32
const ROW_STEP = 36
const MAX_TITLE_WIDTH = 120
const FIRST_WIDE_CHARACTER = 0x2e80

export interface IndicatorTarget {
  id: string
  point: Point
  /** Set for a topic, which is in sight when any part of its region is. */
  region?: Rect | undefined
  width: number
}

export interface IndicatorChip {
  id: string
  left: number
  top: number
  width: number
  edge: 'left' | 'right' | 'top' | 'bottom'
  /** The direction of the target in degrees; 0 points to the right. */
  angle: number
}

export function indicatorChipWidth(title: string, typeText: string): number {
  const widthOf = (text: string) =>
    [...text].reduce((sum, character) => sum + ((character.codePointAt(0) ?? 0) >= FIRST_WIDE_CHARACTER ? 12 : 7), 0)
  return 40 + Math.min(MAX_TITLE_WIDTH, widthOf(title)) + widthOf(typeText)
}

/** Returns chips for the nearest targets out of sight. If possible, they cover neither `controls` nor other targets. */
export function offscreenIndicators(
  targets: readonly IndicatorTarget[],
  view: View,
  size: Size,
  controls: readonly Rect[] = [],
): IndicatorChip[] {
  if (Math.min(size.width, size.height) <= 2 * BORDER_GAP + CHIP_HEIGHT) return []
  const [canvas, middle] = [{ x: 0, y: 0, ...size }, middleOf(size)]
  function isOnScreen({ point, region }: IndicatorTarget): boolean {
    if (!region) return holds(grown(canvas, -ON_SCREEN_INSET), toScreen(point, view))
    const { scale } = view
    return overlaps(canvas, { ...toScreen(region, view), width: region.width * scale, height: region.height * scale })
  }
  const nearest = targets
    .filter((target) => !isOnScreen(target))
    .map((target) => ({ ...target, point: toScreen(target.point, view) }))
    .sort((a, b) => distance(a.point, middle) - distance(b.point, middle))
    .slice(0, MAX_CHIPS)
  if (nearest.length === 0) return []

  const nodesInSight = targets
    .filter((target) => !target.region && isOnScreen(target))
    .map(({ point }) => nodeBoxOnScreen(point, view))
  const chips: IndicatorChip[] = []
  for (const target of nearest) {
    const taken = [...controls, ...chips.map(rectOf)]
    const chip = chipTowards(target, size)
    const free = placesFor(chip, size).filter(isClearOf(taken))
    chips.push(free.find(isClearOf(nodesInSight)) ?? free[0] ?? chip)
  }
  return chips
}

/** Places the chip where the line from the middle of the canvas to the target leaves the canvas. */
function chipTowards({ id, point, width: wanted }: IndicatorTarget, size: Size): IndicatorChip {
  const middle = middleOf(size)
  const [dx, dy] = [point.x - middle.x, point.y - middle.y]
  const [toSide, toEnd] = [(middle.x - BORDER_GAP) / Math.abs(dx), (middle.y - BORDER_GAP) / Math.abs(dy)]
  const reach = Math.min(toSide, toEnd)
  const width = Math.min(wanted, size.width - 2 * BORDER_GAP)
  return {
    id,
    left: clamp(middle.x + dx * reach - width / 2, BORDER_GAP, size.width - BORDER_GAP - width),
    top: clamp(middle.y + dy * reach - CHIP_HEIGHT / 2, BORDER_GAP, size.height - BORDER_GAP - CHIP_HEIGHT),
    width,
    edge: toSide <= toEnd ? (dx > 0 ? 'right' : 'left') : dy > 0 ? 'bottom' : 'top',
    angle: (Math.atan2(dy, dx) * 180) / Math.PI,
  }
}

/** Adds places in two rows further in at the top and bottom, since the edge of a narrow canvas is soon full. */
function placesFor(chip: IndicatorChip, size: Size): IndicatorChip[] {
  const inwards = { top: 1, bottom: -1, left: 0, right: 0 }[chip.edge] * ROW_STEP
  const rows = inwards === 0 ? [0] : [0, 1, 2]
  return rows.flatMap((row) => placesAlongEdge({ ...chip, top: chip.top + row * inwards }, size))
}

/** Returns the chip's own place, then the places further down or right, then those further up or left. */
function placesAlongEdge(chip: IndicatorChip, size: Size): IndicatorChip[] {
  const isAtSide = chip.edge === 'left' || chip.edge === 'right'
  const axis = isAtSide ? 'top' : 'left'
  const last = (isAtSide ? size.height - CHIP_HEIGHT : size.width - chip.width) - BORDER_GAP
  const places = [chip]
  for (const step of [SLIDE_STEP, -SLIDE_STEP]) {
    for (let at = chip[axis] + step; at >= BORDER_GAP && at <= last; at += step) places.push({ ...chip, [axis]: at })
  }
  return places
}

function isClearOf(rects: readonly Rect[]) {
  return (chip: IndicatorChip) => !rects.some((rect) => overlaps(rect, rectOf(chip)))
}

function nodeBoxOnScreen({ x, y }: Point, view: View): Rect {
  const corner = toScreen({ x: x - MAP_NODE_WIDTH / 2, y: y - MAP_NODE_HEIGHT / 2 }, view)
  return { ...corner, width: MAP_NODE_WIDTH * view.scale, height: MAP_NODE_HEIGHT * view.scale }
}

function rectOf({ left, top, width }: IndicatorChip): Rect {
  return { x: left, y: top, width, height: CHIP_HEIGHT }
}
