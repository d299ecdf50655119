// The feeds in the sidebar: the daily briefing, all items with the folders below, and the table of feeds.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { FolderPlus, Plus, Rss } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import { useShallow } from 'zustand/react/shallow'
import { effectiveFolderId, unseenFeedIds } from '../../feeds/scope.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
  IconButton,
  NewDot,
  SidebarEntry,
} from '../../ui/index.ts'
import { currentFeedsEntry } from './currentEntry.ts'
import { FeedFolders } from './FeedFolders.tsx'
import { FoldButton } from './FoldButton.tsx'
import { PAGE_PANEL_ID, type SidebarProps } from './props.ts'
import { useFeedsSidebarStore } from './useFeedsSidebarStore.ts'

/**
 * Works out from the feeds store which entry is current and where dots belong, then draws one of
 * two forms. With `props.open` false, only the top row remains, and it opens the feeds page.
 * Otherwise that row folds and unfolds the entries below it.
 */
export function FeedsSidebarSection(props: SidebarProps) {
  const { t } = useTranslation('sidebar')
  // Selects only these fields: the store also changes with every key in the stream's search.
  const inbox = useInboxStore(
    useShallow(({ feeds, folders, items, scope, feedView, filters: { feedIds }, unseenTodayCount, createFolder }) => ({
      feeds,
      folders,
      items,
      scope,
      feedView,
      feedIds,
      unseenTodayCount,
      createFolder,
    })),
  )
  // The folding lives in a store of its own and does not end with this component, while
  // `renamedId` below does.
  const { feedsOpen, itemsOpen, setFeedsOpen, setItemsOpen } = useFeedsSidebarStore()
  // `createFolder` sets this to begin naming a new folder, and `FeedFolders` sets it for a rename
  // and back to null at the end.
  const [renamedId, setRenamedId] = useState<string | null>(null)

  // `feedsOpen` keeps its value while `props.open` is false, so the section comes back as it was
  // left.
  const sectionOpen = props.open && feedsOpen
  const unseenFeeds = unseenFeedIds(inbox.items)
  // Several feeds of one folder count once, and null stands for the feeds without a folder. Unseen
  // items in two feeds of the folder water and in one feed without a folder give the set of water
  // and null, with size 2.
  const unseen = new Set(
    inbox.feeds.filter(({ id }) => unseenFeeds.has(id)).map((feed) => effectiveFolderId(feed, inbox.folders)),
  )
  // `feedsOpen` comes after the spreads and takes the value of `sectionOpen`, so entries hidden by
  // a closed sidebar count as folded too. The result is a string for a fixed entry and an object
  // with `folderId` for a folder.
  const current = currentFeedsEntry({
    ...props,
    ...inbox,
    feedsOpen: sectionOpen,
    itemsOpen,
  })
  const toggleFeeds = () => setFeedsOpen(!feedsOpen)

  // Serves both the context menu of the top row and the plus button beside the list of all items.
  async function createFolder() {
    try {
      const folder = await inbox.createFolder()
      // `FeedFolders` is rendered only when both levels are open, so both are unfolded to make the
      // new folder's name field visible. This happens after the folder exists, so a failure leaves
      // the folding unchanged.
      setFeedsOpen(true)
      setItemsOpen(true)
      setRenamedId(folder.id)
    } catch (error) {
      toast.error(t('newFolderFailed', { error: messageOf(error) }))
    }
  }

  // A dot on a folded row stands for what is hidden below it. The top row shows one by
  // `unseenTodayCount` while the section is closed, and the list of all items shows one by
  // `unseen` while its folders are folded. Once unfolded, the rows below carry their own dots. The
  // context menu is disabled while `props.open` is false, when a new folder could not be shown for
  // naming.
  return (
    <section className={props.open ? 'mt-3.5' : undefined}>
      <ContextMenu disabled={!props.open}>
        <ContextMenuTrigger
          render={
            <SidebarEntry
              level={0}
              icon={<Rss />}
              label={t('feeds')}
              current={current === 'feeds'}
              expanded={props.open ? feedsOpen : undefined}
              controls={props.open ? undefined : PAGE_PANEL_ID}
              onOpen={props.open ? toggleFeeds : props.onOpenFeeds}
              dot={
                inbox.unseenTodayCount > 0 &&
                !sectionOpen && (
                  <NewDot
                    className={
                      props.open ? 'group-hover/row:invisible group-has-focus-visible/row:invisible' : undefined
                    }
                    label={t(props.open ? 'newItems' : 'feedsHaveNewItems')}
                  />
                )
              }
              trailing={
                <FoldButton
                  open={feedsOpen}
                  collapseLabel={t('collapseFeeds')}
                  expandLabel={t('expandFeeds')}
                  onToggle={toggleFeeds}
                />
              }
            />
          }
        />
        <ContextMenuContent>
          <ContextMenuItem onClick={createFolder}>
            <FolderPlus />
            {t('newFolder')}
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
      {sectionOpen && (
        <ul>
          <li>
            <SidebarEntry
              label={t('dailyDigest')}
              current={current === 'digest'}
              controls={PAGE_PANEL_ID}
              onOpen={() => props.onOpenFeedsView('digest')}
            />
          </li>
          <li>
            <SidebarEntry
              label={t('allItems')}
              current={current === 'stream'}
              controls={PAGE_PANEL_ID}
              onOpen={() => props.onOpenFeedsView('stream')}
              dot={!itemsOpen && unseen.size > 0 && <NewDot label={t('itemsHaveUnseen')} />}
              actions={
                <IconButton size="xs" label={t('newFolder')} onClick={createFolder}>
                  <Plus />
                </IconButton>
              }
              trailing={
                <FoldButton
                  open={itemsOpen}
                  collapseLabel={t('collapseFolders')}
                  expandLabel={t('expandFolders')}
                  onToggle={() => setItemsOpen(!itemsOpen)}
                />
              }
            />
            {itemsOpen && (
              <FeedFolders
                currentId={typeof current === 'object' ? current?.folderId : undefined}
                unseen={unseen}
                renamedId={renamedId}
                onRename={setRenamedId}
                onOpenFolder={props.onOpenFeedFolder}
              />
            )}
          </li>
          <li>
            <SidebarEntry
              label={t('manageSources')}
              current={current === 'manage'}
              controls={PAGE_PANEL_ID}
              onOpen={() => props.onOpenFeedsView('manage')}
            />
          </li>
        </ul>
      )}
    </section>
  )
}
