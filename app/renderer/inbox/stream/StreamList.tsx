// The rows of the stream. Their callbacks stay the same, so that a change to one row draws no other.

import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Feed, FeedFolder, ListedFeedItem } from '../../feeds/feed.ts'
import { useTranslation } from '../../i18n/index.ts'
import { folderName } from '../feedsMode.ts'
import { useCollectTargetLabel } from './collect.ts'
import { type RowCallbacks, StreamItemRow } from './StreamItemRow.tsx'
import { useCollect } from './useCollect.tsx'
import { useStreamPaging } from './useStreamPaging.ts'

/**
 * The two collecting callbacks are left out because the list gets them from useCollect itself,
 * along with the busy ids and the dialog.
 */
export interface StreamListProps extends Omit<RowCallbacks, 'onCollect' | 'onCollectTo'> {
  items: readonly ListedFeedItem[]
  feeds: readonly Feed[]
  folders: readonly FeedFolder[]
  showFolders: boolean
  selected: ReadonlySet<string>
  /** True while any listed item is selected. */
  selecting: boolean
  openItemId: string | null
  /**
   * Null until the scrolling element has been mounted, so the first render has to do without it.
   */
  scrollRoot: HTMLElement | null
  listKey: string
  empty: ReactNode
}

export function StreamList(props: StreamListProps) {
  const { items, feeds, folders, showFolders, selected, selecting, openItemId, scrollRoot, listKey, empty } = props
  const { t } = useTranslation('feeds')
  // Only the first rows, up to the limit, are drawn. With a limit of 50 and 120 items there are 50
  // rows and the sentinel after them; once the limit reaches 120 the sentinel is gone.
  const { limit, sentinel } = useStreamPaging(listKey, scrollRoot, items.length)
  const { busyIds, collect, collectTo, dialog } = useCollect()
  const savedLabelOf = useCollectTargetLabel()
  const feedsById = useMemo(() => new Map(feeds.map((feed) => [feed.id, feed])), [feeds])

  const latest = useRef(props)
  // Without a dependency list this runs after every commit and before the browser paints, so an
  // event meets the props of the render that is on screen.
  useLayoutEffect(() => {
    latest.current = props
  })
  // The initializer runs once, so the rows get the same object for as long as the list is mounted.
  // The wrappers look up the current props when they are called and so never use old ones. collect
  // and collectTo, however, are kept from the first render, so useCollect must return functions
  // that stay valid.
  const [callbacks] = useState(
    (): RowCallbacks => ({
      onToggleRow: (id, isShiftHeld) => latest.current.onToggleRow(id, isShiftHeld),
      onFocusFeed: (feedId) => latest.current.onFocusFeed(feedId),
      onOpenItem: (itemId) => latest.current.onOpenItem(itemId),
      onOpenBook: (bookId) => latest.current.onOpenBook(bookId),
      onCollect: collect,
      onCollectTo: collectTo,
    }),
  )

  // The dialog stands outside the choice between rows and empty state, so it survives when the
  // last item leaves the list.
  return (
    <>
      {items.length === 0 ? (
        empty
      ) : (
        <ul aria-label={t('nav.updates')} className="shrink-0 pb-24">
          {items.slice(0, limit).map((item) => {
            const feed = feedsById.get(item.feedId)
            return (
              <StreamItemRow
                key={item.id}
                item={item}
                feed={feed}
                selecting={selecting}
                callbacks={callbacks}
                folderLabel={showFolders ? folderName(feed?.folderId ?? null, folders) : null}
                savedLabel={item.status === 'saved' ? savedLabelOf(item.savedBookId) : null}
                isSelected={selected.has(item.id)}
                isOpen={item.id === openItemId}
                busy={busyIds.has(item.id)}
              />
            )
          })}
        </ul>
      )}
      {limit < items.length && <div ref={sentinel} aria-hidden="true" className="h-px shrink-0" />}
      {dialog}
    </>
  )
}
