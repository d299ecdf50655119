/*
 * Pins down the geometry of dragging a tab: where a release at a point lands, and how far each tab
 * of a strip moves meanwhile. Both tables use plain numbers, so no DOM is needed.
 */
import { expect, test } from 'vitest'
import type { TabPane } from '../../wiki/tabs/tabsState.ts'
import { tabsFrom } from '../../wiki/testing/tabLayouts.ts'
import { type TabDropTarget, type TabStripsSnapshot, tabDropTarget, tabShifts } from './tabDrop.ts'

/**
 * The middles of a, b and c lie at 50, 150 and 250.
 */
const snapshot: TabStripsSnapshot = {
  strips: [
    {
      paneId: 'left',
      rect: { left: 0, right: 500, top: 0, bottom: 36 },
      tabs: ['a', 'b', 'c'].map((id, place) => ({ id, middle: 50 + 100 * place })),
    },
    { paneId: 'right', rect: { left: 501, right: 1000, top: 0, bottom: 36 }, tabs: [] },
  ],
  dropArea: { left: 0, right: 1000, top: 0, bottom: 800 },
}

// The dragged b is not counted. At x = 250 only a is passed, giving index 1; at 251 c is passed
// too, giving 2. Bounds are inclusive at y = 36 and at x = 150 and 850.
test.each<[number, number, TabDropTarget | null]>([
  [10, 20, { kind: 'strip', paneId: 'left', index: 0 }],
  [250, 36, { kind: 'strip', paneId: 'left', index: 1 }],
  [251, 20, { kind: 'strip', paneId: 'left', index: 2 }],
  [990, 20, { kind: 'strip', paneId: 'right', index: 0 }],
  [150, 400, { kind: 'edge', side: 'left' }],
  [850, 400, { kind: 'edge', side: 'right' }],
  [849, 400, null],
  [990, 801, null],
])('the middle tab released at %d, %d lands on %o', (x, y, target) => {
  expect(tabDropTarget(snapshot, 'b', x, y)).toEqual(target)
})

// Shifts are listed for M, p, a, b, c. The dragged tab moves by `dx`, 7; others move by its width,
// 100, or stay.
test.each<[string, string, number, number[]]>([
  ['tabs that are passed make room', 'a', 3, [0, 0, 7, -100, -100]],
  ['pinned tabs make no room for an unpinned one', 'c', 0, [0, 0, 100, 100, 7]],
  ['a pinned tab cannot push unpinned ones aside', 'p', 3, [0, 7, 0, 0, 0]],
  ['a tab from the other pane pushes the rest aside', 'other', 2, [0, 0, 0, 100, 100]],
])('%s', (_name, tabId, index, shifts) => {
  const pane = tabsFrom('M* +p a b c').panes[0] as TabPane
  const target = { kind: 'strip', paneId: 'left', index } as const
  // With the main tab hidden, `index` counts from p, but M keeps its place in the result.
  expect(tabShifts(pane, { tabId, paneId: 'left', pinned: tabId === 'p', width: 100, dx: 7, target }, true)).toEqual(
    shifts,
  )
})
