/*
 * Checks the placement arithmetic of the map against literal coordinates: fitting a view, finding
 * border points, clipping lines, and placing chips and the details card. Most cases pass plain
 * points and rectangles; only those of the details card take a scene from `testCanvas`.
 */
import { describe, expect, test } from 'vitest'
import { GREEN, LAKES, testCanvas } from '../../testing/testCanvas.ts'
import { detailsCardPlace } from './detailsPlace.ts'
import { offscreenIndicators } from './indicators.ts'
import { crosses, fitViewToNodes, nearestBoundaryPoint } from './view.ts'

const CANVAS = { width: 800, height: 480 }
/**
 * With this view, map and screen coordinates are the same, so the expected numbers can be compared
 * directly with the inputs.
 */
const PLAIN = { scale: 1, x: 0, y: 0 }
const RECT = { x: 0, y: 0, width: 100, height: 60 }
const at = (x: number, y: number) => ({ x, y })

test('fitting the view centres the nodes, keeps a margin, never enlarges, and respects a given centre', () => {
  const wide = [at(0, 0), at(1408, 0)]
  expect(fitViewToNodes([at(0, 0)], CANVAS)).toEqual({ scale: 1, x: 400, y: 240 })
  // 1408 × 0.5 = 704, which leaves 48 px on either side of the 800.
  expect(fitViewToNodes(wide, CANVAS)).toEqual({ scale: 0.5, x: 48, y: 240 })
  // The given scale wins over the 0.5 that would show both nodes, so the second one lands at 1408
  // × 0.75 + 400 = 1456, outside the canvas.
  expect(fitViewToNodes(wide, CANVAS, at(0, 0), 0.75)).toEqual({ scale: 0.75, x: 400, y: 240 })
  expect([fitViewToNodes([], CANVAS), fitViewToNodes(wide, { width: 40, height: 480 })]).toEqual([null, null])
})

test.each([
  ['beside', at(150, 20), at(100, 20)],
  ['beyond a corner', at(-5, 90), at(0, 60)],
  ['inside', at(50, 50), at(50, 60)],
  ['as near to the left as to the top', at(10, 10), at(0, 10)],
])('the nearest point of a border is found from %s', (_name, point, expected) => {
  expect(nearestBoundaryPoint(point, RECT)).toEqual(expected)
})

// The line past the corner is at y ≈ -38 when it reaches x = 100, so it misses, although its
// bounding box overlaps the rectangle.
test.each([
  ['with both ends outside', at(-500, -470), at(500, 530), true],
  ['wholly inside', at(10, 10), at(20, 20), true],
  ['past a corner', at(90, -50), at(150, 20), false],
  ['that stops short', at(-50, 30), at(-1, 30), false],
])('only a line that passes through the view is drawn: a line %s', (_name, from, to, expected) => {
  expect(crosses(RECT, from, to)).toBe(expected)
})

describe('chips for neighbours out of sight', () => {
  const chipsFor = (points: Array<{ x: number; y: number }>, controls = [RECT]) =>
    offscreenIndicators(
      points.map((point, place) => ({ id: String(place), point, width: 100 })),
      PLAIN,
      CANVAS,
      controls,
    )

  test('a chip lies where the line to its target leaves the canvas', () => {
    // Chips come nearest first, and the third target has none because it is in sight. The top chip
    // is centred on its target: 400 - 100 / 2 = 350.
    expect(chipsFor([at(2000, 240), at(400, -1000), at(100, 12)])).toEqual([
      { id: '1', left: 350, top: 10, width: 100, edge: 'top', angle: -90 },
      { id: '0', left: 690, top: 226, width: 100, edge: 'right', angle: 0 },
    ])
  })

  test('the five nearest neighbours have chips, which overlap neither each other nor the controls', () => {
    const chips = chipsFor([6, 5, 4, 3, 2, 1].map((far) => at(far * 1000, 240)))
    // The nearest chip keeps the ideal place and the others move down in steps of 32; the sixth,
    // farthest target gets none.
    expect(chips.map(({ id, top }) => `${id}:${top}`)).toEqual(['5:226', '4:258', '3:290', '2:322', '1:354'])
    expect(chipsFor([at(400, 900)], [{ x: 340, y: 440, width: 120, height: 28 }])[0]?.left).toBe(478)
    // Beside this control only 50 px remain at each end, too little for a chip 100 wide, so it
    // moves up instead of sideways.
    expect(chipsFor([at(400, 900)], [{ x: 50, y: 440, width: 700, height: 28 }])[0]).toMatchObject({
      left: 350,
      top: 406,
    })
  })

  test('a chip covers no neighbour in sight while there is room', () => {
    expect(chipsFor([at(700, 240), at(700, 300), at(2000, 240)])[0]?.top).toBe(354)
  })

  test('a topic that is partly in sight has no chip', () => {
    const topic = (x: number) => ({ id: 't', point: at(x + 500, 240), region: { ...RECT, x, width: 1000 }, width: 80 })
    // The topic's point is outside in both cases. What counts is whether its region, starting at
    // 790 or 810, reaches into the 800 px.
    expect([790, 810].map((x) => offscreenIndicators([topic(x)], PLAIN, CANVAS).length)).toEqual([0, 1])
  })
})

// Green lies at (300, 100), so the card starts at 300 + 18 and 100 - 16. Shifted by 400, it would
// end at 700 + 18 + 236 = 954, so it flips to 700 - 18 - 236 = 446.
test.each([
  ['to the right of its node', GREEN, PLAIN, at(318, 84)],
  ['to the left near the right edge', GREEN, { ...PLAIN, x: 400 }, at(446, 84)],
  ['above near the bottom', GREEN, { ...PLAIN, y: 350 }, at(318, 346)],
  ['inside the canvas when its node has left it', GREEN, { ...PLAIN, x: -900, y: -900 }, at(8, 8)],
  ['at the title of a topic', LAKES, PLAIN, at(70, 42)],
])('the details card is placed %s', (_name, id, view, expected) => {
  expect(detailsCardPlace(testCanvas().state().scene, id, view, CANVAS, 120)).toEqual(expected)
})

test('the details card is placed below a node without room on either side', () => {
  const place = detailsCardPlace(
    testCanvas().state().scene,
    GREEN,
    { ...PLAIN, x: -100 },
    { ...CANVAS, width: 400 },
    120,
  )
  // Green is at x = 200 here: the right side would end at 454 and the left would start at -54. The
  // card is therefore centred, 200 - 118 = 82, and starts 12 below the node.
  expect(place).toEqual(at(82, 112))
})
