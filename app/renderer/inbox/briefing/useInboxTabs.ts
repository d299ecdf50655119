// The tabs of the briefings' workspace: opens days and items in them, also when other screens request it.

import { localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { useEffect, useEffectEvent, useState } from 'react'
import { type PageTabs, usePageTabs } from '../../documents/tabs/usePageTabs.ts'
import { useInboxRequestStore } from '../../feeds/useInboxRequestStore.ts'
import { readStored, store } from '../../platform/pageStorage.ts'
import { DIGEST_MAIN_TAB, setAppContextDigest } from '../../tools/appContext.ts'
import { pageTabsStorageKey } from '../../wiki/tabs/storedTabs.ts'
import { allTabs, feedItemIdOfTab, findTabByRel, focusedTab } from '../../wiki/tabs/tabsState.ts'
import { openItemAction } from '../itemTabs.ts'

const ARCHIVE_TAB = DIGEST_MAIN_TAB
/**
 * Tells days from items among the tabs: the rest of the rel is the date, as in
 * "digest:2026-01-04".
 */
const DIGEST_TAB_PREFIX = 'digest:'
const AUTO_OPENED_KEY = 'inbox.digestAutoOpened'

export interface InboxTabs {
  tabs: PageTabs
  /** The day in front; null while the archive or an item is. Never null in a narrow window, which has no tabs. */
  activeDate: string | null
  openDates: readonly string[]
  openDate(date: string): void
  openItem(itemId: string, background?: boolean): void
  showArchive(): void
}

/** `onOpenItemPage` opens items in a narrow window, which has no tabs. */
export function useInboxTabs(dates: readonly string[], onOpenItemPage: (itemId: string) => void): InboxTabs {
  const tabs = usePageTabs(ARCHIVE_TAB, { storageKey: pageTabsStorageKey('inbox'), pageExists: isInboxTabRel })
  const { state, enabled, restored, openPeek, dispatch } = tabs
  // Takes the place of the focused tab in a narrow window. It starts on the day of the first
  // render.
  const [narrowDate, setNarrowDate] = useState(() => localDate())

  function openDate(date: string): void {
    if (enabled) openPeek(DIGEST_TAB_PREFIX + date)
    else setNarrowDate(date)
  }

  function openItem(itemId: string, background = false): void {
    if (enabled) void dispatch(openItemAction(state, itemId, background))
    else onOpenItemPage(itemId)
  }

  useOpenTodayOnce(tabs, dates)
  // A narrow window has no tabs to wait for. Elsewhere requests wait until the stored tabs are
  // restored.
  useInboxRequests(restored || !enabled, openDate, openItem)

  // Without a focused tab the archive counts as the one in front, which gives null.
  const activeDate = enabled ? digestDateOfTab(focusedTab(state)?.rel ?? ARCHIVE_TAB) : narrowDate
  useEffect(() => {
    if (activeDate === null) return
    setAppContextDigest(activeDate)
    // Runs before the effect of the next day and on unmount, and names the day that this effect
    // had set.
    return () => setAppContextDigest(null, activeDate)
  }, [activeDate])

  // The archive and items give null, which becomes an empty array and so drops out of the
  // flattened list.
  const openDates = allTabs(state).flatMap(({ rel }) => digestDateOfTab(rel) ?? [])
  return { tabs, activeDate, openDates, openDate, openItem, showArchive: () => openPeek(ARCHIVE_TAB) }
}

export function digestDateOfTab(rel: string): string | null {
  return rel.startsWith(DIGEST_TAB_PREFIX) ? rel.slice(DIGEST_TAB_PREFIX.length) : null
}

function isInboxTabRel(rel: string): boolean {
  return rel === ARCHIVE_TAB || digestDateOfTab(rel) !== null || feedItemIdOfTab(rel) !== null
}

/** Opens today's briefing the first time that it exists. It comes to the front only when the archive is in front. */
function useOpenTodayOnce({ state, enabled, restored, openPeek }: PageTabs, dates: readonly string[]): void {
  // An effect event sees the latest tabs without making them a dependency, so the effect below
  // doesn't run again whenever a tab changes.
  const open = useEffectEvent((date: string) => {
    const rel = DIGEST_TAB_PREFIX + date
    if (!findTabByRel(state, rel)) openPeek(rel, { background: !focusedTab(state)?.main })
  })
  useEffect(() => {
    const today = localDate()
    // Leaves without storing anything while today's briefing is missing or the tabs aren't ready,
    // so a later change of these values tries again.
    if (!enabled || !restored || !dates.includes(today) || readStored(AUTO_OPENED_KEY) === today) return
    // The stored day keeps later runs from opening the briefing again after the user has closed
    // its tab.
    store(AUTO_OPENED_KEY, today)
    open(today)
  }, [enabled, restored, dates])
}

function useInboxRequests(isReady: boolean, openDate: InboxTabs['openDate'], openItem: InboxTabs['openItem']): void {
  // Selects a boolean, so the component renders again only when requests begin or cease to wait,
  // not for each change of the store.
  const isAsked = useInboxRequestStore(({ request, digest }) => request !== null || digest !== null)
  const takeRequests = useEffectEvent(() => {
    // Reads the store at the moment of taking. A day and an item can both be waiting; the day is
    // opened first. Each is cleared by its seq before it is opened.
    const { request, digest, clear, clearDigest } = useInboxRequestStore.getState()
    if (digest) {
      clearDigest(digest.seq)
      openDate(digest.date)
    }
    if (request) {
      clear(request.seq)
      openItem(request.itemId, request.background)
    }
  })
  useEffect(() => {
    if (isReady && isAsked) takeRequests()
  }, [isReady, isAsked])
}
