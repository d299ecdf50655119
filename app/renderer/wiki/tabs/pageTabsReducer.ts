// Carries out everything that can be done with tabs. An action that changes nothing returns the very same state.

import { isSameList } from '@quillmere/core/isSameList.ts'
import {
  activateTab,
  closeTabsInPane,
  type FoundTab,
  findPane,
  findTabById,
  findTabByRel,
  initialTabsState,
  insertTab,
  moveTabToPane,
  newTab,
  normalizeTabsState,
  type OpenTabOptions,
  type PageTab,
  type PageTabsState,
  type TabPane,
  tabEditFlags,
  updatePane,
  updateTab,
  withoutTabs,
  withTabs,
} from './tabsState.ts'

export type SplitSide = 'left' | 'right'

type Place = { rel: string } & Pick<OpenTabOptions, 'blockId' | 'position'>
type OpenRequest = { rel: string; pane?: string | undefined } & OpenTabOptions

/** The actions for a single tab. */
type TabAction = { tabId: string } & (
  | { type: 'close' | 'closeOthers' | 'closeRight' | 'togglePin' | 'back' | 'forward' | 'clearStartEditing' }
  | ({ type: 'navigate' } & Place)
  | { type: 'activate'; pane: string }
  | { type: 'moveToPane'; pane: string; index?: number | undefined }
  | { type: 'split'; side: SplitSide }
)

export type PageTabsAction =
  | TabAction
  | { type: 'reset' | 'closeRel'; rel: string }
  | { type: 'replace'; state: PageTabsState }
  | { type: 'clearAnchor' | 'reopenClosed' }
  | ({ type: 'open' } & OpenRequest)
  | { type: 'openBeside'; rel: string; from?: string | undefined }
  | { type: 'focusPane' | 'closePane'; pane: string }
  | { type: 'renameRel'; from: string; to: string }
  | { type: 'reorder'; pane: string; from: number; to: number }

export function pageTabsReducer(state: PageTabsState, action: PageTabsAction): PageTabsState {
  if ('tabId' in action) {
    const found = findTabById(state, action.tabId)
    return found ? actOnTab(state, found, action) : state
  }
  switch (action.type) {
    case 'reset':
      // The fresh layout starts with fixed ids, but the counter runs on from the old state: seq 7
      // becomes 8 instead of falling back to 1, so the ids made next do not start over.
      return { ...initialTabsState(action.rel), seq: state.seq + 1 }
    case 'replace':
      // Normalizing mends empty panes, active tabs and focus only; the caller must supply tabs in
      // the right order and without duplicate rels.
      return normalizeTabsState(action.state)
    case 'clearAnchor':
      return state.anchor ? { ...state, anchor: null } : state
    case 'open':
      // The anchor takes its number first: with seq 5 it gets 5, a new tab becomes tab-6, and the
      // counter ends at 7.
      return open(withAnchor(state, action), action)
    case 'openBeside':
      return openBeside(state, action.rel, action.from)
    case 'focusPane':
      return findPane(state, action.pane) && state.focusedPane !== action.pane
        ? { ...state, focusedPane: action.pane }
        : state
    case 'closeRel':
      return state.panes.reduce((rest, pane) => {
        const showing = pane.tabs.filter(({ rel }) => rel === action.rel)
        return closeTabsInPane(rest, pane.id, showing)
      }, state)
    case 'closePane':
      return closePane(state, action.pane)
    case 'reopenClosed':
      return reopenClosed(state)
    case 'renameRel':
      return renameRel(state, action.from, action.to)
    case 'reorder': {
      // `from` indexes the whole pane, main tab included, while `to` counts after the tab has been
      // taken out. Moving a from 1 to 2 in [M, a, b, c] gives [M, b, a, c]. A `from` outside the
      // list changes nothing.
      const tab = findPane(state, action.pane)?.tabs[action.from]
      return tab ? moveTabToPane(state, tab.id, action.pane, action.to) : state
    }
  }
}

function actOnTab(state: PageTabsState, found: FoundTab, action: TabAction): PageTabsState {
  const { pane, index, tab } = found
  switch (action.type) {
    case 'clearStartEditing':
      return updateTab(state, tab.id, withoutEditFlags)
    case 'activate':
      return pane.id === action.pane ? show(state, found) : state
    case 'navigate': {
      // The anchor is set even when the tab shows the page already, so a link to a block on the
      // same page is honoured without adding a history entry.
      const anchored = withAnchor(state, action)
      if (tab.rel === action.rel) return anchored
      return goTo(anchored, tab, [...tab.history.slice(0, tab.cursor + 1), action.rel], tab.cursor + 1)
    }
    case 'back':
      return goTo(state, tab, tab.history, tab.cursor - 1)
    case 'forward':
      return goTo(state, tab, tab.history, tab.cursor + 1)
    case 'close':
      return closeTabsInPane(state, pane.id, [tab])
    case 'closeOthers':
      // Pinned tabs close too, while closeTabsInPane spares the main one. The tab is shown
      // afterwards because another may have been active or have become so.
      return show(closeTabsInPane(state, pane.id, pane.tabs.toSpliced(index, 1)), found)
    case 'closeRight':
      return closeTabsInPane(state, pane.id, unpinnedTabsAfter(pane, index))
    case 'togglePin': {
      if (tab.main) return state
      // The tab lands on the border between the pinned tabs and the others, whether it is pinned or unpinned.
      const flipped = { ...tab, pinned: !tab.pinned }
      // Without an index a newly pinned tab goes last among the pinned ones; index 0 is clamped up
      // to the first unpinned place. Unpinning p in [M, p, q, a] leaves two pinned tabs, so p
      // lands at 2: [M, q, p, a].
      return withTabs(state, pane, insertTab(pane.tabs.toSpliced(index, 1), flipped, flipped.pinned ? undefined : 0))
    }
    case 'moveToPane':
      return moveTabToPane(state, tab.id, action.pane, action.index)
    case 'split':
      return split(state, found, action.side)
  }
}

export function unpinnedTabsAfter(pane: TabPane, index: number): PageTab[] {
  return pane.tabs.slice(index + 1).filter((tab) => !tab.pinned)
}

/**
 * Uses only the two ids, so a tab looked up before the state changed will do, as long as it is
 * still in that pane.
 */
function show(state: PageTabsState, { pane, tab }: FoundTab): PageTabsState {
  return activateTab(state, pane.id, tab.id)
}

function withAnchor(state: PageTabsState, { rel, blockId, position }: Place): PageTabsState {
  if (!blockId && !position) return state
  return { ...state, anchor: { rel, blockId, position, seq: state.seq }, seq: state.seq + 1 }
}

/**
 * Returns the same object when neither flag is set, which lets updateTab keep the state unchanged.
 */
function withoutEditFlags(tab: PageTab): PageTab {
  const { startEditing, focusTitle, ...rest } = tab
  return startEditing || focusTitle ? rest : tab
}

function open(state: PageTabsState, request: OpenRequest): PageTabsState {
  const flags = tabEditFlags(request)
  const found = findTabByRel(state, request.rel)
  if (found) {
    // A page that is open stays in its pane, whatever pane was requested. The flags are checked
    // first because the spread would make a new tab, and so a new state, even with nothing to add.
    const asked =
      Object.keys(flags).length > 0 ? updateTab(state, found.tab.id, (tab) => ({ ...tab, ...flags })) : state
    return request.background ? asked : show(asked, found)
  }
  const paneId = findPane(state, request.pane)?.id ?? state.focusedPane
  const tab = { ...newTab(`tab-${state.seq}`, request.rel), readOnly: request.readOnly === true, ...flags }
  const added = addTab(state, paneId, tab)
  return normalizeTabsState(request.background ? added : activateTab(added, paneId, tab.id))
}

/** Adds a tab, and advances the state's counter, from which the tab's id was made. */
function addTab(state: PageTabsState, paneId: string, tab: PageTab): PageTabsState {
  return { ...updatePane(state, paneId, (pane) => ({ ...pane, tabs: insertTab(pane.tabs, tab) })), seq: state.seq + 1 }
}

/**
 * Shows a page of the tab's history. If another tab already shows it, that tab is activated, and this one keeps its
 * page.
 */
function goTo(state: PageTabsState, tab: PageTab, history: readonly string[], cursor: number): PageTabsState {
  const rel = history[cursor]
  // Stepping before the first entry or past the last one reads undefined, which is where back and
  // forward stop.
  if (rel === undefined) return state
  const other = findTabByRel(state, rel)
  // The tab may find itself: renaming a to b turns the history [a, b] into [b, b], and going back
  // must still move the cursor.
  if (other && other.tab.id !== tab.id) return show(state, other)
  return updateTab(state, tab.id, () => ({ ...tab, rel, history, cursor }))
}

function split(state: PageTabsState, { pane, tab }: FoundTab, side: SplitSide): PageTabsState {
  if (tab.main) return state
  const [left, right] = state.panes
  if (left && right) return moveTabToPane(state, tab.id, (side === 'left' ? left : right).id)
  return pane.tabs.length < 2 ? state : withSecondPane(state, pane, tab, side)
}

/**
 * Replaces all panes, so it may be called only while `only` is the sole one. The tab may come from
 * that pane or be new, in which case taking it out removes nothing.
 */
function withSecondPane(state: PageTabsState, only: TabPane, tab: PageTab, side: SplitSide): PageTabsState {
  const kept = withoutTabs(only, [tab.id])
  const made = { id: `pane-${state.seq}`, tabs: [tab], activeId: tab.id }
  const panes = side === 'left' ? [made, kept] : [kept, made]
  return normalizeTabsState({ ...state, panes, focusedPane: made.id, seq: state.seq + 1 })
}

function openBeside(state: PageTabsState, rel: string, from: string | undefined): PageTabsState {
  const source = findPane(state, from) ?? state.panes[0]
  const found = findTabByRel(state, rel)
  if (!source || found?.tab.main) return state
  const other = state.panes.find((pane) => pane !== source)
  if (other) {
    // A page in the source pane moves across; one that is in the other pane already is just
    // activated there by open, and one that is not open is added there.
    return found?.pane === source ? moveTabToPane(state, found.tab.id, other.id) : open(state, { rel, pane: other.id })
  }
  if (found) return withSecondPane(state, source, found.tab, 'right')
  // The tab and the pane each use up a number: with seq 5 they become tab-5 and pane-6, and 7 is
  // left for the next.
  return withSecondPane({ ...state, seq: state.seq + 1 }, source, newTab(`tab-${state.seq}`, rel), 'right')
}

function closePane(state: PageTabsState, paneId: string): PageTabsState {
  const closing = findPane(state, paneId)
  const other = state.panes.find((pane) => pane !== closing)
  if (!closing || !other) return state
  const emptied = closeTabsInPane(state, paneId, closing.tabs)
  const main = closing.tabs.find((tab) => tab.main)
  // The main tab cannot close, so it keeps its pane alive; here it moves to the front of the other
  // pane, which becomes the only one. Closing the left pane of M a | +b c leaves M +b c, with a
  // among the closed tabs. Without the main tab, normalizing has already dropped the emptied pane.
  return main ? { ...emptied, panes: [{ ...other, tabs: [main, ...other.tabs] }], focusedPane: other.id } : emptied
}

function reopenClosed(state: PageTabsState): PageTabsState {
  const [newest, ...closed] = state.closed
  if (!newest) return state
  const rest = { ...state, closed }
  const found = findTabByRel(rest, newest.rel)
  if (found) return show(rest, found)
  const tab = { ...withoutEditFlags(newest), id: `tab-${state.seq}` }
  return activateTab(addTab(rest, state.focusedPane, tab), state.focusedPane, tab.id)
}

function renameRel(state: PageTabsState, from: string, to: string): PageTabsState {
  if (from === to) return state
  const moved = (rel: string) => (rel === from ? to : rel)
  // Tabs that do not mention the old path are returned as they are, so an unrelated rename keeps
  // the same state.
  const follow = (tab: PageTab) =>
    tab.rel === from || tab.history.includes(from)
      ? { ...tab, rel: moved(tab.rel), history: tab.history.map(moved) }
      : tab

  let renamed = state.panes.reduce((rest, pane) => withTabs(rest, pane, pane.tabs.map(follow)), state)
  const closed = state.closed.map(follow)
  if (!isSameList(closed, state.closed)) renamed = { ...renamed, closed }
  return state.anchor?.rel === from ? { ...renamed, anchor: { ...state.anchor, rel: to } } : renamed
}
