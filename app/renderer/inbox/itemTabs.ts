// Feed items in tabs, beside the stream or beside a briefing: their rels and labels, where one opens, and focus mode.

import { useState } from 'react'
import type { TabLabel } from '../documents/tabs/ShellTab.tsx'
import type { PageTabs } from '../documents/tabs/usePageTabs.ts'
import type { ListedFeedItem } from '../feeds/feed.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { i18n } from '../i18n/index.ts'
import type { PageTabsAction } from '../wiki/tabs/pageTabsReducer.ts'
import {
  activeTabOf,
  feedItemIdOfTab,
  feedItemTabRel,
  findTabByRel,
  focusedTab,
  type PageTab,
  type PageTabsState,
  type TabPane,
} from '../wiki/tabs/tabsState.ts'

/** Returns undefined when the item is not loaded, or was deleted. */
export function shownItem(items: readonly ListedFeedItem[], itemId: string): ListedFeedItem | undefined {
  return items.find(({ id, status }) => id === itemId && status !== 'ignored')
}

export function useShownItem(itemId: string): ListedFeedItem | undefined {
  return useInboxStore(({ items }) => shownItem(items, itemId))
}

export function itemTabLabel(items: readonly ListedFeedItem[], itemId: string): TabLabel {
  const title = items.find(({ id }) => id === itemId)?.title ?? i18n.t('digest:workspace.source')
  return { title, tooltip: title }
}

/**
 * An item opened from a list or a briefing goes to the other pane. There, items take turns in one tab unless that is
 * pinned.
 */
export function openItemAction(state: PageTabsState, itemId: string, background = false): PageTabsAction {
  const rel = feedItemTabRel(itemId)
  const other = state.panes.find(({ id }) => id !== state.focusedPane)
  if (!other || feedItemIdOfTab(focusedTab(state)?.rel)) return { type: 'open', rel, background }
  const shown = activeTabOf(state, other.id)
  const isReused = shown && !shown.pinned && feedItemIdOfTab(shown.rel) && !findTabByRel(state, rel)
  return isReused ? { type: 'navigate', tabId: shown.id, rel } : { type: 'open', rel, pane: other.id, background }
}

/** Returns the item in front; when both panes show one, that of the focused pane. */
export function activeFeedItemTab(state: PageTabsState): { tabId: string; itemId: string } | null {
  for (const paneId of [state.focusedPane, ...state.panes.map(({ id }) => id)]) {
    const tab = activeTabOf(state, paneId)
    const itemId = feedItemIdOfTab(tab?.rel)
    if (tab && itemId) return { tabId: tab.id, itemId }
  }
  return null
}

/** Focus mode shows one item's pane alone, for as long as that item is in front there. */
export function useItemFocus({ state, dispatch }: PageTabs) {
  const [focusRel, setFocusRel] = useState<string | null>(null)
  const focusPane = state.panes.find(({ id }) => activeTabOf(state, id)?.rel === focusRel)
  if (focusRel !== null && !focusPane) setFocusRel(null)
  return {
    /** Undefined outside focus mode; `itemId` is then null. */
    paneId: focusPane?.id,
    itemId: focusPane ? feedItemIdOfTab(focusRel ?? undefined) : null,
    exit: () => setFocusRel(null),
    /** Returns the `focus` of the reader in this tab. */
    forTab: (tab: PageTab, pane: TabPane) => ({
      focused: tab.rel === focusRel,
      onToggle() {
        void dispatch({ type: 'focusPane', pane: pane.id })
        setFocusRel(tab.rel === focusRel ? null : tab.rel)
      },
    }),
  }
}
