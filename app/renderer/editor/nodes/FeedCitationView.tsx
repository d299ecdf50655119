// A citation of a feed item: a numbered chip that opens the item, with a popover that previews it.

import { feedItemIdOfLink } from '@quillmere/core/wiki/wikiLinks.ts'
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import { type MouseEvent, useEffect, useState } from 'react'
import { itemTime, type ListedFeedItem } from '../../feeds/feed.ts'
import { findFeedItemById } from '../../feeds/findFeedItem.ts'
import { requestOpenFeedItem, useInboxRequestStore } from '../../feeds/useInboxRequestStore.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { formatShortTimestamp } from '../../i18n/shortDate.ts'
import { ChipPopover, CitationChip } from './CitationChip.tsx'
import { CitationNumber } from './CitationNumber.tsx'
import { useHoverPopover } from './useHoverPopover.ts'

/**
 * Draws a feed citation as a numbered chip and, while it is hovered, a preview of the item. The
 * item comes from the inbox store or, if it is not there, from a lookup whose result is kept in
 * local state. That gives three cases: known, still loading, and deleted, and the last mutes the
 * chip and blocks the click.
 */
export function FeedCitationView({ node, editor }: ReactNodeViewProps) {
  const itemId = feedItemIdOfLink(node.attrs.target) ?? ''
  const popover = useHoverPopover()
  const item = useFeedItem(itemId, popover.open)
  // An ignored item is treated like a deleted one. Undefined is not: while the item is being
  // looked up, the chip can already be clicked.
  const isDeleted = item === null || item?.status === 'ignored'

  const { open: isOpen, close } = popover
  // Closes the preview when the inbox gets another request, from wherever it comes. The returned
  // function ends the subscription, which exists only while the preview is open.
  useEffect(() => {
    if (isOpen) return useInboxRequestStore.subscribe((now, before) => now.request !== before.request && close())
  }, [isOpen, close])

  function openItem(event: MouseEvent): void {
    // `aria-disabled` does not stop clicks, so they are stopped here.
    if (isDeleted) return
    close()
    requestOpenFeedItem(itemId, event.ctrlKey || event.metaKey)
  }

  return (
    <NodeViewWrapper as="span">
      <CitationChip
        ref={popover.triggerRef}
        data-feed-citation={itemId}
        aria-disabled={isDeleted || undefined}
        muted={isDeleted}
        onClick={openItem}
        {...popover.hoverProps}
      >
        <CitationNumber editor={editor} series="feed" />
      </CitationChip>
      {isOpen &&
        (item && !isDeleted ? (
          <ChipPopover popover={popover} className="cursor-pointer" onClick={openItem}>
            <ItemPreview item={item} />
          </ChipPopover>
        ) : (
          <ChipPopover popover={popover} className="text-ink-3 text-small">
            {i18n.t(isDeleted ? 'editor:feedCitation.deleted' : 'editor:common.loading')}
          </ChipPopover>
        ))}
    </NodeViewWrapper>
  )
}

/** Returns the item: undefined until it is known, null when it is gone. Only the newest items are in memory. */
function useFeedItem(itemId: string, isPreviewed: boolean): ListedFeedItem | null | undefined {
  const loaded = useInboxStore(({ items }) => items.find(({ id }) => id === itemId))
  const [found, setFound] = useState<ListedFeedItem | null>()
  // An item outside the store is looked up once at first, then again at each opening of the
  // preview. If the first lookup gave null, hovering turns this from false to true and the effect
  // runs anew, so an old answer is not kept for good.
  const mustLook = !loaded && (found === undefined || isPreviewed)
  useEffect(() => {
    if (mustLook) void findFeedItemById(itemId, []).then(setFound)
  }, [itemId, mustLook])
  // The store's item wins, so changes to it show at once.
  return loaded ?? found
}

function ItemPreview({ item }: { item: ListedFeedItem }) {
  const feedTitle = useInboxStore(({ feeds }) => feeds.find(({ id }) => id === item.feedId)?.title)
  // A time of zero or less is not printed.
  const time = itemTime(item)
  return (
    <>
      <p className="flex text-ink-3 text-small">
        <span className="truncate">{feedTitle ?? i18n.t('editor:feedCitation.unknownFeed')}</span>
        {time > 0 && <span className="shrink-0 whitespace-pre">{` · ${formatShortTimestamp(time)}`}</span>}
      </p>
      <p className="line-clamp-2 font-medium font-serif text-title">{item.title}</p>
      {item.summary && <p className="line-clamp-2 text-ink-2 text-small">{item.summary}</p>}
    </>
  )
}
