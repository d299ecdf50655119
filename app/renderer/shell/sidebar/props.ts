// What the shell tells the sidebar and the reader's top bar, and what they may ask of it.

import type { FeedView } from '../../feeds/feed.ts'
import type { ReaderOrigin, Tab } from '../../navigation/routes.ts'

/** The element that holds the page: what the entries of the sidebar fill. */
export const PAGE_PANEL_ID = 'app-page-panel'

export interface SidebarProps {
  /** False shows the rail of icons. The shell stores it. */
  open: boolean
  onOpenChange: (open: boolean) => void
  activeTab: Tab
  topicsHomeActive: boolean
  materialsActive: boolean
  /** The topic page that is shown, or that the open source was reached from. */
  currentRel: string | null
  /** Null outside the feeds screen. */
  feedsRoute: 'list' | 'item' | 'manager' | null
  onOpenWorkbenchHome: () => void
  onOpenTopicsHome: () => void
  onOpenMaterials: () => void
  onOpenTopic: (rel: string) => void
  onOpenFeeds: () => void
  onOpenFeedsView: (view: FeedView) => void
  /** Null stands for the feeds without a folder. */
  onOpenFeedFolder: (folderId: string | null) => void
  onOpenSettings: () => void
}

export interface TopBarProps {
  bookId: string
  from?: ReaderOrigin | undefined
  onBack: () => void
  onOpenWorkbenchHome: () => void
  onOpenTopicsHome: () => void
  onOpenMaterials: () => void
  onOpenTopic: (rel: string) => void
}
