// The tool `get_app_context`. The assistant asks before each of its turns and waits 2 s at most, so this reads what is
// in memory, and never the wiki folder.

import type { AppContext } from '@quillmere/core/tools/appContext.ts'
import { listItemsById } from '../feeds/itemRepo.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { currentUiLanguage } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { feedItemIdOfTab } from '../wiki/tabs/tabsState.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { appContextDigest, appContextRoute, appContextTabSets } from './appContext.ts'
import { buildAppContext } from './buildAppContext.ts'
import { currentSelectionText } from './userSelection.ts'

export async function captureAppContext(now = new Date()): Promise<AppContext> {
  const feedItems = await resolveFeedItemTitles(openFeedItemIds())
  return buildAppContext({
    route: appContextRoute(),
    tabSets: appContextTabSets(),
    digest: appContextDigest(),
    uiLanguage: currentUiLanguage(),
    capturedAt: now.toISOString(),
    selection: currentSelectionText(),
    pageByRel: (rel) => useWikiIndexStore.getState().index.byRel.get(rel),
    bookById: (bookId) => useBookStore.getState().books.find(({ id }) => id === bookId),
    feedItemById: (itemId) => feedItems.find(({ id }) => id === itemId),
  })
}

function openFeedItemIds(): Set<string> {
  const route = appContextRoute()
  const inTabs = appContextTabSets().flatMap(({ tabs }) => tabs.flatMap(({ rel }) => feedItemIdOfTab(rel) ?? []))
  return new Set(route?.page === 'feedItem' ? [...inTabs, route.itemId] : inTabs)
}

async function resolveFeedItemTitles(ids: ReadonlySet<string>): Promise<Array<{ id: string; title: string }>> {
  const loaded = useInboxStore.getState().items.filter(({ id }) => ids.has(id))
  const older = [...ids].filter((id) => !loaded.some((item) => item.id === id))
  // If the older items cannot be read, they have no title in the context.
  return [...loaded, ...(await listItemsById(older).catch(() => []))]
}
