// The props that the shell passes to the sidebar and to the reader's top bar.

import type { FeedView } from '../../feeds/feed.ts'
import type { ReaderOrigin, Tab } from '../../navigation/routes.ts'

/** The id of the element that holds the page, which the sidebar's entries control. */
export const PAGE_PANEL_ID = 'app-page-panel'

export interface SidebarProps {
  /** False when the sidebar is folded to a rail of icons. */
  open: boolean
  onOpenChange: (open: boolean) => void
  activeTab: Tab
  topicsHomeActive: boolean
  materialsActive: boolean
  /** The shown topic, or the topic from which the open source was opened. */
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
