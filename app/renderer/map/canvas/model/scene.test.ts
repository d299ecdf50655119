/*
 * Checks how a graph, node positions and a type filter become a scene, and how the cards of the
 * far tier follow from it. Some tests call the scene functions directly; others go through a test
 * canvas, where a change is applied and the state is read again. The steps within such a test
 * build on each other, so their order matters. The drag test compares the partial update with a
 * full rebuild.
 */
import { describe, expect, test } from 'vitest'
import { buildRelationMap } from '../../../wiki/relationMap.ts'
import { sampleWiki } from '../../../wiki/testing/sampleWiki.ts'
import { sampleIndex } from '../../../wiki/testing/testIndex.ts'
import { buildLayoutInput } from '../../layout/layoutInput.ts'
import { layoutKnowledgeMap } from '../../layout/layoutKnowledgeMap.ts'
import { ALL_MAP_TYPES } from '../../mapCategories.ts'
import { CANVAS_PAGES, GREEN, LAKES, QUOTES, SHORE, TIDES, testCanvas, WALDEN } from '../../testing/testCanvas.ts'
import { testMap } from '../../testing/testMap.ts'
import { cardLinks, cardMembers, farCards, farGridLayout } from './farGrid.ts'
import { buildScene, linesAt, regionFollowers, UNSORTED_KEY, visibleNodeIds, withMoves } from './scene.ts'

test('hiding the sources hides their satellites, but not an excerpt without a source', () => {
  const graph = testMap({ ...CANVAS_PAGES, 'excerpts/Stray.md': {} })
  const visible = visibleNodeIds(graph, ALL_MAP_TYPES.difference(new Set(['book'])), null)
  // The type of the excerpt is still allowed; it goes because its source is not in the result. The
  // stray page has no source to lose.
  expect([WALDEN, QUOTES, 'page:excerpts/Stray.md'].map((id) => visible.has(id))).toEqual([false, false, true])
  expect(visibleNodeIds(graph, ALL_MAP_TYPES, new Set([GREEN, QUOTES]))).toEqual(new Set([GREEN]))
})

test('a region encloses its members; a linked node outside has a line that ends at its border', () => {
  const { state, change, selection } = testCanvas()
  expect(state().scene.regions.get(LAKES)).toEqual({ x: 32, y: 34, width: 336, height: 212, rx: 12 })
  // The region ends at y = 34 + 212 = 246. The line starts at 292, `GLYPH_LIFT` above the node's
  // position at 300.
  expect(linesAt(state().scene, LAKES)).toMatchObject([{ from: { x: 200, y: 292 }, to: { x: 200, y: 246 } }])

  // A node exactly on the border counts as inside, so its line disappears.
  change({ moved: new Map([[SHORE, { x: 200, y: 246 }]]) })
  expect(linesAt(state().scene, LAKES)).toEqual([])
  selection.toggleType('book')
  expect(state().scene.regions.get(TIDES)).toMatchObject({ x: 500, width: 200, height: 120 })
})

test('the map looks during a drag as it will after the drop, for every node and region', () => {
  const sample = sampleWiki(160)
  const graph = buildRelationMap(sampleIndex(sample), sample.books)
  const positions = layoutKnowledgeMap({ ...buildLayoutInput(graph), positions: new Map() })
  const visible = visibleNodeIds(graph, ALL_MAP_TYPES, null)
  const scene = buildScene(graph, visible, positions)
  const drags = [
    ...positions.keys().map((id) => [id]),
    ...scene.regions.keys().map((key) => regionFollowers(graph, key)),
  ]
  // The regions are spread because `JSON.stringify` turns a Map into an empty object. Their order
  // is thereby compared too.
  const drawn = ({ nodes, lines, regions }: typeof scene) =>
    JSON.stringify([nodes, lines.map((line) => line && [line.from, line.to]), [...regions]])
  for (const ids of drags) {
    const moved = new Map(ids.map((id, place) => [id, { x: 700 + place, y: -300 }]))
    // The moved points come last, so they replace the old ones in the rebuilt map.
    expect(drawn(withMoves(scene, moved)), ids[0]).toBe(
      drawn(buildScene(graph, visible, new Map([...positions, ...moved]))),
    )
  }
})

describe('the cards of the far tier', () => {
  test('the cards stand in the order of the regions, and are linked through nodes that belong to one topic only', () => {
    const { state, change } = testCanvas()
    const cards = farCards(state().scene)
    expect(cards).toEqual([TIDES, LAKES, UNSORTED_KEY])
    expect(cardLinks(state().scene, cards, 3)).toEqual([{ from: { x: 184, y: 42 }, to: { x: 200, y: 42 } }])

    change({ graph: testMap({ ...CANVAS_PAGES, 'questions/Lakes.md': { bookIds: ['walden', 'moon'] } }) })
    expect(cardLinks(state().scene, cards, 3)).toEqual([])
  })

  test('a card shows eight members at most, sources first', () => {
    const pages = Object.fromEntries([...'abcdefghij'].map((name) => [`concepts/${name}.md`, { topic: 'Lakes' }]))
    const graph = testMap({ ...pages, 'questions/Lakes.md': { bookIds: ['z', 'y'] } })
    // A node without a position would be null in the scene. One shared point is enough, as only
    // membership is checked.
    const { scene } = testCanvas({
      graph,
      positions: new Map(graph.nodes.map(({ id }) => [id, { x: 0, y: 0 }])),
    }).state()
    expect(cardMembers(scene, graph, LAKES).map(({ id }) => id.replace(/.*[:/]|\.md/g, ''))).toEqual([...'yzabcdef'])
  })

  // The numbers agree with cards of 184 by 84 and gaps of 16. Twelve cards make four rows, 4 * 84
  // + 3 * 16 = 384 high, and shrink to the 284 left between margins of 16. Sixty make 1984, which
  // stays at scale 0.6 and scrolls.
  test.each([
    ['one card is centred', 1, { columns: 1, maxOffset: 0, view: { scale: 1, x: 224, y: 116 } }],
    ['seven cards fill three rows', 7, { columns: 3, maxOffset: 0, view: { scale: 1, x: 24, y: 16 } }],
    ['twelve cards shrink', 12, { columns: 3, maxOffset: 0, view: { scale: 284 / 384, y: 16 } }],
    ['sixty cards can be scrolled', 60, { columns: 3, maxOffset: 1984 * 0.6 - 284, view: { scale: 0.6, y: 16 } }],
  ])('%s', (_name, count, expected) => {
    expect(farGridLayout(count, { width: 632, height: 316 })).toMatchObject(expected)
  })
})
