// The feeds, folders and newest items, and what the feeds screen shows of them.

import { create } from 'zustand'
import type { Feed, FeedFolder, FeedItem, FeedView } from './feed.ts'
import * as feedRepo from './feedRepo.ts'
import { ALL_FEEDS, defaultFeedFilters, type FeedFilters, type FeedScope, focusFeedState } from './scope.ts'

/** The name of a folder made without one, whatever the interface's language. */
const UNTITLED_FOLDER_NAME = '未命名分类'

interface InboxState {
  feeds: readonly Feed[]
  folders: readonly FeedFolder[]
  /** Newest first. */
  items: readonly FeedItem[]
  scope: FeedScope
  feedView: FeedView
  filters: FeedFilters
  loading: boolean
  /** Items that arrived today and were not seen yet. */
  unseenTodayCount: number

  init(): Promise<void>
  loadFeeds(): Promise<void>
  loadFolders(): Promise<void>
  loadItems(): Promise<void>
  refreshUnseenToday(): Promise<void>
  /** Also clears what narrowed the scope before. */
  setScope(scope: FeedScope): void
  setFeedView(view: FeedView, filterPatch?: Partial<FeedFilters>): void
  focusFeed(feedId: string): void
  createFolder(name?: string): Promise<FeedFolder>
  /** A blank name changes nothing. */
  renameFolder(id: string, name: string): Promise<void>
  /** Answers how many feeds were in it; they stay, filed nowhere. */
  deleteFolder(id: string): Promise<number>
  markFolderSeen(id: string | null): Promise<void>
}

export const useInboxStore = create<InboxState>()((set, get) => ({
  feeds: [],
  folders: [],
  items: [],
  scope: ALL_FEEDS,
  feedView: 'digest',
  filters: defaultFeedFilters,
  loading: false,
  unseenTodayCount: 0,

  async init() {
    const { loadFeeds, loadFolders, loadItems, refreshUnseenToday } = get()
    set({ loading: true })
    try {
      await Promise.all([loadFeeds(), loadFolders(), loadItems(), refreshUnseenToday()])
    } finally {
      set({ loading: false })
    }
  },
  async loadFeeds() {
    set({ feeds: await feedRepo.listFeeds() })
  },
  async loadFolders() {
    set({ folders: await feedRepo.listFolders() })
  },
  async loadItems() {
    set({ items: await feedRepo.listItems() })
  },
  async refreshUnseenToday() {
    set({ unseenTodayCount: await feedRepo.countUnseenSince(new Date().setHours(0, 0, 0, 0)) })
  },

  setScope(scope) {
    set({ scope, filters: { ...get().filters, q: '', folderIds: [], feedIds: [] } })
  },
  setFeedView(feedView, filterPatch) {
    set({ feedView, filters: { ...get().filters, ...filterPatch } })
  },
  focusFeed(feedId) {
    const { scope, filters, feeds, folders } = get()
    set(focusFeedState(scope, filters, feedId, feeds, folders))
  },

  async createFolder(name = '') {
    const folder = await feedRepo.insertFolder(name.trim() || UNTITLED_FOLDER_NAME)
    set({ folders: [...get().folders, folder] })
    return folder
  },
  async renameFolder(id, typed) {
    const name = typed.trim()
    if (!name) return
    await feedRepo.renameFolder(id, name)
    set({ folders: get().folders.map((folder) => (folder.id === id ? { ...folder, name } : folder)) })
  },
  async deleteFolder(id) {
    await feedRepo.deleteFolder(id)
    const { feeds, folders, scope, setScope } = get()
    set({
      folders: folders.filter((folder) => folder.id !== id),
      feeds: feeds.map((feed) => (feed.folderId === id ? { ...feed, folderId: null } : feed)),
    })
    if (scope.kind === 'folder' && scope.folderId === id) setScope(ALL_FEEDS)
    return feeds.filter((feed) => feed.folderId === id).length
  },
  async markFolderSeen(id) {
    const filed = new Set(
      get()
        .feeds.filter(({ folderId }) => folderId === id)
        .map((feed) => feed.id),
    )
    const unseen = get().items.filter(({ feedId, status }) => status === 'unseen' && filed.has(feedId))
    if (unseen.length === 0) return
    for (const feedId of new Set(unseen.map((item) => item.feedId))) await feedRepo.markFeedSeen(feedId)
    set({ items: get().items.map((item) => (unseen.includes(item) ? { ...item, status: 'seen' } : item)) })
    await get().refreshUnseenToday()
  },
}))
