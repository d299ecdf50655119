// The feeds' screen of the daily briefings. They are files of the wiki folder, so there are none without one.

import { localMidnight } from '@quillmere/core/tools/briefing/digest.ts'
import { Clock } from 'lucide-react'
import { useState } from 'react'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { Button, EmptyState } from '../../ui/index.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { FeedsHeader, RefreshButton } from '../FeedsHeader.tsx'
import type { FeedsPageProps } from '../feedsPageProps.ts'
import { DigestOnboardingDialog } from './DigestOnboardingDialog.tsx'
import { InboxWorkspace } from './InboxWorkspace.tsx'

/**
 * With a wiki root it shows the workspace, and without one a header and a notice. The same actions
 * are used in both cases. The dialog stands outside of the two, and is opened by the button in the
 * header or by the workspace through onStart. The root is the workspace's key, so another folder
 * starts with fresh state instead of the dates of the last one.
 */
export function DigestView({ onOpenPage, onOpenItem, onOpenBook, onOpenSavedBook }: FeedsPageProps) {
  const { t } = useTranslation('feeds')
  const root = useWikiStore((state) => state.root)
  const [isScheduling, setScheduling] = useState(false)
  const actions = (
    <>
      <Button variant="outline" size="sm" onClick={() => setScheduling(true)}>
        <Clock className="size-3.5" />
        {t('page.schedule')}
      </Button>
      <RefreshButton />
    </>
  )
  return (
    <>
      {root === null ? (
        <>
          <FeedsHeader label={t('views.digest')} actions={actions} />
          <EmptyState title={t('page.needWikiRoot')} className="flex-1" />
        </>
      ) : (
        <InboxWorkspace
          key={root}
          root={root}
          actions={actions}
          onOpenPage={onOpenPage}
          onOpenBook={onOpenBook}
          onOpenSavedBook={onOpenSavedBook}
          onOpenItemPage={onOpenItem}
          onStart={() => setScheduling(true)}
          onShowItems={showItemsOfDay}
        />
      )}
      <DigestOnboardingDialog open={isScheduling} onOpenChange={setScheduling} />
    </>
  )
}

/**
 * Both ends of the time range are the same local midnight: for March 5, the moment that day
 * begins. The view and its filter are set in one call. It needs nothing from the component, so it
 * stands outside and keeps its identity between renders.
 */
function showItemsOfDay(date: string): void {
  const day = localMidnight(date)
  useInboxStore.getState().setFeedView('stream', { time: { from: day, to: day } })
}
