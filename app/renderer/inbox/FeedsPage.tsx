// The feeds: the daily briefing, their items, and what is followed. Chooses which of these screens is shown.

import { useEffect } from 'react'
import { ALL_FEEDS } from '../feeds/scope.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { useTranslation } from '../i18n/index.ts'
import { DigestView } from './briefing/DigestView.tsx'
import { FeedsHeader, RefreshButton } from './FeedsHeader.tsx'
import { feedsModeOf } from './feedsMode.ts'
import type { FeedsPageProps } from './feedsPageProps.ts'
import { ItemScreen, StreamScreen } from './StreamScreens.tsx'

export function FeedsPage(props: FeedsPageProps) {
  const { t } = useTranslation('feeds')
  const mode = useInboxStore(feedsModeOf)
  useLeaveVanishedFolder()

  if (props.view === 'item') return <ItemScreen {...props} />

  // The directory: DiscoverPage.
  if (props.view === 'manager') return <FeedsHeader label={t('views.manage')} />

  // The table of feeds: ManageView.
  if (mode === 'manage') return <FeedsHeader label={t('views.manage')} actions={<RefreshButton />} />

  if (mode === 'digest') return <DigestView {...props} />

  return <StreamScreen {...props} />
}

/** No folders at all may also mean that they are not loaded yet. */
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
