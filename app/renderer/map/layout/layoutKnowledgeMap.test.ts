/*
 * Checks the map layout by exact coordinates in small cases, and by general rules where the
 * coordinates are not spelled out. The small cases use a short notation, which `layOut` turns into
 * a request and back. On a larger sample wiki, every id must get a place, nothing may overlap, and
 * a topic must keep its arrangement when it gains a member. The last test compares `spreadOut`
 * with a plain step-by-step search.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { expect, test } from 'vitest'
import { buildRelationMap } from '../../wiki/relationMap.ts'
import { sampleWiki } from '../../wiki/testing/sampleWiki.ts'
import { sampleIndex } from '../../wiki/testing/testIndex.ts'
import { clusterBox, type Point, type Positions, type Size } from '../mapBoxes.ts'
import { buildLayoutInput } from './layoutInput.ts'
import { layoutKnowledgeMap } from './layoutKnowledgeMap.ts'
import type { LayoutFlags } from './layoutMessages.ts'
import { type PlacedNode, spreadOut } from './outerNodes.ts'

type Points = Record<string, [number, number]>

interface Case {
  /** The topics' ids, one letter each. */
  topics?: string
  nodes?: Record<string, LayoutFlags>
  /**
   * Two letters each, the ids of both ends: `ab` links a to b.
   */
  edges?: string[]
  known?: Points
}

function layOut({ topics = '', nodes = {}, edges = [], known = {} }: Case): Points {
  const reply = layoutKnowledgeMap({
    clusters: [...topics].map((id) => ({ id })),
    nodes: Object.entries(nodes).map(([id, flags]) => ({ id, width: 96, height: 52, ...flags })),
    edges: edges.map(([source = '', target = '']) => ({ source, target })),
    positions: new Map(Object.entries(known).map(([id, [x, y]]) => [id, { x, y }])),
  })
  return Object.fromEntries([...reply].map(([id, { x, y }]) => [id, [x, y]]))
}

test.each<[string, Case, Points]>([
  ['the fifth empty topic opens a second shelf', { topics: 'EDCBA' }, { A: [100, 70], D: [844, 70], E: [100, 262] }],
  [
    'a single member has the same position as its topic',
    { topics: 'A', nodes: { a: { cluster: 'A' } } },
    { A: [100, 70], a: [100, 70] },
  ],
  ['an unclassified node has a place without topics', { nodes: { a: { unclassified: true } } }, { a: [100, 70] }],
  [
    'members keep their arrangement when their region is moved to its shelf',
    { topics: 'A', nodes: { a: { cluster: 'A' }, b: { cluster: 'A' } }, known: { a: [900, 900], b: [1100, 1000] } },
    { a: [68, 66], b: [268, 166] },
  ],
  [
    'topics that have places keep their order, and a new one follows',
    { topics: 'ABCD', known: { B: [0, 500], C: [900, 70], D: [300, 70.5] } },
    { D: [100, 70], C: [348, 70], B: [596, 70], A: [844, 70] },
  ],
  [
    'nodes near a topic are placed side by side below it',
    { topics: 'A', nodes: { a: { near: 'A' }, b: { near: 'A' } } },
    { a: [100, 156], b: [204, 156] },
  ],
  [
    'a node near a topic keeps its position only in a gap beside that topic',
    {
      topics: 'ABCDE',
      nodes: { a: { near: 'A' }, b: { near: 'B' }, c: { near: 'C' }, d: { near: 'D' } },
      known: { a: [296, -300], b: [348, 400], c: [100, 156], d: [844, 100] },
    },
    { a: [296, -300], b: [348, 156], c: [596, 156], d: [844, 156] },
  ],
  [
    'a node between topics is placed in their middle, and a node that is linked only to it beside it',
    { topics: 'ABC', nodes: { a: {}, b: {} }, edges: ['ab', 'bA', 'bC'] },
    { a: [348, 156], b: [452, 156] },
  ],
  [
    'nodes that are linked only to each other are placed below everything else',
    { topics: 'A', nodes: { a: {}, b: {} }, edges: ['ab'] },
    { a: [0, 156], b: [104, 156] },
  ],
  [
    'the unclassified nodes include isolated ones, and linked ones are placed next to each other',
    { nodes: { a: { unclassified: true }, b: {}, c: { unclassified: true } }, edges: ['ac', 'bb', 'bz'] },
    { a: [68, 70], c: [172, 70], b: [276, 70] },
  ],
])('%s', (_name, given, expected) => {
  expect(layOut(given)).toMatchObject(expected)
})

test('unsorted concepts are far enough apart for their labels', () => {
  const nodes = [...'ab'].map((id) => ({ id, width: 28, height: 28, unclassified: true as const }))
  const points = layoutKnowledgeMap({ nodes, clusters: [], edges: [], positions: new Map() })
  // Nodes only 28 wide are 104 apart, just like those that are 96 wide.
  expect([...points.values()].map(({ x }) => x)).toEqual([68, 172])
})

test('topics with many links between them are placed next to each other', () => {
  // Nodes 0 to 2 are in A, 3 and 4 in B, and 5 in C. The edges link A to C twice and B to C once,
  // so C belongs between them, and D, without links, goes last.
  const nodes = Object.fromEntries([...'AAABBC'].map((cluster, at) => [String(at), { cluster }]))
  const points = layOut({ topics: 'DCBA', nodes, edges: ['05', '15', '35'] })
  const members = (topic: string) => Object.keys(nodes).filter((id) => nodes[id]?.cluster === topic)
  const boxOf = (topic: string) => {
    const [own = { x: 0, y: 0 }, ...others] = [topic, ...members(topic)].map((id) => pointOf(points[id]))
    return clusterBox(others, own)
  }
  // Sorts by row, then by x. Rounding keeps tiny differences in y from splitting a row.
  const order = [...'ABCD'].sort((a, b) => Math.round(boxOf(a).y - boxOf(b).y) || boxOf(a).x - boxOf(b).x)
  expect(order.join('')).toBe('ACBD')
})

test('nothing overlaps in a real wiki, and a new member moves no other inside its topic', () => {
  const wiki = sampleWiki(400)
  const input = buildLayoutInput(buildRelationMap(sampleIndex(wiki), wiki.books))
  const first = layoutKnowledgeMap({ ...input, positions: new Map() })
  expect([...first.keys()].sort()).toEqual(input.ids.toSorted())

  const at = (positions: Positions, id: string) => positions.get(id) ?? { x: Number.NaN, y: Number.NaN }
  const membersOf = (topic: string) => input.nodes.filter(({ cluster }) => cluster === topic).map(({ id }) => id)
  const regions = input.clusters.map(({ id }) => {
    const points = membersOf(id).map((member) => at(first, member))
    const box = clusterBox(points, at(first, id))
    // `clusterBox` gives a corner, but `overlapsIn` expects the centre.
    return { ...box, x: box.x + box.width / 2, y: box.y + box.height / 2 }
  })
  const placed = input.nodes.map((node) => ({ ...node, ...at(first, node.id) }))
  expect(overlapsIn(placed)).toEqual([])
  // Members are left out here, since they lie inside the region of their topic.
  expect(overlapsIn([...regions, ...placed.filter(({ cluster }) => !cluster)])).toEqual([])

  const cluster = input.clusters[0]?.id ?? ''
  const nodes = [...input.nodes, { id: 'new', width: 96, height: 52, cluster }]
  const second = layoutKnowledgeMap({ ...input, nodes, positions: first })
  // The region may move as a whole, so the members' shifts are compared with each other, in
  // hundredths. One distinct value means that the arrangement is unchanged. A topic without
  // members would give none and fail.
  const shifts = membersOf(cluster).map((id) =>
    (['x', 'y'] as const).map((axis) => Math.round((at(second, id)[axis] - at(first, id)[axis]) * 100) + 0).join(),
  )
  expect(new Set(shifts).size).toBe(1)
  expect(overlapsIn(nodes.map((node) => ({ ...node, ...at(second, node.id) })))).toEqual([])
})

test.each(seedsWith(1))('the fast search finds the same free places as trying each in turn, seed %i', (seed) => {
  const { below } = seededRandom(seed)
  const someNodes = (count: number, y: () => number): PlacedNode[] =>
    Array.from({ length: count }, (_, at) => ({
      id: String(at),
      x: below(1500) * 4,
      y: y(),
      ...(below(2) ? { width: 96, height: 52 } : { width: 28, height: 28 }),
    }))
  const [kept, nodes] = [someNodes(40, () => below(160) - 40), someNodes(120, () => below(3) * 36)]

  const obstacles = [...kept]
  // This search writes to the nodes, so it works on copies and leaves the originals for
  // `spreadOut`.
  for (const node of structuredClone(nodes)) {
    const clearance = (other: Size) => (node.width + other.width) / 2 + 8
    const inTheWay = () =>
      obstacles.find(
        (other) =>
          Math.abs(other.x - node.x) < clearance(other) &&
          Math.abs(other.y - node.y) < (node.height + other.height) / 2,
      )
    // Steps to the right past one obstacle at a time: a node 96 wide at x 0, blocked by an equal
    // one at 0, goes to 104. Each step increases x, so no obstacle is met twice and the loop ends.
    for (let other = inTheWay(); other; other = inTheWay()) node.x = other.x + clearance(other)
    // Later nodes must avoid this one too, so the result depends on their order.
    obstacles.push(node)
  }
  expect(spreadOut(nodes, kept)).toEqual(obstacles.slice(kept.length))
})

function pointOf([x, y]: [number, number] = [0, 0]): Point {
  return { x, y }
}

/** `x` and `y` are the boxes' centres. */
function overlapsIn(boxes: ReadonlyArray<Point & Size>) {
  // Boxes that just touch do not overlap. The negation matters for a missing position: comparisons
  // with NaN are false, so it is reported as an overlap.
  const overlap = (a: Point & Size, b: Point & Size) =>
    !(Math.abs(a.x - b.x) >= (a.width + b.width) / 2 || Math.abs(a.y - b.y) >= (a.height + b.height) / 2)
  return boxes.flatMap((a, at) => boxes.slice(0, at).flatMap((b) => (overlap(a, b) ? [[a, b]] : [])))
}
