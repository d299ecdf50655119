// The two screens of the stream: the list with its tabs, and one of its items alone.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { useTranslation } from '../i18n/index.ts'
import { FeedItemsWorkspace } from './FeedItemsWorkspace.tsx'
import { adjacentIds, RefreshButton } from './FeedsHeader.tsx'
import { listLabelOf } from './feedsMode.ts'
import type { FeedsPageProps } from './feedsPageProps.ts'
import { useShownItem } from './itemTabs.ts'
import { AddSourceDialog } from './manage/AddSourceDialog.tsx'
import { FeedItemReader } from './stream/FeedItemReader.tsx'
import { StreamView } from './stream/StreamView.tsx'
import { useStream } from './stream/useStream.ts'

/**
 * Both screens take the order of items from useStream. StreamScreen gives the workspace a function
 * that draws the list, and the workspace hands that function the way to open an item and the id of
 * the open one. ItemScreen shows one item with its neighbours in that order, and goes back to the
 * inbox once an item it has shown is gone.
 */
export function StreamScreen({ onOpenItem, onOpenManager, onOpenBook, onOpenSavedBook }: FeedsPageProps) {
  const stream = useStream()
  const [isAdding, setIsAdding] = useState(false)
  return (
    <>
      <FeedItemsWorkspace
        listLabel={useListLabel()}
        order={stream.order}
        actions={<RefreshButton />}
        list={({ openItem, openItemId }) => (
          <StreamView
            stream={stream}
            openItemId={openItemId}
            onOpenBook={onOpenBook}
            onOpenItem={openItem}
            onAdd={() => setIsAdding(true)}
            onDiscover={onOpenManager}
          />
        )}
        onOpenItemPage={onOpenItem}
        onOpenBook={onOpenBook}
        onOpenSavedBook={onOpenSavedBook}
      />
      <AddSourceDialog open={isAdding} onOpenChange={setIsAdding} />
    </>
  )
}

export function ItemScreen({ itemId = '', onOpenItem, onOpenInbox, onOpenBook, onOpenSavedBook }: FeedsPageProps) {
  const { order } = useStream()
  const isThere = useShownItem(itemId) !== undefined
  // The id of the item if it was there at the last run of the effect, otherwise null. It is a ref
  // because writing it must not draw the screen again.
  const shownId = useRef<string | null>(null)
  // As an effect event it calls the newest onOpenInbox without being a dependency, so a new
  // callback alone doesn't run the effect.
  const leave = useEffectEvent(() => onOpenInbox())
  useEffect(() => {
    // Leaves only when the item was shown before. The reader itself says when an item never existed.
    if (!isThere && shownId.current === itemId) leave()
    // Written after the check, which needs the value of the run before. If 'a' goes missing while
    // shown, the ref still holds 'a' and the screen leaves. If the user moves from 'a' to a
    // missing 'b', the two differ and it stays.
    shownId.current = isThere ? itemId : null
  }, [isThere, itemId])

  return (
    <FeedItemReader
      itemId={itemId}
      onOpenItem={onOpenItem}
      onOpenInbox={onOpenInbox}
      onOpenBook={onOpenBook}
      onOpenSavedBook={onOpenSavedBook}
      {...adjacentIds(order, itemId)}
      listLabel={useListLabel()}
    />
  )
}

function useListLabel(): string {
  useTranslation('feeds') // the label changes with the language, too
  return useInboxStore((inbox) => listLabelOf(inbox))
}
