/*
 * Plays actions through pageTabsReducer on small layouts and compares the outcome with the layout
 * expected, both written as one line of text. In such a line M is the main tab, * follows the
 * active tab of a pane, + precedes a pinned tab, | parts two panes, and |> puts the focus on the
 * right one. A tab built from a line has its letter as both id and rel, and the panes answer to
 * left and right. The last test walks at random instead, checking after each step the rules that a
 * layout must keep.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { expect, test } from 'vitest'
import { lineOf, tabsFrom } from '../testing/tabLayouts.ts'
import { type PageTabsAction, pageTabsReducer } from './pageTabsReducer.ts'
import { tabOrderRank } from './storedTabs.ts'
import { allTabs, findTabByRel, initialTabsState, normalizeTabsState, type PageTabsState } from './tabsState.ts'

const after = (line: string, ...actions: PageTabsAction[]) => actions.reduce(pageTabsReducer, tabsFrom(line))
const reopen: PageTabsAction = { type: 'reopenClosed' }

// Indexes count the main tab and are clamped to the tab's own group. Reordering b from 3 to 0 in M
// +p a b takes b out, finds two pinned tabs, and so puts it at 2, right after p. Moving p to 9
// within M +p +q a stops at 2, the last pinned place once p is out.
test.each<[string, PageTabsAction, string]>([
  ['M a* b', { type: 'open', rel: 'c' }, 'M a b c*'],
  ['M a*', { type: 'open', rel: 'c', background: true }, 'M a* c'],
  ['M* | a b*', { type: 'open', rel: 'a' }, 'M* |> a* b'],
  ['M* |> a*', { type: 'open', rel: 'b', pane: 'left' }, 'M b* | a*'],
  ['M a* b', { type: 'navigate', tabId: 'a', rel: 'c' }, 'M c* b'],
  ['M a* | b*', { type: 'navigate', tabId: 'a', rel: 'b' }, 'M a* |> b*'],
  ['M a* b c', { type: 'close', tabId: 'a' }, 'M b* c'],
  ['M a b*', { type: 'close', tabId: 'b' }, 'M a*'],
  ['M* |> a*', { type: 'close', tabId: 'a' }, 'M*'],
  ['M a* | b*', { type: 'closeRel', rel: 'b' }, 'M a*'],
  ['M* +a b c', { type: 'closeOthers', tabId: 'b' }, 'M b*'],
  ['M +a +b c d*', { type: 'closeRight', tabId: 'a' }, 'M +a +b*'],
  ['M* +p a b', { type: 'togglePin', tabId: 'b' }, 'M* +p +b a'],
  ['M* +p +q a', { type: 'togglePin', tabId: 'p' }, 'M* +q p a'],
  ['M* +p a b', { type: 'reorder', pane: 'left', from: 3, to: 0 }, 'M* +p b a'],
  ['M* +p +q a', { type: 'moveToPane', tabId: 'p', pane: 'left', index: 9 }, 'M* +q +p a'],
  ['M a* b | c* d', { type: 'moveToPane', tabId: 'a', pane: 'right', index: 1 }, 'M b* |> c a* d'],
  ['M* |> a*', { type: 'moveToPane', tabId: 'a', pane: 'left' }, 'M a*'],
  ['M a*', { type: 'split', tabId: 'a', side: 'right' }, 'M* |> a*'],
  ['M a*', { type: 'split', tabId: 'a', side: 'left' }, 'a* | M*'],
  ['M* |> a b*', { type: 'split', tabId: 'b', side: 'left' }, 'M b* | a*'],
  ['M a*', { type: 'openBeside', rel: 'b' }, 'M a* |> b*'],
  ['M a* b', { type: 'openBeside', rel: 'b' }, 'M a* |> b*'],
  ['M* |> a* b', { type: 'openBeside', rel: 'b', from: 'right' }, 'M b* | a*'],
  ['M* | a* b', { type: 'openBeside', rel: 'b', from: 'left' }, 'M* |> a b*'],
  ['M a* |> +b c*', { type: 'closePane', pane: 'right' }, 'M a*'],
  ['M a* | +b* c', { type: 'closePane', pane: 'left' }, 'M +b* c'],
  ['M a* | b*', { type: 'reset', rel: 'N' }, 'N*'],
])('the tabs %s become, after %o, %s', (before, action, expected) => {
  expect(lineOf(after(before, action))).toBe(expected)
})

// The reasons differ: M may not be closed, moved or unpinned, b is not in the left pane, a is at
// the start of its history, and nothing has been closed yet. The reorder does build a new list,
// but index 0 is clamped back to 1, behind M, so the list equals the old one.
test.each<PageTabsAction>([
  { type: 'close', tabId: 'M' },
  { type: 'close', tabId: 'unknown' },
  { type: 'togglePin', tabId: 'M' },
  { type: 'split', tabId: 'M', side: 'right' },
  { type: 'moveToPane', tabId: 'M', pane: 'right' },
  { type: 'openBeside', rel: 'M' },
  { type: 'activate', pane: 'left', tabId: 'a' },
  { type: 'activate', pane: 'left', tabId: 'b' },
  { type: 'focusPane', pane: 'left' },
  { type: 'focusPane', pane: 'unknown' },
  { type: 'clearAnchor' },
  { type: 'clearStartEditing', tabId: 'a' },
  { type: 'reorder', pane: 'left', from: 1, to: 0 },
  { type: 'renameRel', from: 'x', to: 'y' },
  { type: 'back', tabId: 'a' },
  reopen,
])('the action %o changes nothing, and so nothing is drawn again', (action) => {
  const state = tabsFrom('M a* | b*')
  expect(pageTabsReducer(state, action)).toBe(state)
})

test('closed tabs come back rightmost first and as they were, and only the last ten are remembered', () => {
  const closed = after('M* +a b c', { type: 'closeOthers', tabId: 'M' })
  // The closed tabs are stored as c, b, a, and reopening takes from the front. Since a is still
  // pinned, it goes back behind M instead of to the end.
  const steps = [1, 2, 3].map((count) => lineOf(Array(count).fill(reopen).reduce(pageTabsReducer, closed)))
  expect(steps).toEqual(['M c*', 'M c b*', 'M +a* c b'])
  const many = after('M* a b c d e f g h i j k l', { type: 'closeRight', tabId: 'M' })
  expect(many.closed.map(({ rel }) => rel).join('')).toBe('lkjihgfedc')
})

test('a link followed after going back cuts off what lay ahead', () => {
  const go = (rel: string): PageTabsAction => ({ type: 'navigate', tabId: 'a', rel })
  const state = after('M a*', go('b'), go('c'), { type: 'back', tabId: 'a' }, go('d'))
  expect(findTabByRel(state, 'd')?.tab).toMatchObject({ id: 'a', history: ['a', 'b', 'd'], cursor: 2 })
})

test('a rename reaches histories, closed tabs and the anchor', () => {
  // Tab a must leave page a first: while it still shows that page, navigating b there would only
  // activate tab a.
  const state = after(
    'M a* b',
    { type: 'navigate', tabId: 'a', rel: 'c' },
    { type: 'navigate', tabId: 'b', rel: 'a', blockId: 'ab12' },
    { type: 'close', tabId: 'b' },
    { type: 'renameRel', from: 'a', to: 'z' },
  )
  expect([findTabByRel(state, 'c')?.tab.history, state.closed[0]?.rel, state.anchor?.rel]).toEqual([
    ['z', 'c'],
    'z',
    'z',
  ])
})

test('asking twice for the same place scrolls twice, and a request to edit reaches a tab that is open already', () => {
  const ask: PageTabsAction = { type: 'open', rel: 'a', blockId: 'ab12', editing: true }
  expect(after('M* a', ask, ask).anchor?.seq).not.toBe(after('M* a', ask).anchor?.seq)
  expect(findTabByRel(after('M* a', ask), 'a')?.tab.startEditing).toBe(true)
  expect(findTabByRel(after('M* a', ask, { type: 'close', tabId: 'a' }, reopen), 'a')?.tab.startEditing).toBeUndefined()
})

for (const seed of seedsWith(1, 4711)) {
  test(`whatever is done, the layout stays sound, seed ${seed}`, () => {
    const { pick } = seededRandom(seed)
    let state: PageTabsState = initialTabsState('M')
    for (let step = 0; step < 3000; step++) {
      const tab = pick(allTabs(state))
      const [tabId, pane, rel] = [tab.id, pick(state.panes).id, pick([...'Mabcdef'])]
      // The main tab gets a reopen instead of a navigation, since navigating would change its rel
      // and the check below expects it to stay on M.
      const action = pick<PageTabsAction>([
        { type: 'open', rel, pane },
        { type: 'open', rel, background: true },
        tab.main ? reopen : { type: 'navigate', tabId, rel },
        { type: pick(['close', 'closeOthers', 'closeRight'] as const), tabId },
        { type: pick(['togglePin', 'back', 'forward'] as const), tabId },
        { type: 'moveToPane', tabId, pane, index: pick([0, 1, 2, 9]) },
        { type: 'split', tabId, side: pick(['left', 'right'] as const) },
        { type: 'openBeside', rel, from: pane },
        { type: 'closePane', pane },
        reopen,
      ])
      state = pageTabsReducer(state, action)

      const tabs = allTabs(state)
      const ids = [...tabs, ...state.panes].map(({ id }) => id)
      const ranks = state.panes.map((each) => each.tabs.map(tabOrderRank))
      // Getting the same object back means that the action left no empty pane, and no active tab
      // or focus that points nowhere.
      expect(normalizeTabsState(state)).toBe(state)
      expect(state.panes.length).toBeLessThan(3)
      expect(tabs.filter(({ main }) => main).map(({ rel }) => rel)).toEqual(['M'])
      // A set drops duplicates, so its size matches the count only when no rel occurs twice,
      // within a pane or across both. Ids are compared over tabs and panes together.
      expect([new Set(tabs.map(({ rel }) => rel)).size, new Set(ids).size]).toEqual([tabs.length, ids.length])
      // Ranks are 0, 1 and 2 for main, pinned and other tabs, so a pane in order already reads
      // like [0, 1, 2, 2]. The default sort compares as text, which suits single digits.
      expect(ranks).toEqual(ranks.map((each) => each.toSorted()))
    }
  })
}
