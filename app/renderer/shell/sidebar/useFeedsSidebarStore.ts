// Which parts of the feeds section are unfolded. This is kept for the next start.

import { create } from 'zustand'
import { readOpenFlag, store } from '../../platform/pageStorage.ts'

const FEEDS_OPEN_KEY = 'velto.sidebar.feedsOpen'
const ITEMS_OPEN_KEY = 'velto.sidebar.itemsOpen'

interface FeedsSidebarState {
  feedsOpen: boolean
  /** The folders below "all items". */
  itemsOpen: boolean
  setFeedsOpen(open: boolean): void
  setItemsOpen(open: boolean): void
}

export const useFeedsSidebarStore = create<FeedsSidebarState>()((set) => ({
  feedsOpen: readOpenFlag(FEEDS_OPEN_KEY),
  itemsOpen: readOpenFlag(ITEMS_OPEN_KEY),
  setFeedsOpen(feedsOpen) {
    set({ feedsOpen })
    store(FEEDS_OPEN_KEY, String(feedsOpen))
  },
  setItemsOpen(itemsOpen) {
    set({ itemsOpen })
    store(ITEMS_OPEN_KEY, String(itemsOpen))
  },
}))
