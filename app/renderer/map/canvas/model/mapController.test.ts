/*
 * Drives a whole map controller through a test canvas: a test sends inputs, camera moves,
 * selections or pointer events, then reads the store's state or the calls recorded by the host's
 * mocks. Positions are compared in two spaces, map units in the scene and pixels on the canvas,
 * which the current view connects. Every test builds its own canvas, so no view, selection or
 * click guard carries over. Time stands still unless a test advances the fake clock, so delays and
 * animations can be checked midway.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { EMPTY_RELATION_MAP, nodesById } from '../../../wiki/relationMap.ts'
import { ALL_MAP_TYPES } from '../../mapCategories.ts'
import {
  CANVAS_PAGES,
  GREEN,
  LAKES,
  LOOSE,
  MOON,
  MUD,
  QUOTES,
  SHORE,
  TIDES,
  testCanvas,
  WALDEN,
} from '../../testing/testCanvas.ts'
import { testMap } from '../../testing/testMap.ts'
import type { MapTarget } from './gestures.ts'
import { focusedRegionOf, tierOf } from './mapState.ts'
import { sceneNode, UNSORTED_KEY } from './scene.ts'
import { overlaps, shownRect, toMap, toScreen } from './view.ts'

type Canvas = ReturnType<typeof testCanvas>

/**
 * Half of 800 by 480, the size the store starts with, so a centred node is expected here unless a
 * test resizes the canvas.
 */
const MIDDLE = { x: 400, y: 240 }
const at = (x: number, y: number) => ({ x, y })
const node = (id: string) => ({ kind: 'node', id }) as const
/**
 * Reads the built scene, not the layout's positions, so that drags and satellites count. A node
 * missing from the scene gives NaN, which equals no real coordinate.
 */
const placeOf = ({ state }: Canvas, id: string) => sceneNode(state().scene, id) ?? at(Number.NaN, Number.NaN)
const onScreen = (canvas: Canvas, id: string) => toScreen(placeOf(canvas, id), canvas.state().view)

/**
 * Sends two moves because the threshold is measured from the last accepted point. With dx = 6 the
 * first move is 3 px away and is refused, and the second is 6 px from the press and pans by all 6.
 */
function drag({ gestures }: Canvas, target: MapTarget, dx: number, dy: number): void {
  gestures.press(1, MIDDLE, target)
  for (const part of [0.5, 1]) gestures.move(1, at(MIDDLE.x + dx * part, MIDDLE.y + dy * part))
  gestures.release(1)
}

// The click guard reads performance.now(), while the card zoom and the flash use setTimeout. All
// of them have to follow the same fake clock.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('the view', () => {
  test('the map shows nothing until the layout and the canvas are ready, and then the centre in the middle', () => {
    const canvas = testCanvas({ mode: 'local', centerId: GREEN, graph: EMPTY_RELATION_MAP, isLayoutBusy: true })
    canvas.change({ graph: testMap(CANVAS_PAGES) })
    // With no area to fit into, a finished layout alone must not count as fitted; otherwise the
    // later resize would find the first view already used up.
    canvas.camera.resize({ width: 0, height: 0 })
    canvas.change({ isLayoutBusy: false })
    expect(canvas.state().isFitted).toBe(false)

    canvas.camera.resize({ width: 400, height: 400 })
    expect(canvas.state()).toMatchObject({ isFitted: true, selectedId: GREEN, view: { scale: 0.75 } })
    expect(onScreen(canvas, GREEN)).toEqual(at(200, 200))
  })

  test('a refresh leaves view and selection alone; a request for home resets them', () => {
    const canvas = testCanvas({ mode: 'modal', centerId: GREEN })
    const home = canvas.state().view
    drag(canvas, null, 50, 0)
    canvas.selection.selectNode(MUD)
    canvas.selection.toggleType('entity')
    const { view } = canvas.state()
    // Root, centre and home request stay the same here, so update() does not reset the
    // interaction, even though the graph is a new object.
    canvas.change({ isLayoutBusy: true })
    canvas.change({ graph: testMap(CANVAS_PAGES), isLayoutBusy: false })
    expect(canvas.state()).toMatchObject({ view, isFitted: true, detailsId: MUD })

    // Any change of this number counts as a reset: the initial interaction replaces the selection,
    // the open details and the type filter together.
    canvas.change({ homeRequest: 1 })
    expect(canvas.state()).toMatchObject({ view: home, selectedId: GREEN, detailsId: null, types: ALL_MAP_TYPES })
  })

  test("a topic's small map adapts to new nodes until the user has moved it", () => {
    const canvas = testCanvas({ mode: 'bare', centerId: LAKES })
    const { positions } = canvas.state().inputs
    const withMudAt = (x: number) => ({ positions: new Map(positions).set(MUD, at(x, placeOf(canvas, LAKES).y)) })
    canvas.camera.resize({ width: 4000, height: 4000 })
    // Resets the interaction, so the map is fitted to the enlarged canvas before the node moves.
    canvas.change({ homeRequest: 1 })
    // If the topic stayed in the middle at scale 1, the node would land at 2000 + 2200 = 4200,
    // beyond the right border. An x below 4000 therefore needs a new fit.
    canvas.change(withMudAt(placeOf(canvas, LAKES).x + 2200))
    expect(onScreen(canvas, MUD).x).toBeLessThan(4000)

    drag(canvas, null, 50, 0)
    const { view } = canvas.state()
    // These are different positions again, but followCentre() returns early once isAutoFit is off.
    canvas.change({ positions })
    expect(canvas.state().view).toEqual(view)
  })

  test('a local graph follows its centre when a new link moves that elsewhere', () => {
    const canvas = testCanvas({ mode: 'local', centerId: LOOSE })
    const { positions } = canvas.state().inputs
    const moved = { positions: new Map(positions).set(LOOSE, at(3000, 2000)) }
    // In this mode only the centre's own coordinates are compared, so a shift of other nodes would
    // not move the view.
    canvas.change(moved)
    expect(onScreen(canvas, LOOSE)).toEqual(MIDDLE)
    drag(canvas, null, 50, 0)
    canvas.change({ positions })
    expect(onScreen(canvas, LOOSE)).not.toEqual(MIDDLE)
  })

  test('the first step of zooming in from the cards shows the map, however small its scale was', () => {
    const { camera, state } = testCanvas()
    camera.jump({ scale: 0.02, x: 0, y: 0 })
    camera.zoom(1.25)
    // Multiplying the old scale would give 0.02 × 1.25 = 0.025, still among the cards. The result
    // equals 0.5 × 1.25 instead.
    expect([tierOf(state()), state().view.scale]).toEqual(['mid', 0.625])

    // The pointer is on a card where the map itself is empty.
    camera.jump({ scale: 0.02, x: 700, y: 400 })
    camera.zoom(1.25, at(20, 20))
    const shown = shownRect(state().view, state().size)
    expect([...state().scene.regions.values()].some((region) => overlaps(region, shown))).toBe(true)
  })

  test('a full map adapts to a new window size until the user has moved it, and then keeps its middle', () => {
    const { camera, state } = testCanvas()
    camera.resize({ width: 500, height: 480 })
    expect(state().view.scale).toBeCloseTo(452 / 668)

    camera.zoom(1.25)
    const { view } = state()
    camera.resize({ width: 700, height: 400 })
    // The middle goes from (250, 240) to (350, 200), so the view shifts by +100 and -40 while its
    // scale stays.
    expect(state().view).toEqual({ scale: view.scale, x: view.x + 100, y: view.y - 40 })
  })

  test('the wheel zooms about the pointer within its limits, through the three tiers', () => {
    const { gestures, state } = testCanvas()
    const pointer = at(130, 70)
    const under = toMap(pointer, state().view)
    // A step multiplies the scale by exp(-0.002 × delta): from 1, a delta of 100 gives 0.82, the
    // next 0.67, and 200 more 0.45. The last two deltas are large enough to hit the limits, where
    // the point under the pointer must still hold.
    const steps = [100, 100, 200, 5000, -9000].map((delta) => {
      gestures.wheel(pointer, delta, false)
      expect(toScreen(under, state().view)).toEqual(at(expect.closeTo(130), expect.closeTo(70)))
      return `${state().view.scale.toFixed(2)} ${tierOf(state())}`
    })
    expect(steps).toEqual(['0.82 near', '0.67 mid', '0.45 far', '0.15 far', '3.00 near'])
  })

  test('a local graph stays at the near tier, and does not inherit the scale of a whole large wiki', () => {
    const { camera, change, state } = testCanvas({ mode: 'modal', centerId: GREEN })
    camera.jump({ scale: 0.02, x: 0, y: 0 })
    // Changing the mode is no reset, so the tiny scale survives until update() calls
    // camera.zoom(1). That factor changes nothing by itself; only the lower limit raises the scale
    // to 0.15.
    change({ mode: 'local' })
    expect([tierOf(state()), state().view.scale]).toEqual(['near', 0.15])
  })

  test('pressing the button stops an animated move', () => {
    const { selection, gestures, state } = testCanvas()
    selection.zoomToRegion(TIDES)
    vi.advanceTimersByTime(50)
    gestures.press(1, MIDDLE, null)
    const { view } = state()
    vi.advanceTimersByTime(500)
    // A scale strictly between the start and the final 1.6 shows that the press came in
    // mid-animation. The identity check below then shows that nothing wrote a view afterwards.
    expect(view.scale).toSatisfy((scale: number) => scale > 1 && scale < 1.6)
    expect(state().view).toBe(view)
  })
})

describe('pointers', () => {
  test('a press that moves by less than 4 px is a click; a click right after a drag is ignored', () => {
    const canvas = testCanvas()
    const { view } = canvas.state()
    drag(canvas, node(MUD), 3, 0)
    canvas.gestures.click(node(MUD))
    expect(canvas.state()).toMatchObject({ view, detailsId: MUD })
    expect(canvas.host.savePositions).not.toHaveBeenCalled()

    // This drag starts the click guard. Without it, the next click would clear the selection and
    // the double click would open a page.
    drag(canvas, null, 6, 0)
    canvas.gestures.click(null)
    canvas.gestures.doubleClick(node(MUD))
    expect(canvas.state()).toMatchObject({ view: { x: view.x + 6 }, selectedId: MUD })
    expect(canvas.host.openPage).not.toHaveBeenCalled()
    // The guard ends at exactly 300 ms, since a click is refused only while the time is less than
    // guardedUntil.
    vi.advanceTimersByTime(300)
    canvas.gestures.click(null)
    expect(canvas.state().selectedId).toBeNull()
  })

  test.each<[string, MapTarget, object, string[]]>([
    ['a source takes its satellites along', node(WALDEN), {}, [WALDEN, QUOTES]],
    [
      'a region takes along its members and the nodes near it',
      { kind: 'title', id: LAKES },
      {},
      [WALDEN, QUOTES, GREEN, MUD, SHORE],
    ],
    ['Unsorted takes its pages along', { kind: 'region', id: UNSORTED_KEY }, {}, [LOOSE]],
    ['an excerpt cannot be dragged', node(QUOTES), {}, []],
    ['nothing moves while the layout is busy', node(MUD), { isLayoutBusy: true }, []],
    ['a region of a local graph is background', { kind: 'region', id: LAKES }, { mode: 'local' }, []],
  ])('dragging: %s', (_name, target, inputs, expected) => {
    const canvas = testCanvas()
    canvas.change(inputs)
    // At scale 2 a drag of 40 px is 20 map units, the shift expected below. It also shows that
    // pixels are converted before nodes are moved.
    canvas.camera.zoom(2)
    const ids = [WALDEN, QUOTES, GREEN, MUD, SHORE, MOON, LOOSE]
    const before = ids.map((id) => placeOf(canvas, id).x)
    drag(canvas, target, 40, 0)
    const shifts = ids.map((id, place) => Math.round(placeOf(canvas, id).x - (before[place] ?? 0)))
    expect(shifts).toEqual(ids.map((id) => (expected.includes(id) ? 20 : 0)))
    // Releasing saves only a drag that has moved. A pan, or a press that can move nothing, leaves
    // the host alone.
    expect(canvas.host.savePositions).toHaveBeenCalledTimes(expected.length > 0 ? 1 : 0)
  })

  test('dragging in a region that fills the canvas pans the map; only its title still drags the region', () => {
    const canvas = testCanvas()
    // Brings the region over the whole canvas, apart from at most a 24 px strip at the borders, so
    // draggedBy() treats it as background.
    canvas.camera.zoom(3, at(200, 150), MIDDLE)
    const before = { place: placeOf(canvas, MUD), x: canvas.state().view.x }
    drag(canvas, { kind: 'region', id: LAKES }, 30, 0)
    expect([placeOf(canvas, MUD), canvas.state().view.x]).toEqual([before.place, before.x + 30])
    drag(canvas, { kind: 'title', id: LAKES }, 30, 0)
    // The title skips the check for a filled canvas. At scale 3, 30 px move the node by 10 map
    // units.
    expect(placeOf(canvas, MUD).x).toBeCloseTo(before.place.x + 10)
  })

  test('a second finger ends a drag, which is saved, and zooms the map', () => {
    const canvas = testCanvas()
    const { gestures, host, state } = canvas
    gestures.press(1, at(290, 200), node(MUD))
    gestures.move(1, at(300, 200))
    // The second press saves the drag at once and turns the gesture into a pan, so the releases
    // later on do not save again.
    gestures.press(2, at(400, 200), null)
    const between = toMap(at(350, 200), state().view)
    gestures.move(2, at(500, 200))
    for (const pointer of [1, 2]) gestures.release(pointer)
    // The fingers go from 100 to 200 px apart, which doubles the scale, and their midpoint goes
    // from 350 to 400, taking the map point between them along.
    expect([state().view.scale, toScreen(between, state().view)]).toEqual([2, at(400, 200)])
    expect([placeOf(canvas, MUD).x, host.savePositions.mock.calls.length]).toEqual([210, 1])
  })

  test('choosing another folder ends a drag and saves it in the folder in which it began', () => {
    const { gestures, host, update, state } = testCanvas()
    gestures.press(1, MIDDLE, node(MUD))
    gestures.move(1, at(450, 240))
    const other = { ...host, moveNodes: vi.fn(), savePositions: vi.fn() }
    // update() cancels the gestures while the old host is still current, so the save goes there.
    // The pointer is forgotten too, which makes the later move and release do nothing.
    update({ ...state().inputs, root: '/other', moved: new Map(), isLayoutBusy: true }, other)
    gestures.move(1, at(460, 240))
    gestures.release(1)
    expect([host.savePositions, other.moveNodes, other.savePositions].map(({ mock }) => mock.calls.length)).toEqual([
      1, 0, 0,
    ])
    expect(state().isFitted).toBe(false)
  })

  test('scrolling the cards stops at their end, and does not move the map behind them', () => {
    const canvas = testCanvas()
    canvas.camera.resize({ width: 240, height: 132 })
    const { view } = canvas.state()
    // Dragging up by 500 px scrolls forward until the largest offset stops it. The 80 px sideways
    // have no effect, as cards scroll only vertically.
    drag(canvas, { kind: 'card', id: LAKES }, 80, -500)
    expect(canvas.state()).toMatchObject({ view, gridOffset: expect.closeTo(284 * 0.6 - 72) })
    drag(canvas, null, 0, 900)
    expect(canvas.state().gridOffset).toBe(0)
  })

  test('a card zooms into its region after a moment; a double click opens the topic instead', () => {
    const { camera, gestures, host, state } = testCanvas()
    const card = { kind: 'card', id: TIDES } as const
    camera.zoom(0.3)
    gestures.click(card)
    gestures.click(card)
    // Each click restarts the card's timer, and the double click clears the last one, so no zoom
    // follows even after a second.
    gestures.doubleClick(card)
    vi.advanceTimersByTime(1000)
    expect([tierOf(state()), host.openPage.mock.calls]).toEqual(['far', [['questions/Tides.md']]])

    gestures.click(card)
    // Ten milliseconds before the zoom is due, the region is already selected but the cards are
    // still shown.
    vi.advanceTimersByTime(210)
    expect([tierOf(state()), focusedRegionOf(state())]).toEqual(['far', TIDES])
    vi.advanceTimersByTime(300)
    expect([state().view.scale, toScreen(at(600, 90), state().view)]).toEqual([1.6, MIDDLE])
  })

  test("a region's title focuses its topic, but opens it by key and in a local graph", () => {
    const { gestures, change, host, state } = testCanvas()
    const title = { kind: 'title', id: LAKES } as const
    gestures.click(title)
    expect([focusedRegionOf(state()), host.openPage.mock.calls.length]).toEqual([LAKES, 0])
    gestures.click(title, { isByKey: true })
    change({ mode: 'local' })
    gestures.click(title)
    expect([focusedRegionOf(state()), host.openPage.mock.calls.length]).toEqual([null, 2])
  })
})

describe('the selection', () => {
  test('choosing a search result shows its type again and centres it; hiding a type deselects its node', () => {
    const canvas = testCanvas()
    const { selection, state } = canvas
    selection.selectNode(QUOTES)
    for (const type of ['book', 'excerpt', 'concept'] as const) selection.toggleType(type)
    expect(state().selectedId).toBeNull()

    canvas.camera.zoom(0.3)
    const quotes = nodesById(state().inputs.graph).get(QUOTES)
    if (quotes) selection.pickResult(quotes)
    // Both the excerpt's type and its source's type come back, while the unrelated concept filter
    // stays as the user left it.
    expect(ALL_MAP_TYPES.difference(state().types)).toEqual(new Set(['concept']))
    expect([state().detailsId, state().view.scale, onScreen(canvas, QUOTES)]).toEqual([QUOTES, 0.75, MIDDLE])
  })

  test('"View relations" clears filter and search, keeps the card, and waits for the layout', () => {
    const canvas = testCanvas()
    const { selection, state, change } = canvas
    selection.toggleType('book')
    selection.typeSearch('gr')
    selection.selectNode(GREEN)
    change({ isLayoutBusy: true })
    selection.viewRelations(GREEN)
    // The request has to wait, because positions may still change while the layout is busy.
    expect(onScreen(canvas, GREEN)).not.toEqual(MIDDLE)
    change({ isLayoutBusy: false })
    expect(onScreen(canvas, GREEN)).toEqual(MIDDLE)
    expect(state()).toMatchObject({ types: ALL_MAP_TYPES, detailsId: GREEN, search: { text: '', isOpen: false } })
  })

  test('a source that is gone does not open', () => {
    const graph = testMap(CANVAS_PAGES)
    const nodes = graph.nodes.map((each) => ({ ...each, available: each.id !== MOON }))
    const { selection, host } = testCanvas({ graph: { ...graph, nodes } })
    for (const id of [MOON, WALDEN]) selection.open(id)
    expect(host.openBook.mock.calls).toEqual([['walden']])
  })
})

test('a new link to the centre flashes for a moment, but not the links of a page that was just opened', () => {
  const { change, state } = testCanvas({ mode: 'local', centerId: MUD, graph: EMPTY_RELATION_MAP })
  // The centre was not in the previous graph, so its links count as just opened, not as added.
  change({ graph: testMap(CANVAS_PAGES) })
  expect(state().flashing.size).toBe(0)

  const graph = testMap({ ...CANVAS_PAGES, 'concepts/Mud.md': { topic: 'Lakes', linkNames: ['Loose'] } })
  change({ graph })
  // Saving the page creates new node objects, which must not end the flash.
  change({ graph: { ...graph, nodes: [...graph.nodes] } })
  vi.advanceTimersByTime(1100)
  // Only the added link flashes, not the ones the page already had. Its id names Loose first,
  // although the link is written on Mud's page.
  expect(state().flashing).toEqual(new Set([JSON.stringify([LOOSE, MUD])]))
  // Together with the 1100 ms before, this reaches FLASH_MS. A timer restarted by the node refresh
  // would be just as due, but one cleared by it would never end the flash.
  vi.advanceTimersByTime(100)
  expect(state().flashing.size).toBe(0)
})
