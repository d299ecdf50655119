// One feed item, as a screen of its own or inside a tab. Opening it marks it as seen.

import { Trash2 } from 'lucide-react'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { ListedFeedItem } from '../../feeds/feed.ts'
import { logLoadFailure } from '../../feeds/store/inboxLists.ts'
import { toastWriteFailure } from '../../feeds/store/loadedList.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { useLinkableBook } from '../../library/missingBooks.ts'
import { DocHeadBar, DocHeadSettingsButton, FocusModeButton } from '../../reader/head/DocHeadBar.tsx'
import { Button, IconButton, ScreenHeader, Truncate } from '../../ui/index.ts'
import { isInPopup, isTextField } from '../../widgets/keyEvents.ts'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'
import { type ItemNeighbours, PrevNextButtons } from '../FeedsHeader.tsx'
import { useShownItem } from '../itemTabs.ts'
import { CollectButton, SavedToTag } from './CollectButton.tsx'
import { useCollectTargetLabel } from './collect.ts'
import { ItemArticle, ItemSummary, useItemContent } from './ItemBody.tsx'
import { deleteItemsWithUndo } from './itemActions.ts'
import { formatPublishedAt, readingMinutes } from './itemFacts.ts'
import { ReaderSettingsDialog } from './ReaderSettingsDialog.tsx'
import { useCollect } from './useCollect.tsx'
import { useItemSelection } from './useItemSelection.ts'

export interface FeedItemReaderProps extends ItemNeighbours {
  itemId: string
  /** The name of the list, for the breadcrumb of the full screen. */
  listLabel?: string | undefined
  /** True inside a tab, where the item has no header of its own. */
  embedded?: boolean
  focus?: { focused: boolean; onToggle(): void } | undefined
  onOpenItem(itemId: string): void
  /** Leaves the item: back to the list, or closes its tab. */
  onOpenInbox(): void
  onOpenBook(bookId: string): void
  onOpenSavedBook(bookId: string): void
}

export function FeedItemReader(props: FeedItemReaderProps) {
  const { itemId, embedded = false, onOpenInbox } = props
  const { t } = useTranslation('feeds')
  const item = useShownItem(itemId)
  const [soughtId, setSoughtId] = useState<string | null>(null)
  useEffect(() => {
    const seeking = useInboxStore.getState().keepItemLoaded(itemId)
    seeking.catch(logLoadFailure).finally(() => setSoughtId(itemId))
  }, [itemId])

  if (item) return <OpenItem key={itemId} item={item} {...props} />
  if (soughtId !== itemId) return null
  return (
    // An item that has just been deleted is left before this shows.
    <div className="flex flex-1 flex-col items-center justify-center gap-3 px-gutter pb-24 text-center transition-opacity delay-200 starting:opacity-0">
      <p role="status" className="text-ink-3">
        {t(embedded ? 'reader.goneEmbedded' : 'reader.gone')}
      </p>
      <Button variant="outline" size="sm" onClick={() => onOpenInbox()}>
        {t(embedded ? 'reader.closeTab' : 'reader.backToFeeds')}
      </Button>
    </div>
  )
}

function OpenItem({ item, ...props }: FeedItemReaderProps & { item: ListedFeedItem }) {
  const { listLabel, prevId, nextId, embedded, focus, onOpenItem, onOpenInbox, onOpenBook, onOpenSavedBook } = props
  const { t } = useTranslation('feeds')
  const content = useItemContent(item)
  const selection = useItemSelection(item, onOpenSavedBook)
  const collecting = useCollect()
  const { container, takeKeys } = useKeyboardFocus(content.state, collecting.dialogOpen)
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const [areSettingsOpen, setAreSettingsOpen] = useState(false)
  const html = content.state === 'text' ? content.html : null

  useEffect(() => {
    useInboxStore.getState().markSeen(item.id).catch(toastWriteFailure)
  }, [item.id])

  function onKeyDown(event: KeyboardEvent): void {
    if (event.metaKey || event.ctrlKey || event.altKey) return
    if (isMenuOpen || areSettingsOpen || collecting.dialogOpen || isInPopup(event)) {
      if (event.key === ' ' && !isInPopup(event)) event.preventDefault()
      return
    }
    const command = event.defaultPrevented || isTextField(event.target) ? undefined : commandOf(event.key)
    if (!command) return
    event.preventDefault()
    command()
  }
  function commandOf(key: string): (() => void) | undefined {
    if (key === 'Escape') return selection.isShown ? selection.close : focus?.focused ? focus.onToggle : undefined
    const neighbourId = { j: nextId, ArrowRight: nextId, k: prevId, ArrowLeft: prevId }[key]
    return neighbourId ? () => onOpenItem(neighbourId) : undefined
  }
  /** Moves the focus first: the button is about to be replaced by a tag, and the focus would be lost with it. */
  function save(how: (itemId: string) => Promise<void>): void {
    takeKeys()
    void how(item.id)
  }
  /**
   * Focuses the text before the dialog opens, so that the focus returns there. On the button, its tooltip would take
   * the next Escape.
   */
  function openSettings(): void {
    takeKeys()
    setAreSettingsOpen(true)
  }

  return (
    <article
      ref={container}
      tabIndex={-1}
      aria-label={item.title}
      onKeyDown={onKeyDown}
      className="flex min-h-0 flex-1 flex-col outline-none"
    >
      {!embedded && (
        <ScreenHeader actions={<PrevNextButtons prevId={prevId} nextId={nextId} onOpenItem={onOpenItem} />}>
          <PageBreadcrumb
            items={[
              { label: t('nav.feeds') },
              { label: listLabel ?? t('views.stream'), onClick: () => onOpenInbox() },
              { label: item.title, isTitle: true },
            ]}
          />
        </ScreenHeader>
      )}
      <DocHeadBar
        className="gap-1"
        left={
          <div className="flex min-w-0 items-center gap-2">
            <ItemFacts item={item} html={html} />
            {item.status === 'saved' ? (
              <SavedTo bookId={item.savedBookId} onOpenBook={onOpenBook} />
            ) : (
              <CollectButton
                busy={selection.isSaving || collecting.busyIds.has(item.id)}
                onCollect={() => save(collecting.collect)}
                onCollectTo={() => save(collecting.collectTo)}
                onMenuOpenChange={setIsMenuOpen}
              />
            )}
          </div>
        }
        tools={
          <>
            <IconButton
              size="sm"
              label={t('bulk.delete')}
              onClick={async () => (await deleteItemsWithUndo([item.id])) && onOpenInbox()}
            >
              <Trash2 />
            </IconButton>
            {html !== null && <DocHeadSettingsButton onClick={openSettings} />}
            {focus && <FocusModeButton focused={focus.focused} onToggle={focus.onToggle} />}
          </>
        }
      />
      {html !== null && <ItemArticle item={item} html={html} selection={selection} />}
      {(content.state === 'fetching' || content.state === 'none') && (
        <ItemSummary item={item} isFetching={content.state === 'fetching'} />
      )}
      {collecting.dialog}
      <ReaderSettingsDialog open={areSettingsOpen} onOpenChange={setAreSettingsOpen} />
    </article>
  )
}

/**
 * The reader takes the keyboard when it opens, and again after the choice of a topic, whose button is gone by then. It
 * hands the keyboard on to its text when that is there, so that the page keys scroll.
 */
function useKeyboardFocus(contentState: string, isDialogOpen: boolean) {
  const container = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!isDialogOpen) container.current?.focus({ preventScroll: true })
  }, [isDialogOpen])
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is another text, or the container took the keyboard
  useEffect(() => {
    if (document.activeElement === container.current) takeKeys()
  }, [contentState, isDialogOpen])

  function takeKeys(): void {
    const text = container.current?.querySelector<HTMLElement>('[data-page-keys]')
    ;(text ?? container.current)?.focus({ preventScroll: true })
  }
  return { container, takeKeys }
}

function ItemFacts({ item: { feedId, publishedAt }, html }: { item: ListedFeedItem; html: string | null }) {
  const { t } = useTranslation('feeds')
  const feedTitle = useInboxStore(({ feeds }) => feeds.find(({ id }) => id === feedId)?.title)
  const minutes = useMemo(() => (html === null ? null : readingMinutes(html)), [html])
  const facts = [
    feedTitle ?? t('reader.unknownSource'),
    publishedAt !== null && formatPublishedAt(publishedAt),
    minutes !== null && t('reader.minutes', { count: minutes }),
  ]
  return <Truncate text={facts.filter(Boolean).join(' · ')} className="min-w-0" />
}

function SavedTo({ bookId, onOpenBook }: { bookId: string | null; onOpenBook(bookId: string): void }) {
  const labelOf = useCollectTargetLabel()
  const linked = useLinkableBook(bookId)
  return <SavedToTag label={labelOf(bookId)} onOpen={linked ? () => onOpenBook(linked) : undefined} />
}
