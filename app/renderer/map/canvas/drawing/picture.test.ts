/*
 * Checks what the picture functions would draw, as plain data, without painting anything. Each
 * test builds a canvas, changes it through its camera, selection or gestures, and takes a new
 * digest with `picture`, which reads the state at that moment and feeds it through `inSight`,
 * `emphasisOf` and `pictureOf`. A digest does not follow later changes, so it has to be taken
 * again after each step.
 */
import { expect, test } from 'vitest'
import { CANVAS_PAGES, GREEN, LAKES, LOOSE, MUD, SHORE, testCanvas, WALDEN } from '../../testing/testCanvas.ts'
import { testMap } from '../../testing/testMap.ts'
import { emphasisOf } from '../model/emphasis.ts'
import { activeIdOf, focusedRegionOf, tierOf } from '../model/mapState.ts'
import { UNSORTED_KEY } from '../model/scene.ts'
import { MAP_GREYS, MAP_PAPER, nodePaint } from './glyphs.ts'
import { inSight, pictureOf } from './picture.ts'

/**
 * Drops everything up to the last colon or slash, and the extension: `page:excerpts/Passage 49.md`
 * becomes `Passage 49`. The default covers strokes without an edge.
 */
const nameOf = (id = '') => id.replace(/.*[:/]|\.md/g, '')

function picture(canvas: ReturnType<typeof testCanvas>) {
  const state = canvas.state()
  const { scene, inputs, selectedId, view } = state
  const { nodes, regions, drawing } = pictureOf(scene, inSight(scene, state.sight, tierOf(state) === 'near'), {
    ...inputs,
    selectedId,
    cardId: null,
    unsortedTitle: 'Unsorted',
    scaleForLabels: view.scale,
    labelScale: 1,
    titleScale: 1,
    emphasis: emphasisOf(scene.shape, activeIdOf(state), focusedRegionOf(state), inputs.emphasis),
  })
  // Rounding hides floating-point noise in multiplied opacities, so that 0.15 × 0.28 can be
  // compared as 0.042.
  const lines = drawing.lines.map(({ edge, grey, opacity }) => [
    `${nameOf(edge?.source)}-${nameOf(edge?.target)}`,
    `${grey} ${Number(opacity.toFixed(3))}`,
  ])
  return {
    nodes,
    stems: drawing.stems.length,
    lines: Object.fromEntries(lines),
    labelled: nodes.flatMap(({ node, label }) => (label ? nameOf(node.id) : [])).sort(),
    faint: Object.fromEntries(nodes.flatMap(({ node, opacity }) => (opacity < 1 ? [[nameOf(node.id), opacity]] : []))),
    regions: regions.map(({ title, isMarked, opacity }) => `${title}${isMarked ? ' marked' : ''} ${opacity}`),
  }
}

test('sources, summaries and unsorted pages have labels; those of excerpts appear when the user zooms in', () => {
  const canvas = testCanvas()
  expect(picture(canvas)).toMatchObject({ labelled: ['Green', 'Loose', 'moon', 'walden'], stems: 1 })
  expect(picture(canvas).lines).toEqual({
    'Mud-Green': '300 1',
    'Quotes-Green': '300 1',
    'moon-Green': '700 0.15',
    'Shore-Lakes': '700 0.15',
  })
  canvas.camera.jump({ scale: 1.3, x: 0, y: 0 })
  expect(picture(canvas).labelled).toContain('Quotes')
  canvas.camera.jump({ scale: 0.6, x: 0, y: 0 })
  const mid = picture(canvas)
  // Below the near tier, `inSight` leaves out satellites, and with them their stems and the lines
  // that end at them.
  expect([mid.nodes.length, mid.stems, mid.lines['Quotes-Green']]).toEqual([6, 0, undefined])
})

test('only the nodes in sight are drawn, and the lines that pass through', () => {
  const canvas = testCanvas()
  canvas.camera.resize({ width: 60, height: 60 })
  // At scale 3 the view starts at map x 1320 / 3 = 440 and y 250 / 3 ≈ 83. A line counts as in
  // sight when its segment crosses that area, even if both its nodes are outside.
  canvas.camera.jump({ scale: 3, x: -1320, y: -250 })
  expect(picture(canvas)).toMatchObject({ nodes: [], regions: [], lines: { 'moon-Green': '700 0.15' } })
})

test('hovering a node or its row below the map highlights its neighbours and dims the rest', () => {
  const canvas = testCanvas({ mode: 'bare', centerId: LAKES, sharedHoverId: MUD })
  const { faint, lines, labelled } = picture(canvas)
  expect(faint).toEqual({ walden: 0.25, moon: 0.25, Quotes: 0.25, Shore: 0.25, Loose: 0.25 })
  // Mud has a label because the active node is one of its own neighbours. Only lines that end at
  // it turn 900; the others are dimmed to 0.25.
  expect([lines['Mud-Green'], lines['Quotes-Green'], labelled.includes('Mud')]).toEqual(['900 1', '300 0.25', true])

  canvas.gestures.hover({ kind: 'node', id: SHORE })
  // A line between topics is otherwise 700 at 0.15; at the active node it loses that faintness
  // too.
  expect(picture(canvas).lines['Shore-Lakes']).toBe('900 1')
})

test('a focused region and the nodes near it stand out, all with labels', () => {
  const canvas = testCanvas()
  canvas.selection.selectRegion(LAKES)
  const { faint, regions, lines, labelled } = picture(canvas)
  expect(faint).toEqual({ moon: 0.28, Loose: 0.28 })
  expect(regions).toEqual(['Lakes marked 1', 'Tides 0.28', 'Unsorted 0.28'])
  // A line takes the fainter layer of its two ends: moon is background, which gives 0.15 × 0.28 =
  // 0.042.
  expect([lines['Mud-Green'], lines['moon-Green']]).toEqual(['300 1', '700 0.042'])
  expect(labelled).toEqual(expect.arrayContaining(['Mud', 'Shore', 'Quotes']))

  // Unsorted is compared with the focused region itself, not looked up in the foreground set.
  canvas.selection.selectRegion(UNSORTED_KEY)
  expect(picture(canvas).regions).toEqual(['Lakes 0.28', 'Tides 0.28', 'Unsorted marked 1'])
})

test('no label overlaps another, and the hovered node always has a label', () => {
  const excerpts = Array.from({ length: 40 }, (_, at) => [`excerpts/Passage ${at + 10}.md`, { bookId: 'walden' }])
  const canvas = testCanvas({ graph: testMap({ ...CANVAS_PAGES, ...Object.fromEntries(excerpts) }) })
  canvas.selection.selectNode(WALDEN)
  const passages = () => picture(canvas).labelled.filter((name) => name.startsWith('Passage'))
  // All 40 passages want a label as neighbours of Walden, but only those that find room get one.
  // The range leaves the exact number to the label placement.
  expect(passages().length).toSatisfy((count: number) => count >= 3 && count <= 10)
  expect(passages()).not.toContain('Passage 49')
  canvas.gestures.hover({ kind: 'node', id: 'page:excerpts/Passage 49.md' })
  expect(passages()).toEqual(['Passage 49'])

  canvas.selection.selectNode(GREEN)
  // While the hover lasts, it outranks the selection. Clearing it makes Green active, so that its
  // neighbour Mud wants a label.
  canvas.gestures.hover(null)
  canvas.change({ moved: new Map([[MUD, { x: 320, y: 98 }]]) })
  expect(picture(canvas).nodes.find(({ node }) => node.id === MUD)?.labelSide).toBe('above')
})

test('the pages that a summary does not cite are hollow on its map, but neither sources nor the summary', () => {
  const canvas = testCanvas({ mode: 'local', centerId: GREEN, citedRels: new Set(['concepts/Mud.md']) })
  const cited = new Map(picture(canvas).nodes.map(({ node, cited }) => [node.id, cited]))
  // `undefined` means that citing does not apply: Green is the centre, and Walden has no page.
  // Only the other two are looked up in `citedRels`, by path rather than by node id.
  expect([MUD, LOOSE, GREEN, WALDEN].map((id) => cited.get(id))).toEqual([true, false, undefined, undefined])
  expect(nodePaint('output', true, false, true)).toEqual({ fill: MAP_PAPER, stroke: MAP_GREYS[700], strokeWidth: 1.5 })
})
