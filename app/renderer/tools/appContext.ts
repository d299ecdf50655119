// Keeps what the user has in front of them, for the assistant.

import type { RouteEntry } from '../navigation/routes.ts'
import { activeTabOf, allTabs, findPane, type PageTabsState } from '../wiki/tabs/tabsState.ts'

/** The main tabs of the feeds' two workspaces. The main tab of any other workspace is the path of its page. */
export const FEED_ITEMS_MAIN_TAB = 'items'
export const DIGEST_MAIN_TAB = 'digest'

/** The open tabs of one workspace. */
export interface AppContextTabs {
  mainRel: string
  tabs: { rel: string; main: boolean }[]
  focusedRel: string | null
}

let route: RouteEntry | null = null
let digestDate: string | null = null
const tabSets = new Map<string, { owner: object | undefined; tabs: AppContextTabs }>()

export function setAppContextRoute(current: RouteEntry): void {
  route = current
}

export function appContextRoute(): RouteEntry | null {
  return route
}

/**
 * Sets the day of the briefing in front. Null withdraws the day, unless another day than `owner` has been set since.
 */
export function setAppContextDigest(date: string | null, owner?: string): void {
  if (date !== null || owner === undefined || owner === digestDate) digestDate = date
}

export function appContextDigest(): string | null {
  return digestDate
}

/** Sets the open tabs of `mainRel`. Null withdraws them, unless another owner has registered some since. */
export function registerAppContextTabs(mainRel: string, state: PageTabsState | null, owner?: object): void {
  if (state === null) {
    const holder = tabSets.get(mainRel)?.owner
    if (!owner || !holder || holder === owner) tabSets.delete(mainRel)
    return
  }
  const pane = findPane(state, state.focusedPane) ?? state.panes[0]
  const focusedRel = (pane && activeTabOf(state, pane.id)?.rel) ?? null
  const tabs = allTabs(state).map(({ rel, main }) => ({ rel, main: main === true }))
  tabSets.set(mainRel, { owner, tabs: { mainRel, tabs, focusedRel } })
}

/** Returns the tabs of each workspace, in the order in which they were registered. */
export function appContextTabSets(): AppContextTabs[] {
  return [...tabSets.values()].map(({ tabs }) => tabs)
}
