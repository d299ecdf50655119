/*
 * Renders `useMapLayout` in a component that draws nothing, and checks the positions it returns,
 * what reaches the settings, and how many workers start. `show` renders a set of props and waits
 * for the layout, `drag` moves a node and saves it, and `settle` lets storage work finish. Each
 * render replaces `layout`, so an expectation must read it after the step that it tests. The
 * workers run the real layout, on a timer or, with `isBusy`, when a test calls `answer`. Their
 * list starts empty for each test, so `started[0]` belongs to the first computation.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSetting, saveSetting } from '../db/settings.ts'
import { i18n } from '../i18n/index.ts'
import { database, resetLibrary } from '../library/testing/testLibrary.ts'
import { readRootGroups, readRootLayout, saveRootLayout } from '../wiki/layoutStorage.ts'
import { handOnPlace, withMapsPaused } from '../wiki/rename/placeOnMap.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { layoutWorkers } from './testing/layoutWorkers.ts'
import { testMap } from './testing/testMap.ts'
import { type MapLayout, useMapLayout } from './useMapLayout.ts'

/**
 * Must be the key that the storage code uses. Otherwise the test of a new link would pass for
 * nothing, as it only checks that no query contains this key.
 */
const LAYOUT_KEY = 'wiki_graph_layout_v4'
const [MUD, LOOSE] = ['page:concepts/Mud.md', 'page:输出/Loose.md']
const FAR = { x: 5000, y: 5000 }
const PAGES: Record<string, Partial<WikiPageEntry>> = {
  'questions/Lakes.md': { bookIds: ['a'] },
  'questions/Tides.md': { bookIds: ['b'] },
  'concepts/Mud.md': { topic: 'Lakes' },
  'excerpts/Quotes.md': { bookId: 'a' },
  '输出/Loose.md': {},
}
/**
 * This map has seven nodes, five pages and two sources, but six positions, because the excerpt
 * Quotes is drawn beside its source. `GROWN` adds one page, so seven positions are stored for it.
 */
const MAP = testMap(PAGES)
const GROWN = testMap({ ...PAGES, 'concepts/New.md': { topic: 'Tides' } })

let view: Root
let layout: MapLayout

/**
 * The defaults stand for a complete, current map of "/wiki", so a test passes only what differs
 * from that.
 */
function View({ root = '/wiki', map = MAP, canPrune = true, paused = false }) {
  layout = useMapLayout(root, map, canPrune, paused)
  return null
}

/** A read waits for the writes before it. The second one waits for writes that begin after the first read. */
const settle = () =>
  act(
    async () =>
      void (await readRootGroups('')
        .then(() => readRootGroups(''))
        .catch(() => {})),
  )

/**
 * Another `key` mounts the hook anew, as when the map is opened again. Without one, the same hook
 * gets new props.
 */
async function show(props: Parameters<typeof View>[0] & { key?: string } = {}): Promise<void> {
  const { key, ...rest } = props
  act(() => view.render(<View key={key} {...rest} />))
  await settle()
  // A busy test worker waits for `answer`, and a paused layout stays busy, so the loop below would
  // never end.
  if (layoutWorkers.isBusy || props.paused) return
  // Each turn lets one timer pass, since the worker answers from `setTimeout`. The `settle` after
  // it waits until the result is stored.
  while (layout.busy) await act(() => new Promise((resolve) => setTimeout(resolve)))
  await settle()
}

async function drag(id: string, { x, y } = FAR): Promise<void> {
  act(() => layout.move(id, x, y))
  act(() => layout.save())
  await settle()
}

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await resetLibrary()
  view = createRoot(document.createElement('div'))
})
// Unmounting runs the effect's cleanup, which stops the layout, before the spies on the database
// are removed.
afterEach(() => {
  act(() => view.unmount())
  vi.restoreAllMocks()
})

test('the map looks the same when it opens again, without computing or writing anything', async () => {
  await show()
  const { positions } = layout
  // A move without a save: `positions` must stay the same object, and only `moved` may hold the
  // new point.
  act(() => layout.move(MUD, FAR.x, FAR.y))
  expect(layout.positions).toBe(positions)
  expect(layout.moved).toEqual(new Map([[MUD, FAR]]))
  await drag(MUD)
  expect(layout.positions).toEqual(new Map([...positions, [MUD, FAR]]))
  expect(Object.fromEntries(await readRootGroups('/wiki'))).toEqual({
    'book:a': 'member:page:questions/Lakes.md',
    'book:b': 'member:page:questions/Tides.md',
    [MUD]: 'member:page:questions/Lakes.md',
    [LOOSE]: 'unclassified',
  })

  const before = layout.positions
  const execute = vi.spyOn(database.connection, 'execute')
  // The new key forces a fresh layout that has to read its positions from storage. The count of 1
  // is the worker of the first `show`, and the empty list means that nothing was written.
  await show({ key: 'again' })
  expect([layout.positions, layoutWorkers.started.length, execute.mock.calls]).toEqual([before, 1, []])
})

test('a scan that finds nothing new keeps the positions and reads nothing', async () => {
  await show()
  const { positions } = layout
  const select = vi.spyOn(database.connection, 'select')
  // The first render pauses the layout as a scan does. The second passes a new map object that
  // shares its `edges`, which stand for the shape. Nothing is awaited, so the layout must be ready
  // at once.
  act(() => view.render(<View paused canPrune={false} />))
  act(() => view.render(<View map={{ ...MAP }} />))
  expect([layout.positions === positions, layout.busy, select.mock.calls]).toEqual([true, false, []])
})

test('a new link moves nothing, so the stored layout is not fetched for it', async () => {
  await show()
  const select = vi.spyOn(database.connection, 'select')
  await show({ map: testMap({ ...PAGES, 'concepts/Mud.md': { topic: 'Lakes', outLinks: ['questions/Lakes.md'] } }) })
  // Looks for the layout's key instead of expecting no queries, because `settle` itself reads the
  // groups.
  expect(JSON.stringify(select.mock.calls)).not.toContain(LAYOUT_KEY)
})

test.each(['open', 'closed'])('a topic and a page that are renamed while the map is %s move nothing', async (state) => {
  await show()
  await drag(MUD)
  await drag(LOOSE, { x: -900, y: 0 })
  const before = JSON.stringify([...layout.positions])
  // Works on JSON text, so one function renames both the pages and the ids in the positions:
  // "page:questions/Lakes.md" becomes "page:questions/Ponds.md".
  const renamed = (text: string) => JSON.parse(text.replaceAll('Lakes', 'Ponds').replaceAll('Loose', 'Free'))
  // Unmounts the hook, which then no longer hears of the rename, so the new ids must come from
  // storage. In the open case the mounted layout is told as well.
  if (state === 'closed') act(() => view.render(null))
  await act(() => handOnPlace('/wiki', 'questions/Lakes.md', 'questions/Ponds.md'))
  await act(() => handOnPlace('/wiki', '输出/Loose.md', '输出/Free.md'))
  await show({ map: testMap(renamed(JSON.stringify(PAGES))) })
  const expected = new Map(renamed(before))
  expect([layout.positions, await readRootLayout('/wiki')]).toEqual([expected, expected])
})

test('a page that has no topic in the middle of a rename keeps its place', async () => {
  await show()
  await drag(MUD)
  const renaming = Promise.withResolvers<void>()
  // The maps stay paused until `renaming` is resolved. Waiting for the returned promise here would
  // block the test, hence `void`.
  act(() => void withMapsPaused(() => renaming.promise))
  act(() => view.render(<View map={testMap({ ...PAGES, 'concepts/Mud.md': { topic: 'Ponds' } })} />))
  await settle()
  // The complete map is back before the pause ends, so the layout does not act on the one in which
  // Mud's topic has no page.
  act(() => view.render(<View />))
  await act(async () => renaming.resolve())
  await show()
  expect([layoutWorkers.started.length, layout.positions.get(MUD)]).toEqual([1, FAR])
})

test('a scan during the first layout does not make it begin again', async () => {
  layoutWorkers.isBusy = true
  await show()
  // Pausing and resuming must keep the worker that is already computing: the single `answer` below
  // has to be enough.
  await show({ paused: true, canPrune: false })
  await show()
  await act(async () => layoutWorkers.started[0]?.answer())
  expect([layoutWorkers.started.length, layout.busy, layout.positions.size]).toEqual([1, false, 6])
})

test('only a complete map forgets deleted nodes and moves those that changed their group', async () => {
  await show()
  await drag(MUD)
  const { '输出/Loose.md': _, ...kept } = PAGES
  const map = testMap({ ...kept, 'concepts/Mud.md': { topic: 'Tides' } })
  // With `canPrune` false, the missing Loose stays stored, and Mud's change of topic starts no
  // second worker.
  await show({ map, canPrune: false })
  expect([layoutWorkers.started.length, (await readRootLayout('/wiki')).has(LOOSE)]).toEqual([1, true])

  await show({ map })
  // Mud now belongs to Tides, so its old position is left out of the request and the layout is
  // free to place it there.
  expect(layoutWorkers.started[1]?.request?.positions.has(MUD)).toBe(false)
  const [points, groups] = [await readRootLayout('/wiki'), await readRootGroups('/wiki')]
  expect([points.has(LOOSE), groups.has(LOOSE), groups.get(MUD)]).toEqual([
    false,
    false,
    'member:page:questions/Tides.md',
  ])
})

test('all unclassified nodes get new places when one more joins them', async () => {
  await show()
  await drag(LOOSE)
  await show({ map: testMap({ ...PAGES, '输出/More.md': {} }) })
  const [loose, more] = [LOOSE, 'page:输出/More.md'].map((id) => layout.positions.get(id))
  // Compares the two nodes only with each other, 104 apart on one row, so it holds wherever the
  // layout puts them.
  expect(more).toEqual({ x: (loose?.x ?? 0) + 104, y: loose?.y })
})

test('known nodes are shown during a computation, and a drag wins over its result', async () => {
  await show()
  layoutWorkers.isBusy = true
  await show({ key: 'again', map: GROWN })
  expect([layout.busy, layout.positions.size]).toEqual([true, 6])
  // The worker got a copy of its request before this drag, so its answer holds Mud's old place.
  // The stored FAR shows that the drag was put over the result.
  await drag(MUD)
  act(() => layoutWorkers.started[1]?.answer())
  await settle()
  const stored = await readRootLayout('/wiki')
  expect([layout.busy, stored.size, stored.get(MUD), layoutWorkers.started[1]?.isStopped]).toEqual([
    false,
    7,
    FAR,
    true,
  ])
})

test('a drag that ends during a scan is saved, but never an infinite position', async () => {
  await show()
  // The map has a single node now, but a paused layout keeps its positions: six are still stored
  // at the end.
  await show({ map: testMap({ 'concepts/Mud.md': {} }), paused: true })
  await drag(MUD)
  // JSON writes NaN and Infinity as null, and a null coordinate makes the setting unreadable, as
  // the test of damaged settings shows. So neither a drag nor a direct save may store one.
  await drag(MUD, { x: Number.NaN, y: 0 })
  await saveRootLayout('/wiki', new Map([[MUD, { x: 0, y: Infinity }]]), [], false)
  const stored = await readRootLayout('/wiki')
  expect([stored.size, stored.get(MUD), layout.positions.get(MUD)]).toEqual([6, FAR, FAR])
})

test('a newly chosen folder starts without the positions, the worker and the drag of the folder before', async () => {
  await show()
  const before = await readRootLayout('/wiki')
  layoutWorkers.isBusy = true
  // Starts a second worker that is still computing when the folder changes.
  await show({ map: GROWN })
  await show({ root: '/other', map: testMap({ 'questions/Bees.md': {} }), canPrune: false })
  expect([layout.positions.size, layout.busy, layoutWorkers.started[1]?.isStopped]).toEqual([0, true, true])
  // Mud is no node of the new folder's map, so this drag must leave no entry in either folder.
  await drag(MUD)
  act(() => layoutWorkers.started[2]?.answer())
  await settle()
  expect([...(await readRootLayout('/other')).keys()]).toEqual(['page:questions/Bees.md'])
  expect(await readRootLayout('/wiki')).toEqual(before)
})

// Broken JSON, a list in place of an object, and a null coordinate. The last one is under
// "/other", so damage in one folder's entry also stops writes for "/wiki".
test.each(['{"/wiki":', '[]', '{"/other":{"a":{"x":1,"y":null}}}'])(
  'the damaged setting %s is never overwritten',
  async (text) => {
    await saveSetting(LAYOUT_KEY, text)
    await show()
    await drag(MUD)
    expect([layout.error, await readSetting(LAYOUT_KEY)]).toEqual([i18n.t('map:layout.readFailed'), text])

    await saveSetting(LAYOUT_KEY, '{}')
    // The failed read is not repeated by itself: the repaired setting is read after `retry`.
    act(() => layout.retry())
    await show()
    expect([layout.error, layout.positions.size]).toEqual([null, 6])
  },
)

test('a failed computation and a failed save show an error and can be tried again', async () => {
  layoutWorkers.isBusy = true
  await show()
  act(() => layoutWorkers.started[0]?.onerror?.({ message: 'out of memory' }))
  await settle()
  expect([layout.busy, layout.error]).toEqual([false, i18n.t('map:layout.computeFailed')])
  layoutWorkers.isBusy = false
  act(() => layout.retry())
  await show()

  // Only the next write fails, so the one that `retry` causes succeeds. Until then the dragged
  // place stays on view, though it is not stored.
  vi.spyOn(database.connection, 'execute').mockRejectedValueOnce(new Error('disk full'))
  await drag(MUD)
  expect([layout.error, layout.positions.get(MUD)]).toEqual([i18n.t('map:layout.saveFailed'), FAR])
  act(() => layout.retry())
  await show()
  expect([layout.error, (await readRootLayout('/wiki')).get(MUD)]).toEqual([null, FAR])
})
