// The tabs of a workspace, in one or two panes, and the steps from which every change of them is made.
// Inside a pane the main tab stands first, then the pinned tabs, then the others. No two tabs show the same rel.

import { isSameList } from '@quillmere/core/isSameList.ts'
import type { ReaderPosition } from '../../library/position.ts'

export const CLOSED_TABS_MAX = 10

const BOOK_TAB_PREFIX = 'book:'
const FEED_ITEM_TAB_PREFIX = 'feed:'

export interface PageTab {
  readonly id: string
  /**
   * The thing that the tab shows: a page's path, a `bookTabRel`, a `feedItemTabRel`, or a key of the workspace's own.
   */
  readonly rel: string
  /** The rels that this tab has shown, oldest first. The one at `cursor` is `rel`. */
  readonly history: readonly string[]
  readonly cursor: number
  readonly readOnly: boolean
  readonly pinned: boolean
  /** True for the tab of the page that the workspace is for. It is always pinned and never closed. */
  readonly main?: true
  /** Requests that the page carries out once, when it is first shown. */
  readonly startEditing?: true
  readonly focusTitle?: true
}

export interface TabPane {
  readonly id: string
  readonly tabs: readonly PageTab[]
  readonly activeId: string
}

/** Asks the tab that shows `rel` to scroll to a block or a position, once. */
export interface TabAnchor {
  readonly rel: string
  readonly blockId?: string | undefined
  readonly position?: ReaderPosition | undefined
  /** The request's number, which tells two requests for the same place apart. */
  readonly seq: number
}

export interface PageTabsState {
  readonly panes: readonly TabPane[]
  /** The pane that has the keyboard and receives new tabs. */
  readonly focusedPane: string
  /** The closed tabs, newest first. */
  readonly closed: readonly PageTab[]
  readonly anchor: TabAnchor | null
  /** The number in the next id of a tab or pane. */
  readonly seq: number
}

export interface FoundTab {
  pane: TabPane
  index: number
  tab: PageTab
}

export interface OpenTabOptions {
  readOnly?: boolean | undefined
  blockId?: string | undefined
  position?: ReaderPosition | undefined
  background?: boolean | undefined
  editing?: boolean | undefined
  focusTitle?: boolean | undefined
}

export function bookTabRel(bookId: string): string {
  return BOOK_TAB_PREFIX + bookId
}

export function isSourceTabRel(rel: string): boolean {
  return rel.startsWith(BOOK_TAB_PREFIX)
}

export function bookIdFromTabRel(rel: string): string | null {
  return isSourceTabRel(rel) ? rel.slice(BOOK_TAB_PREFIX.length) : null
}

export function feedItemTabRel(itemId: string): string {
  return FEED_ITEM_TAB_PREFIX + itemId
}

export function feedItemIdOfTab(rel: string | undefined): string | null {
  return (rel?.startsWith(FEED_ITEM_TAB_PREFIX) && rel.slice(FEED_ITEM_TAB_PREFIX.length)) || null
}

export function newTab(id: string, rel: string): PageTab {
  return { id, rel, history: [rel], cursor: 0, readOnly: false, pinned: false }
}

export function newMainTab(id: string, rel: string): PageTab {
  return { ...newTab(id, rel), pinned: true, main: true }
}

export function initialTabsState(rel: string): PageTabsState {
  const panes = [{ id: 'pane-0', tabs: [newMainTab('tab-0', rel)], activeId: 'tab-0' }]
  return { panes, focusedPane: 'pane-0', closed: [], anchor: null, seq: 1 }
}

export function tabEditFlags({ editing, focusTitle }: OpenTabOptions): Pick<PageTab, 'startEditing' | 'focusTitle'> {
  return { ...(editing && { startEditing: true }), ...(focusTitle && { focusTitle: true }) }
}

export function allTabs(state: PageTabsState): PageTab[] {
  return state.panes.flatMap((pane) => pane.tabs)
}

export function findPane(state: PageTabsState, paneId: string | undefined): TabPane | null {
  return state.panes.find(({ id }) => id === paneId) ?? null
}

export function findTabById(state: PageTabsState, tabId: string): FoundTab | null {
  return findTab(state, (tab) => tab.id === tabId)
}

export function findTabByRel(state: PageTabsState, rel: string): FoundTab | null {
  return findTab(state, (tab) => tab.rel === rel)
}

function findTab(state: PageTabsState, matches: (tab: PageTab) => boolean): FoundTab | null {
  for (const pane of state.panes) {
    const index = pane.tabs.findIndex(matches)
    const tab = pane.tabs[index]
    if (tab) return { pane, index, tab }
  }
  return null
}

export function activeTabOf(state: PageTabsState, paneId: string): PageTab | null {
  const pane = findPane(state, paneId)
  return pane?.tabs.find(({ id }) => id === pane.activeId) ?? null
}

export function focusedTab(state: PageTabsState): PageTab | null {
  return activeTabOf(state, state.focusedPane)
}

export function mainPane(state: PageTabsState): TabPane {
  const pane = findTab(state, (tab) => tab.main === true)?.pane ?? state.panes[0]
  if (!pane) throw new Error('A tab layout has at least one pane')
  return pane
}

export function updatePane(state: PageTabsState, paneId: string, update: (pane: TabPane) => TabPane): PageTabsState {
  const panes = state.panes.map((pane) => (pane.id === paneId ? update(pane) : pane))
  return isSameList(panes, state.panes) ? state : { ...state, panes }
}

export function updateTab(state: PageTabsState, tabId: string, update: (tab: PageTab) => PageTab): PageTabsState {
  const found = findTabById(state, tabId)
  if (!found) return state
  return withTabs(state, found.pane, found.pane.tabs.with(found.index, update(found.tab)))
}

/** Returns the state with these tabs in the pane, or the same state when the pane holds exactly these already. */
export function withTabs(state: PageTabsState, pane: TabPane, tabs: readonly PageTab[]): PageTabsState {
  return isSameList(tabs, pane.tabs) ? state : updatePane(state, pane.id, () => ({ ...pane, tabs }))
}

export function activateTab(state: PageTabsState, paneId: string, tabId: string): PageTabsState {
  const shown = updatePane(state, paneId, (pane) => (pane.activeId === tabId ? pane : { ...pane, activeId: tabId }))
  return shown.focusedPane === paneId ? shown : { ...shown, focusedPane: paneId }
}

/**
 * Returns the place nearest to `index` that a pinned or unpinned tab may take; without an index, the last such place.
 */
export function tabInsertIndex(tabs: readonly PageTab[], pinned: boolean, index?: number): number {
  const pinnedCount = tabs.filter((tab) => tab.main || tab.pinned).length
  const [first, last] = pinned ? [tabs[0]?.main ? 1 : 0, pinnedCount] : [pinnedCount, tabs.length]
  return Math.max(first, Math.min(index ?? last, last))
}

export function insertTab(tabs: readonly PageTab[], tab: PageTab, index?: number): PageTab[] {
  return tabs.toSpliced(tabInsertIndex(tabs, tab.pinned, index), 0, tab)
}

/** Returns the index into the pane's tabs for a place in a strip, which may hide the main tab. */
export function paneTabIndex(pane: TabPane, index: number, skipsMain: boolean): number {
  return skipsMain && pane.tabs[0]?.main ? index + 1 : index
}

/**
 * Returns the pane without these tabs. When the active one is among them, the next one to its right becomes active,
 * else the last one.
 */
export function withoutTabs(pane: TabPane, tabIds: readonly string[]): TabPane {
  const stays = (tab: PageTab) => !tabIds.includes(tab.id)
  const tabs = pane.tabs.filter(stays)
  const activeIndex = pane.tabs.findIndex(({ id }) => id === pane.activeId)
  const active = pane.tabs.slice(activeIndex).find(stays) ?? tabs.at(-1)
  return { ...pane, tabs, activeId: active?.id ?? '' }
}

export function closeTabsInPane(state: PageTabsState, paneId: string, tabs: readonly PageTab[]): PageTabsState {
  const closing = tabs.filter((tab) => !tab.main)
  if (closing.length === 0) return state
  const ids = closing.map(({ id }) => id)
  return normalizeTabsState({
    ...updatePane(state, paneId, (pane) => withoutTabs(pane, ids)),
    closed: [...closing.reverse(), ...state.closed].slice(0, CLOSED_TABS_MAX),
  })
}

export function moveTabToPane(state: PageTabsState, tabId: string, paneId: string, index?: number): PageTabsState {
  const found = findTabById(state, tabId)
  const target = findPane(state, paneId)
  if (!found || found.tab.main || !target) return state
  const source = withoutTabs(found.pane, [tabId])
  if (target === found.pane) return withTabs(state, target, insertTab(source.tabs, found.tab, index))

  const taken = updatePane(state, source.id, () => source)
  const moved = withTabs(taken, target, insertTab(target.tabs, found.tab, index))
  return normalizeTabsState(activateTab(moved, paneId, tabId))
}

/** Drops empty panes, and points the active tabs and the focus at what exists. */
export function normalizeTabsState(state: PageTabsState): PageTabsState {
  const filled = state.panes.filter((pane) => pane.tabs.length > 0)
  const panes = (filled.length > 0 ? filled : state.panes).map((pane) =>
    pane.tabs.some(({ id }) => id === pane.activeId) ? pane : { ...pane, activeId: pane.tabs.at(-1)?.id ?? '' },
  )
  const focusedPane = (panes.find(({ id }) => id === state.focusedPane) ?? panes[0])?.id ?? state.focusedPane
  return isSameList(panes, state.panes) && focusedPane === state.focusedPane ? state : { ...state, panes, focusedPane }
}
