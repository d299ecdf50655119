// The archive of briefings, and in tabs beside it the days and the items that the user has opened. A narrow window has
// no tabs, and shows one day.

import { singleFlight } from '@quillmere/core/singleFlight.ts'
import { digestRel, localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { type ReactNode, useEffect, useState } from 'react'
import type { TabLabel } from '../../documents/tabs/ShellTab.tsx'
import { TabPanes } from '../../documents/tabs/TabPanes.tsx'
import { listDigestDates, onDigestWritten } from '../../feeds/digestFiles.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { onReturnToWindow } from '../../platform/windowFocus.ts'
import { buildTitleIndex } from '../../wiki/links.ts'
import { allTabs, feedItemIdOfTab, mainPane, type PageTab, type TabPane } from '../../wiki/tabs/tabsState.ts'
import { useWikiIndex } from '../../wiki/useWikiIndexStore.ts'
import { FeedsHeader } from '../FeedsHeader.tsx'
import { itemTabLabel, useItemFocus } from '../itemTabs.ts'
import { FeedItemReader } from '../stream/FeedItemReader.tsx'
import { DigestArchive } from './DigestArchive.tsx'
import { DigestCalendar } from './DigestCalendar.tsx'
import { DigestDocument, type DigestDocumentProps } from './DigestDocument.tsx'
import { digestName } from './digestDates.ts'
import { digestDateOfTab, useInboxTabs } from './useInboxTabs.ts'

/**
 * The folder is listed by useDigestDates, and useInboxTabs turns the dates into tabs and the
 * functions that open them. The calendar, the archive and the documents all open a day through the
 * same openDate. For each tab, contentOf picks a briefing, an item or the archive. Without tabs,
 * only the active day is drawn. The empty list is one shared array, so the dates stay the same
 * object from render to render until the folder is listed.
 */
const NO_DATES: readonly string[] = []

export interface InboxWorkspaceProps
  extends Pick<DigestDocumentProps, 'onOpenPage' | 'onOpenBook' | 'onStart' | 'onShowItems'> {
  root: string
  /** Shown in the header, after the calendar. */
  actions: ReactNode
  /** Shows an item as a screen of its own, where there are no tabs. */
  onOpenItemPage(itemId: string): void
  onOpenSavedBook(bookId: string): void
}

/**
 * The callbacks gathered in ways go unchanged to each briefing.
 */
export function InboxWorkspace({ root, actions, onOpenItemPage, onOpenSavedBook, ...ways }: InboxWorkspaceProps) {
  const { t } = useTranslation(['feeds', 'digest'])
  const { index } = useWikiIndex()
  const listedDates = useDigestDates(root)
  const dates = listedDates ?? NO_DATES
  const { tabs, activeDate, openDates, openDate, openItem, showArchive } = useInboxTabs(dates, onOpenItemPage)
  const items = useInboxStore((inbox) => inbox.items)
  const focus = useItemFocus(tabs)

  function documentOf(date: string): ReactNode {
    // Before the folder is listed, the empty list would make a missing briefing claim that none
    // was ever written. So nothing is drawn until then.
    if (listedDates === null) return null
    return (
      <DigestDocument
        key={date}
        {...ways}
        date={date}
        dates={dates}
        names={buildTitleIndex(index)}
        onPickDate={openDate}
      />
    )
  }

  function contentOf(tab: PageTab, pane: TabPane): ReactNode {
    const date = digestDateOfTab(tab.rel)
    // A briefing is drawn also in the background, where it goes on saving and following its file.
    if (date !== null) return documentOf(date)
    // Items and the archive are drawn only in front. The archive is therefore mounted anew each
    // time it comes back.
    if (tab.id !== pane.activeId) return null
    const itemId = feedItemIdOfTab(tab.rel)
    if (itemId !== null) {
      return (
        <FeedItemReader
          embedded
          itemId={itemId}
          onOpenSavedBook={onOpenSavedBook}
          focus={focus.forTab(tab, pane)}
          onOpenItem={openItem}
          onOpenBook={ways.onOpenBook}
          onOpenInbox={() => void tabs.dispatch({ type: 'close', tabId: tab.id })}
        />
      )
    }
    // The tab is neither a day nor an item, so it is the archive's. With nothing to list, it shows
    // today's document, which offers to set up the briefings.
    if (dates.length === 0) return documentOf(localDate())
    return <DigestArchive root={root} dates={dates} openDates={openDates} onOpen={openDate} />
  }

  function labelOf(tab: PageTab): TabLabel {
    const date = digestDateOfTab(tab.rel)
    if (date === null) return itemTabLabel(items, feedItemIdOfTab(tab.rel) ?? '')
    // The path is the one under which the open document sets its review state in the index, so the
    // tab can show the mark.
    return { title: digestName(date), tooltip: digestName(date), reviewRel: digestRel(date) }
  }

  // The archive's own tab counts as one, so more than one means that something is open beside it.
  // If not, the main pane is shown alone. The header's label leads back to the archive only when
  // there are such tabs and no item is in focus.
  const hasSideTabs = allTabs(tabs.state).length > 1
  return (
    <>
      <FeedsHeader
        label={t('views.digest')}
        onLabelClick={hasSideTabs && focus.itemId === null ? showArchive : undefined}
        focus={focus.itemId === null ? null : { title: itemTabLabel(items, focus.itemId).title, onExit: focus.exit }}
        actions={
          <>
            <DigestCalendar dates={dates} openDates={openDates} activeDate={activeDate} onPick={openDate} />
            {actions}
          </>
        }
      />
      {tabs.enabled ? (
        <TabPanes
          tabs={tabs}
          strip={{
            index,
            mainTitle: t('digest:archive.title'),
            hideMain: true,
            pageActions: false,
            labelOf,
            onOpenPage: ways.onOpenPage,
          }}
          soloPaneId={hasSideTabs ? focus.paneId : mainPane(tabs.state).id}
          contentOf={contentOf}
        />
      ) : (
        <div className="min-h-0 flex-1">{activeDate && documentOf(activeDate)}</div>
      )}
    </>
  )
}

/** Returns null until the folder is listed, and a new array after each listing: a briefing may have been rewritten. */
function useDigestDates(root: string): readonly string[] | null {
  const [dates, setDates] = useState<readonly string[] | null>(null)
  useEffect(() => {
    // A failed listing counts as an empty one. The dates stop being null in either case, so the
    // screen doesn't stay blank.
    const list = singleFlight(async () => setDates(await listDigestDates(root).catch(() => NO_DATES)))
    void list()
    // Files can change while the user is in another program, so the folder is also listed again on
    // return to the window. Both calls give back a function that ends them, which the cleanup runs
    // on unmounting or for another root.
    const stops = [onDigestWritten(list), onReturnToWindow(list)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [root])
  return dates
}
