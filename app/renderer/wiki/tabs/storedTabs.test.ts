/*
 * Writes layouts to localStorage, or hands raw stored values to restoreTabsState, and checks what
 * is restored, for the most part as a one-line layout. M is the main page that layouts are
 * restored for, and the page named gone counts as deleted. Storage is emptied before each test,
 * because renaming and closing go through every stored layout and a leftover key could change the
 * outcome.
 */
import { beforeEach, expect, test } from 'vitest'
import { lineOf, tabsFrom } from '../testing/tabLayouts.ts'
import {
  closeStoredTabsInFront,
  loadTabsState,
  moveStoredTabsKey,
  renameStoredTabs,
  restoreTabsState,
  saveTabsState,
} from './storedTabs.ts'
import { findTabByRel } from './tabsState.ts'

const exists = (rel: string) => rel !== 'gone'
const main = { rel: 'M', main: true }
const stored = (key: string) => {
  const state = loadTabsState(`pageTabs:${key}`, 'M', exists)
  return state && lineOf(state)
}

beforeEach(() => localStorage.clear())

test.each(['M*', 'M +a b* |> c d*', 'a* | M* b'])('the layout %s comes back as it was stored', (line) => {
  saveTabsState('pageTabs:M', tabsFrom(line))
  expect(stored('M')).toBe(line)
})

test.each(['', '{"panes":', 'null', '[]', '{"panes":7}', '{"panes":[null,{"tabs":[3,{"rel":""}]}]}'])(
  'the damaged layout %j restores nothing',
  (text) => {
    localStorage.setItem('pageTabs:M', text)
    expect(stored('M')).toBeNull()
  },
)

// `active` counts the stored tabs, before any is dropped or sorted. With the tabs out of order it
// is missing and read as 0, which still means a, although a ends up last. Where index 1 is the
// deleted page, the last remaining tab becomes active.
test.each<[string, unknown[], string]>([
  ['a third pane', [{ tabs: [main] }, { tabs: [{ rel: 'a' }] }, { tabs: [{ rel: 'b' }] }], 'M* |> a*'],
  ['a pane of deleted pages', [{ tabs: [main] }, { tabs: [{ rel: 'gone' }] }], 'M*'],
  ['no main tab', [{ tabs: [{ rel: 'a' }] }, { tabs: [{ rel: 'M' }] }], 'M a*'],
  ['a main tab of an older name, and a second one', [{ tabs: [{ ...main, rel: 'old' }, main] }], 'M*'],
  ['a page twice', [{ tabs: [main, { rel: 'a' }] }, { tabs: [{ rel: 'a' }, { rel: 'b' }] }], 'M* a |> b*'],
  ['tabs out of order', [{ tabs: [{ rel: 'a' }, { rel: 'b', pinned: true }, main] }], 'M +b a*'],
  ['an active tab that is gone', [{ tabs: [main, { rel: 'gone' }, { rel: 'a' }], active: 1 }], 'M a*'],
])('the rest of a layout with %s is restored', (_name, panes, expected) => {
  const state = restoreTabsState({ panes, focusedPane: 1 }, 'M', exists)
  expect(state && lineOf(state)).toBe(expected)
})

// The cursor moves back by the deleted pages before it: 2 in [a, gone, b] becomes 1. When the
// entry there is not b, the tab's own rel, or some entry is no string, the history shrinks to [b].
test.each([
  [['a', 'gone', 'b'], 2, ['a', 'b'], 1],
  [['b', 'gone', 'a'], 0, ['b', 'a'], 0],
  [['a', 'b'], 0, ['b'], 0],
  [['a', 7], 1.5, ['b'], 0],
])('the history %j at %d is restored as %j at %d', (history, cursor, kept, place) => {
  const state = restoreTabsState({ panes: [{ tabs: [main, { rel: 'b', history, cursor }] }] }, 'M', exists)
  expect(state && findTabByRel(state, 'b')?.tab).toMatchObject({ history: kept, cursor: place })
})

test('a rename changes every stored layout; the page keeps its own unless the new name has one already', () => {
  saveTabsState('pageTabs:a', tabsFrom('M x*'))
  saveTabsState('pageTabs:c', tabsFrom('M y*'))
  saveTabsState('pageTabs:inbox', tabsFrom('M a* | c*'))
  localStorage.setItem('pageTabs:damaged', '{')
  renameStoredTabs('a', 'b')
  renameStoredTabs('c', 'b')
  expect(Object.keys(localStorage).sort()).toEqual(['pageTabs:b', 'pageTabs:damaged', 'pageTabs:inbox'])
  // The second rename leaves b in both panes of the inbox layout; restoring keeps the first and
  // drops the right pane, which is then empty.
  expect([stored('b'), stored('inbox')]).toEqual(['M x*', 'M b*'])
})

test('the tabs in front are closed in every stored layout, except the main ones', () => {
  saveTabsState('pageTabs:a', tabsFrom('M x b* |> c*'))
  saveTabsState('pageTabs:b', tabsFrom('M* b | x y*'))
  localStorage.setItem('pageTabs:damaged', '{')
  closeStoredTabsInFront()
  expect([stored('a'), stored('b')]).toEqual(['M x*', 'M* b | x*'])
})

test("a renamed topic's layout replaces what an earlier page of that name left", () => {
  saveTabsState('pageTabs:a', tabsFrom('M x*'))
  saveTabsState('pageTabs:b', tabsFrom('M y*'))
  // Here the moved layout wins, whereas renameStoredTabs keeps the one that the new name has.
  moveStoredTabsKey('a', 'b')
  expect([stored('a'), stored('b')]).toEqual([null, 'M x*'])
})
