// The feeds, folders and newest items, and what the feeds screen shows of them. store/inboxState.ts says what it offers.
// The first screen reads it, so whatever fetches, parses or saves is loaded on first use.

import { create } from 'zustand'
import * as feedRepo from './feedRepo.ts'
import { defaultFeedFilters, defaultManageFilters, defaultManageSort } from './filters.ts'
import { ALL_FEEDS, focusFeedState } from './scope.ts'
import { feedMethods } from './store/feedMethods.ts'
import { following } from './store/following.ts'
import { createInbox, type Inbox, logLoadFailure } from './store/inboxLists.ts'
import type { FolderMethods, InboxStoreState, InboxView } from './store/inboxState.ts'
import { itemMethods } from './store/itemMethods.ts'
import { refreshing } from './store/refreshing.ts'
import { streamChoice } from './streamItems.ts'

export { UNSUBSCRIBE_UNDO_MS } from './store/feedMethods.ts'

/** The name of a folder made without one, whatever the interface's language. */
const UNTITLED_FOLDER_NAME = '未命名分类'

/**
 * One `inbox` is built first and handed to each group of methods, so they all work on the same
 * lists. `following` gets the same `refresh` whose methods are spread here. The lists start empty
 * and stay so until a load method is called.
 */
export const useInboxStore = create<InboxStoreState>()((set, get) => {
  const inbox = createInbox(set, get)
  const refresh = refreshing(inbox)
  return {
    feeds: [],
    folders: [],
    items: [],
    loading: false,
    unseenTodayCount: 0,
    lastFetchedAt: null,
    ...view(inbox),
    ...refresh.methods,
    ...itemMethods(inbox),
    ...feedMethods(inbox),
    ...following(inbox, refresh),
    ...folderMethods(inbox),
  }
})

// The items of the feeds and days that the user chooses may lie beyond those that are loaded.
useInboxStore.subscribe((now, { scope, filters }) => {
  // Compares by identity, which works because the setters copy `filters` but keep the `feedIds`
  // and `time` that a patch leaves out. A new search text or status therefore loads nothing, and
  // neither does a change of the items alone.
  const isSame = now.scope === scope && now.filters.feedIds === filters.feedIds && now.filters.time === filters.time
  if (!isSame && streamChoice(now)) now.loadItems().catch(logLoadFailure)
})

function view({ set, get }: Inbox): InboxView {
  return {
    scope: ALL_FEEDS,
    feedView: 'digest',
    filters: defaultFeedFilters,
    manageFilters: defaultManageFilters,
    manageSort: defaultManageSort,
    // Keeps the time and status filters and drops the search and the chosen feeds and folders. The
    // fresh `feedIds` array also counts as a change for the subscriber above, even if the old one
    // was empty.
    setScope: (scope) =>
      set({
        scope,
        filters: { ...get().filters, q: '', folderIds: [], feedIds: [] },
        manageFilters: { ...get().manageFilters, q: '', folderIds: [] },
      }),
    // View and filters change in one `set`, so no subscriber sees the new view with the old
    // filters.
    setFeedView: (feedView, patch) => set({ feedView, ...(patch && { filters: { ...get().filters, ...patch } }) }),
    setFilters: (patch) => set({ filters: { ...get().filters, ...patch } }),
    resetFilters: () => set({ filters: defaultFeedFilters }),
    setManageFilters: (patch) => set({ manageFilters: { ...get().manageFilters, ...patch } }),
    resetManageFilters: () => set({ manageFilters: defaultManageFilters }),
    setManageSort: (manageSort) => set({ manageSort }),
    focusFeed(feedId) {
      const { scope, filters, feeds, folders } = get()
      set(focusFeedState(scope, filters, feedId, feeds, folders))
    },
  }
}

/**
 * Each method awaits the repository before it touches the loaded lists, so a rejected write leaves
 * them as they were.
 */
function folderMethods({ get, feeds, folders }: Inbox): FolderMethods {
  return {
    async createFolder(name = '') {
      const folder = await feedRepo.insertFolder(name.trim() || UNTITLED_FOLDER_NAME)
      // Drops a row with the same id first, so the folder is not listed twice if it is already in
      // the list.
      folders.change((rows) => [...rows.filter(({ id }) => id !== folder.id), folder])
      return folder
    },
    async renameFolder(folderId, typed) {
      const name = typed.trim()
      if (!name) return
      await feedRepo.renameFolder(folderId, name)
      folders.patch([folderId], { name })
    },
    async deleteFolder(folderId) {
      await feedRepo.deleteFolder(folderId)
      // Read after the await, so that a scope chosen while the deletion ran is the one compared
      // below.
      const { scope, setScope, feeds: loaded } = get()
      const filed = loaded.filter((feed) => feed.folderId === folderId).map(({ id }) => id)
      folders.change((rows) => rows.filter(({ id }) => id !== folderId))
      feeds.patch(filed, { folderId: null })
      // Without this the scope would still name the deleted folder. `setScope` also clears the
      // search and the chosen feeds.
      if (scope.kind === 'folder' && scope.folderId === folderId) setScope(ALL_FEEDS)
      return filed.length
    },
  }
}
