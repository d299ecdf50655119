// Tab layouts in the page's storage, one for each main page. What is read back may be old or damaged: a tab or pane
// that makes no sense is dropped, and the rest is restored.

import { isRecord } from '@quillmere/core/isRecord.ts'
import { readStored, store } from '../../platform/pageStorage.ts'
import {
  closeTabsInPane,
  newMainTab,
  normalizeTabsState,
  type PageTab,
  type PageTabsState,
  type TabPane,
} from './tabsState.ts'

export const PAGE_TABS_KEY_PREFIX = 'pageTabs:'

export type StoredTab = Pick<PageTab, 'rel' | 'history' | 'cursor' | 'readOnly' | 'pinned' | 'main'>

export interface StoredPageTabs {
  /** `active` and `focusedPane` are indexes. */
  panes: { tabs: StoredTab[]; active: number }[]
  focusedPane: number
}

export type PageExists = (rel: string) => boolean

export function pageTabsStorageKey(rel: string): string {
  return PAGE_TABS_KEY_PREFIX + rel
}

export function toStoredTabsState(state: PageTabsState): StoredPageTabs {
  const placeOf = (items: readonly { id: string }[], id: string) =>
    Math.max(
      0,
      items.findIndex((item) => item.id === id),
    )
  return {
    panes: state.panes.map(({ tabs, activeId }) => ({
      tabs: tabs.map(({ id, startEditing, focusTitle, ...stored }) => stored),
      active: placeOf(tabs, activeId),
    })),
    focusedPane: placeOf(state.panes, state.focusedPane),
  }
}

export function saveTabsState(key: string, state: PageTabsState): void {
  store(key, JSON.stringify(toStoredTabsState(state)))
}

export function loadTabsState(key: string, mainRel: string, pageExists: PageExists): PageTabsState | null {
  return restoreTabsState(readLayout(key), mainRel, pageExists)
}

export function restoreTabsState(stored: unknown, mainRel: string, pageExists: PageExists): PageTabsState | null {
  if (!isRecord(stored) || !Array.isArray(stored.panes)) return null
  let seq = 0
  let hasMain = false
  const placed = new Set<string>()

  function restoreTab(value: unknown): PageTab | null {
    const tab = readStoredTab(value)
    if (!tab) return null
    if (tab.main) {
      if (hasMain) return null
      hasMain = true
      return newMainTab(`tab-${seq++}`, mainRel)
    }
    // The main page has its own tab, stored or not.
    if (tab.rel === mainRel || placed.has(tab.rel) || !pageExists(tab.rel)) return null
    placed.add(tab.rel)
    return { ...filterTabHistory(tab, pageExists), id: `tab-${seq++}` }
  }

  const panes: TabPane[] = []
  let focusedPane = ''
  for (const [place, pane] of stored.panes.slice(0, 2).entries()) {
    if (!isRecord(pane) || !Array.isArray(pane.tabs)) continue
    const read = pane.tabs.map(restoreTab)
    const tabs = read.filter((tab) => tab !== null).sort((one, other) => tabOrderRank(one) - tabOrderRank(other))
    if (tabs.length === 0) continue
    const id = `pane-${seq++}`
    panes.push({ id, tabs, activeId: read[numberOrZero(pane.active)]?.id ?? '' })
    if (place === numberOrZero(stored.focusedPane)) focusedPane = id
  }

  const [first] = panes
  if (!first) return null
  if (!hasMain) panes[0] = { ...first, tabs: [newMainTab(`tab-${seq++}`, mainRel), ...first.tabs] }
  return normalizeTabsState({ panes, focusedPane, closed: [], anchor: null, seq })
}

export function readStoredTab(value: unknown): StoredTab | null {
  if (!isRecord(value) || typeof value.rel !== 'string' || value.rel === '') return null
  const { rel, history, cursor } = value
  const hasHistory = Array.isArray(history) && history.length > 0 && history.every((entry) => typeof entry === 'string')
  return {
    rel,
    history: hasHistory ? history : [rel],
    cursor: Number.isInteger(cursor) ? Number(cursor) : 0,
    readOnly: value.readOnly === true,
    pinned: value.pinned === true,
    ...(value.main === true && { main: true }),
  }
}

/** Returns the tab without the pages of its history that are gone. */
export function filterTabHistory(tab: StoredTab, pageExists: PageExists): StoredTab {
  const history = tab.history.filter((rel) => pageExists(rel))
  const cursor = Math.max(0, tab.history.filter((rel, place) => place <= tab.cursor && pageExists(rel)).length - 1)
  return history[cursor] === tab.rel ? { ...tab, history, cursor } : { ...tab, history: [tab.rel], cursor: 0 }
}

export function tabOrderRank(tab: StoredTab): number {
  return tab.main ? 0 : tab.pinned ? 1 : 2
}

/** Returns the stored layout with the new path, or `stored` itself when nothing in it refers to `from`. */
export function renameRelInStoredTabs(stored: unknown, from: string, to: string): unknown {
  if (!isRecord(stored) || !Array.isArray(stored.panes)) return stored
  let changed = false
  function moved(rel: unknown): unknown {
    changed ||= rel === from
    return rel === from ? to : rel
  }
  function follow(tab: unknown): unknown {
    if (!isRecord(tab)) return tab
    return { ...tab, rel: moved(tab.rel), ...(Array.isArray(tab.history) && { history: tab.history.map(moved) }) }
  }
  const panes = stored.panes.map((pane) =>
    isRecord(pane) && Array.isArray(pane.tabs) ? { ...pane, tabs: pane.tabs.map(follow) } : pane,
  )
  return changed ? { ...stored, panes } : stored
}

/** Closes the tabs in front in every layout. The layout's own page stays. */
export function closeStoredTabsInFront(): void {
  for (const key of layoutKeys()) {
    const state = loadTabsState(key, key, () => true)
    if (state) saveTabsState(key, state.panes.reduce(withoutTabInFront, state))
  }
}

function withoutTabInFront(state: PageTabsState, { id, tabs, activeId }: TabPane): PageTabsState {
  const inFront = tabs.filter((tab) => tab.id === activeId)
  return closeTabsInPane(state, id, inFront)
}

/** Changes the page's path in every layout. The page's own layout moves, unless the new path has one already. */
export function renameStoredTabs(from: string, to: string): void {
  if (from === to) return
  try {
    const keys = layoutKeys()
    for (const key of keys) {
      const layout = readLayout(key)
      if (layout === undefined) continue
      const renamed = renameRelInStoredTabs(layout, from, to)
      if (key === pageTabsStorageKey(from)) {
        const target = pageTabsStorageKey(to)
        if (!keys.includes(target)) localStorage.setItem(target, JSON.stringify(renamed))
        localStorage.removeItem(key)
      } else if (renamed !== layout) {
        localStorage.setItem(key, JSON.stringify(renamed))
      }
    }
  } catch {
    // A tab that was left behind is dropped when its layout is next restored.
  }
}

/**
 * Moves a page's own layout to its new path. The main tab needs no rewriting: it is always restored for the page that
 * the key names.
 */
export function moveStoredTabsKey(from: string, to: string): void {
  const text = readStored(pageTabsStorageKey(from))
  if (text === null || from === to) return
  try {
    localStorage.setItem(pageTabsStorageKey(to), text)
    localStorage.removeItem(pageTabsStorageKey(from))
  } catch {
    // The page then opens without its tabs.
  }
}

function layoutKeys(): string[] {
  return Object.keys(localStorage).filter((key) => key.startsWith(PAGE_TABS_KEY_PREFIX))
}

/** Returns undefined when nothing readable is stored. */
function readLayout(key: string): unknown {
  try {
    return JSON.parse(readStored(key) ?? '')
  } catch {
    return undefined
  }
}

function numberOrZero(value: unknown): number {
  return typeof value === 'number' ? value : 0
}
