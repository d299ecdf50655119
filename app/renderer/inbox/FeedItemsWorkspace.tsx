// The stream with its items in tabs, over the list or beside it. A narrow window has only the list.

import { type ReactNode, useEffect, useLayoutEffect } from 'react'
import { TabPanes } from '../documents/tabs/TabPanes.tsx'
import { type PageTabs, usePageTabs } from '../documents/tabs/usePageTabs.ts'
import { useInboxRequestStore } from '../feeds/useInboxRequestStore.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { FEED_ITEMS_MAIN_TAB } from '../tools/appContext.ts'
import { pageTabsStorageKey } from '../wiki/tabs/storedTabs.ts'
import {
  allTabs,
  feedItemIdOfTab,
  feedItemTabRel,
  mainPane,
  type PageTab,
  type TabPane,
} from '../wiki/tabs/tabsState.ts'
import { emptyWikiIndex } from '../wiki/wikiIndex.ts'
import { adjacentIds, FeedsHeader, PrevNextButtons } from './FeedsHeader.tsx'
import { activeFeedItemTab, itemTabLabel, openItemAction, shownItem, useItemFocus } from './itemTabs.ts'
import { FeedItemReader } from './stream/FeedItemReader.tsx'

export const FEED_ITEMS_TABS_KEY = pageTabsStorageKey('feedItems')

/** The tabs here hold feed items, so the strip gets an empty index and no actions on pages. */
const ITEM_STRIP = { index: emptyWikiIndex(), hideMain: true, pageActions: false, onOpenPage() {} }

/**
 * The last request for the list that was carried out. It outlives the workspace, since the sidebar also asks for the
 * list while another screen is shown.
 */
let handledListSeq = 0

export interface FeedItemsWorkspaceProps {
  listLabel: string
  /** The ids of the items, as "previous" and "next" follow them. */
  order: readonly string[]
  /** The buttons at the right end of the header. */
  actions: ReactNode
  list(workspace: { openItem(itemId: string): void; openItemId: string | null }): ReactNode
  onOpenItemPage(itemId: string): void
  onOpenBook(bookId: string): void
  onOpenSavedBook(bookId: string): void
}

export function isFeedItemsTabRel(rel: string): boolean {
  return rel === FEED_ITEMS_MAIN_TAB || feedItemIdOfTab(rel) !== null
}

export function FeedItemsWorkspace(props: FeedItemsWorkspaceProps) {
  const { listLabel, order, actions, list, onOpenItemPage, onOpenBook, onOpenSavedBook } = props
  const items = useInboxStore((inbox) => inbox.items)
  const tabs = usePageTabs(FEED_ITEMS_MAIN_TAB, { storageKey: FEED_ITEMS_TABS_KEY, pageExists: isFeedItemsTabRel })
  const { state, enabled, dispatch } = tabs
  const focus = useItemFocus(tabs)
  const active = enabled ? activeFeedItemTab(state) : null
  useListRequests(tabs)
  useCloseVanishedItems(tabs)

  const showList = () => void dispatch({ type: 'open', rel: FEED_ITEMS_MAIN_TAB })
  const navigate = (tabId: string) => (itemId: string) =>
    void dispatch({ type: 'navigate', tabId, rel: feedItemTabRel(itemId) })

  function openItem(itemId: string): void {
    if (enabled) void dispatch(openItemAction(state, itemId))
    else onOpenItemPage(itemId)
  }

  function contentOf(tab: PageTab, pane: TabPane): ReactNode {
    const itemId = feedItemIdOfTab(tab.rel)
    // The list stays while an item covers it, with its place and its selection.
    if (itemId === null) return list({ openItem, openItemId: active?.itemId ?? null })
    if (tab.id !== pane.activeId) return null
    return (
      <FeedItemReader
        embedded
        itemId={itemId}
        onOpenBook={onOpenBook}
        onOpenSavedBook={onOpenSavedBook}
        {...adjacentIds(order, itemId)}
        focus={focus.forTab(tab, pane)}
        onOpenItem={navigate(tab.id)}
        onOpenInbox={() => void dispatch({ type: 'close', tabId: tab.id })}
      />
    )
  }

  return (
    <>
      <FeedsHeader
        label={listLabel}
        onLabelClick={active ? showList : undefined}
        focus={focus.itemId === null ? null : { title: itemTabLabel(items, focus.itemId).title, onExit: focus.exit }}
        actions={
          <>
            {active && <PrevNextButtons {...adjacentIds(order, active.itemId)} onOpenItem={navigate(active.tabId)} />}
            {actions}
          </>
        }
      />
      <TabPanes
        tabs={tabs}
        strip={{
          ...ITEM_STRIP,
          mainTitle: listLabel,
          labelOf: ({ rel }) => itemTabLabel(items, feedItemIdOfTab(rel) ?? ''),
        }}
        soloPaneId={active ? focus.paneId : mainPane(state).id}
        contentOf={contentOf}
      />
    </>
  )
}

function useListRequests({ restored, dispatch }: PageTabs): void {
  const listSeq = useInboxRequestStore((requests) => requests.listSeq)
  useLayoutEffect(() => {
    if (!restored || listSeq === handledListSeq) return
    handledListSeq = listSeq
    void dispatch({ type: 'open', rel: FEED_ITEMS_MAIN_TAB })
  }, [restored, listSeq, dispatch])
}

/** Closes the tabs of deleted items. While there are no items at all, they may not be loaded yet. */
function useCloseVanishedItems({ state, enabled, restored, dispatch }: PageTabs): void {
  const items = useInboxStore((inbox) => inbox.items)
  useEffect(() => {
    if (!enabled || !restored || items.length === 0) return
    for (const { rel } of allTabs(state)) {
      const itemId = feedItemIdOfTab(rel)
      if (itemId !== null && !shownItem(items, itemId)) void dispatch({ type: 'closeRel', rel })
    }
  }, [state, enabled, restored, items, dispatch])
}
