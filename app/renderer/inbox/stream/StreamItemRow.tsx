// One item in the stream: its title, the start of its text, where it is from, and what can be done with it.

import { Eye, EyeOff, Trash2 } from 'lucide-react'
import { type ChangeEvent, memo, useState } from 'react'
import { type Feed, itemTime, type ListedFeedItem } from '../../feeds/feed.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { formatShortTimestamp } from '../../i18n/shortDate.ts'
import { useLinkableBook } from '../../library/missingBooks.ts'
import { Checkbox, cn, focusRing, IconButton, NewDot, RowReveal } from '../../ui/index.ts'
import { FeedIcon } from '../FeedIcon.tsx'
import { CollectButton } from './CollectButton.tsx'
import { savedToText } from './collect.ts'
import { deleteItemsWithUndo } from './itemActions.ts'

/**
 * Every callback takes the id of its item, feed or book instead of being bound to one row. One set
 * of functions can then serve the whole list, which the memo on the row relies on.
 */
export interface RowCallbacks {
  onToggleRow(itemId: string, isShiftHeld: boolean): void
  onFocusFeed(feedId: string): void
  onOpenItem(itemId: string): void
  onOpenBook(bookId: string): void
  onCollect(itemId: string): void
  onCollectTo(itemId: string): void
}

/**
 * The row is memoized with a shallow comparison, so each prop should keep its identity while its
 * content is the same. An object or function made anew at each render of the list would redraw
 * every row.
 */
export interface StreamItemRowProps {
  item: ListedFeedItem
  /**
   * Undefined if the item's feed is not among the listed ones; the row then names an unknown
   * source.
   */
  feed: Feed | undefined
  /**
   * Null leaves out the folder together with the dot before it.
   */
  folderLabel: string | null
  /** The topic that holds the source of a saved item, or "Unsorted". */
  savedLabel: string | null
  isSelected: boolean
  /** The item is open beside the list. */
  isOpen: boolean
  /** True while any row is selected: every row then shows its checkbox. */
  selecting: boolean
  /** The item is being saved. */
  busy: boolean
  callbacks: RowCallbacks
}

/**
 * Read once, when the module loads. Where matchMedia does not exist, the whole chain gives
 * undefined, and the comparison turns that into false, so the row behaves as if a pointer could
 * hover.
 */
const CANNOT_HOVER = globalThis.matchMedia?.('(hover: none)').matches === true

export const StreamItemRow = memo(function StreamItemRow(props: StreamItemRowProps) {
  const { item, isSelected, isOpen, selecting, busy, callbacks } = props
  const { t } = useTranslation('feeds')
  // The buttons with their menu and tooltips cost more than the rest of the row, so they are made on its first visit.
  const [wasVisited, setWasVisited] = useState(CANNOT_HOVER)
  // Nothing sets this back to false, so the buttons stay once they are made, and later visits
  // cause no new drawing. Without hover the state starts as true, since there the buttons must be
  // in sight from the start.
  const visit = () => setWasVisited(true)
  const isUnseen = item.status === 'unseen'
  // The dot and the checkbox share one grid cell, so the dot turns transparent whenever the
  // checkbox is in sight.
  const showsCheckbox = selecting || CANNOT_HOVER
  // React derives a checkbox's change event from the native click, also when the space bar is
  // used. That is why the native event is a mouse event here and knows whether Shift was held.
  const toggle = ({ nativeEvent }: ChangeEvent) => callbacks.onToggleRow(item.id, (nativeEvent as MouseEvent).shiftKey)

  // The title button's ::after covers the row, so the other controls must be positioned to lie
  // above it: the checkbox by its z-index, the links and the actions by coming later in the
  // document. A new control without a position would open the item instead. Rows out of view are
  // not rendered by the browser and count as 66px high until their real height is known. The
  // actions also appear while the item is being saved, even in a row that was never visited.
  return (
    <li
      data-item-id={item.id}
      data-selected={isSelected || undefined}
      aria-current={isOpen || undefined}
      onPointerEnter={visit}
      onFocus={visit}
      className={cn(
        'group/row relative border-hover border-b px-gutter py-3 transition-colors duration-120 [contain-intrinsic-block-size:auto_66px] [content-visibility:auto]',
        isSelected ? 'bg-accent-soft' : 'hover:bg-wash',
        isOpen &&
          'before:absolute before:inset-y-3.5 before:left-0 before:w-0.75 before:rounded-r-full before:bg-accent',
      )}
    >
      <div className="absolute top-3 left-0 z-1 grid h-6 w-gutter place-items-center *:[grid-area:1/1]">
        {isUnseen && (
          <NewDot
            label={t('filter.status.unseen')}
            className={showsCheckbox ? 'opacity-0' : 'group-hover/row:opacity-0 group-has-focus-visible/row:opacity-0'}
          />
        )}
        <RowReveal always={showsCheckbox}>
          <Checkbox aria-label={t('selectItem', { title: item.title })} checked={isSelected} onChange={toggle} />
        </RowReveal>
      </div>
      <div className="max-w-200">
        {/* The button's ::after makes the whole row open the item. */}
        <button
          type="button"
          onClick={() => callbacks.onOpenItem(item.id)}
          className={cn(
            'block w-full cursor-default pr-27 text-left font-serif text-title leading-6 outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:outline-ring focus-visible:after:-outline-offset-2',
            isUnseen || isOpen ? 'font-medium text-ink' : 'text-ink-2',
          )}
        >
          <span className="wrap-anywhere line-clamp-2">{item.title}</span>
        </button>
        {item.summary && (
          <p className="wrap-anywhere mt-0.5 line-clamp-2 text-ink-2 text-small leading-5">{item.summary}</p>
        )}
        <MetaLine {...props} />
      </div>
      {(wasVisited || busy) && <RowActions {...props} />}
    </li>
  )
})

/**
 * One element serves all the gaps, as React elements are immutable. Screen readers skip it.
 */
const DOT = <span aria-hidden="true">·</span>

/**
 * The saved part has three forms: nothing when savedLabel is null, plain text when there is a
 * label but no book to link to, and a button that opens the book when there are both.
 */
function MetaLine({ item, feed, folderLabel, savedLabel, callbacks }: StreamItemRowProps) {
  const { t } = useTranslation('feeds')
  // Called for every item, saved or not, because hooks must run in the same order at each render.
  const savedBookId = useLinkableBook(item.savedBookId)
  return (
    <div className="mt-1 flex items-center gap-1 whitespace-nowrap text-ink-3 text-small">
      <button
        type="button"
        title={t('stream.onlyThisFeed')}
        onClick={() => callbacks.onFocusFeed(item.feedId)}
        className={cn(
          'relative flex min-w-12 cursor-default items-center gap-1.5 rounded-badge hover:text-ink',
          focusRing,
        )}
      >
        <FeedIcon feed={feed} size={14} />
        <span className="truncate">{feed?.title ?? t('reader.unknownSource')}</span>
      </button>
      {folderLabel !== null && DOT}
      {folderLabel !== null && <span className="max-w-32 shrink-0 truncate">{folderLabel}</span>}
      {DOT}
      <span>{formatShortTimestamp(itemTime(item))}</span>
      {savedLabel !== null && DOT}
      {savedLabel !== null && !savedBookId && <span>{t('stream.saved')}</span>}
      {savedLabel !== null && savedBookId && (
        <button
          type="button"
          title={t('collect.openSource')}
          onClick={() => callbacks.onOpenBook(savedBookId)}
          className={cn(
            'relative cursor-default rounded-badge text-link underline decoration-accent-line underline-offset-3 hover:decoration-current',
            focusRing,
          )}
        >
          {savedToText(savedLabel)}
        </button>
      )}
    </div>
  )
}

/**
 * A saved item offers only deletion, as collecting it and changing its status are left out.
 */
function RowActions({ item: { id, status }, busy, callbacks }: StreamItemRowProps) {
  const { t } = useTranslation('feeds')
  // The status button has two directions. An unseen item becomes seen; any other item that shows
  // the button, an archived one included, becomes unseen.
  const isUnseen = status === 'unseen'
  return (
    <RowReveal always={busy || CANNOT_HOVER} className="absolute top-2.5 right-[calc(var(--gutter)-6px)] gap-0.5">
      {status !== 'saved' && (
        <>
          <CollectButton
            variant="quiet"
            busy={busy}
            onCollect={() => callbacks.onCollect(id)}
            onCollectTo={() => callbacks.onCollectTo(id)}
          />
          <IconButton
            size="sm"
            label={t(isUnseen ? 'bulk.markSeen' : 'stream.markUnseen')}
            onClick={() => useInboxStore.getState().setItemsStatus([id], isUnseen ? 'seen' : 'unseen')}
          >
            {isUnseen ? <Eye /> : <EyeOff />}
          </IconButton>
        </>
      )}
      <IconButton size="sm" label={t('bulk.delete')} onClick={() => deleteItemsWithUndo([id])}>
        <Trash2 />
      </IconButton>
    </RowReveal>
  )
}
