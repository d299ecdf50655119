// Chooses which screen of the feeds is shown: the daily briefing, the stream of items, or the table of feeds.

import { useEffect } from 'react'
import { ALL_FEEDS } from '../feeds/scope.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { DigestView } from './briefing/DigestView.tsx'
import { feedsModeOf } from './feedsMode.ts'
import type { FeedsPageProps } from './feedsPageProps.ts'
import { DiscoverPage } from './manage/DiscoverPage.tsx'
import { ManageView } from './manage/ManageView.tsx'
import { ItemScreen, StreamScreen } from './StreamScreens.tsx'

export function FeedsPage(props: FeedsPageProps) {
  const mode = useInboxStore(feedsModeOf)
  useLeaveVanishedFolder()

  if (props.view === 'item') return <ItemScreen {...props} />
  if (props.view === 'manager') return <DiscoverPage onOpenInbox={props.onOpenInbox} />
  if (mode === 'manage') return <ManageView onDiscover={props.onOpenManager} />
  if (mode === 'digest') return <DigestView {...props} />
  return <StreamScreen {...props} />
}

/** Shows all feeds once the open folder is deleted. While there are no folders at all, they may not be loaded yet. */
function useLeaveVanishedFolder(): void {
  const hasVanished = useInboxStore(
    ({ scope, folders }) =>
      scope.kind === 'folder' &&
      scope.folderId !== null &&
      folders.length > 0 &&
      !folders.some(({ id }) => id === scope.folderId),
  )
  useEffect(() => {
    if (hasVanished) useInboxStore.getState().setScope(ALL_FEEDS)
  }, [hasVanished])
}
