// One source of the table. It is drawn again only when something about it has changed.

import { Ellipsis, Plus } from 'lucide-react'
import { memo, useState } from 'react'
import { flushSync } from 'react-dom'
import { MaterialMoreMenu } from '../filing/MaterialMoreMenu.tsx'
import { TopicStatusRing } from '../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../i18n/index.ts'
import { formatShortDate } from '../i18n/shortDate.ts'
import type { Book } from '../library/book.ts'
import { TranscriptionStatus } from '../reader/transcript/TranscriptionStatus.tsx'
import {
  buttonVariants,
  Checkbox,
  Chip,
  cn,
  focusRing,
  NewDot,
  RowReveal,
  TableRow,
  Truncate,
  TypeTile,
} from '../ui/index.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import { columns } from './columns.ts'
import { sourceLabel } from './materialList.ts'
import { topicButtonId } from './TopicPopover.tsx'

/**
 * Each function takes the book, so one object can serve all rows. Pass the same object at each
 * render: `memo` compares props by identity, and a new one would draw every row again.
 */
export interface RowActions {
  open(book: Book): void
  /**
   * `isRange` tells whether Shift was held when the box changed. The row reads it from the native
   * event and leaves its meaning to the caller.
   */
  select(book: Book, isRange: boolean): void
  pickTopic(book: Book): void
  delete(book: Book): void
}

/**
 * `book` and `topic` are compared by identity too, so replace them when their contents change. A
 * book altered in place would leave the old row on the screen.
 */
export interface MaterialRowProps {
  book: Book
  /** Null for a source in no topic, undefined while the topics are not known. */
  topic: WikiPageEntry | null | undefined
  /**
   * Goes to `aria-rowindex`, which counts from 1 over the whole table, so it must not restart at
   * the first row that is rendered.
   */
  rowIndex: number
  /**
   * In px. Rows are positioned absolutely and do not push each other down, so the caller must
   * space them by their height.
   */
  top: number
  /**
   * A narrow row has a fixed height of its own and puts the source's label below the title instead
   * of beside it. `top` must allow for that height.
   */
  isNarrow: boolean
  isSelected: boolean
  /** True while any row is selected: every row then shows its box. */
  isSelecting: boolean
  /** The one row that the Tab key reaches. */
  isCurrent: boolean
  /**
   * True while the topic popover is open for this source. It sets only `aria-expanded` on the
   * chip.
   */
  isPicking: boolean
  actions: RowActions
}

// Most rows hold this icon, and React skips an element that stays the same object.
const ellipsis = <Ellipsis />

/**
 * The row remembers which source the pointer entered, not just that it entered. If it is given
 * another book, say "b" after "a", `usedId` no longer matches and the plain button returns.
 * `flushSync` renders the menu within the event itself, as a later render could replace the button
 * in the middle of a click.
 */
export const MaterialRow = memo(function MaterialRow(props: MaterialRowProps) {
  const { book, topic, rowIndex, top, isNarrow, isSelected, isSelecting, isCurrent, isPicking, actions } = props
  const { t } = useTranslation('materials')
  // The row and its controls share this value, so Tab goes through the controls of the current row
  // and then leaves the table. That row has the real menu even without a pointer, because the
  // keyboard must reach it. The plain button appears only in other rows and can keep -1.
  const tabIndex = isCurrent ? 0 : -1
  // A menu costs as much as the rest of the row, so it is rendered only when the pointer enters the row, in time for a
  // click.
  const [usedId, setUsedId] = useState<string | null>(null)

  return (
    <TableRow
      render={<tr />}
      aria-rowindex={rowIndex}
      tabIndex={tabIndex}
      selected={isSelected}
      onPointerEnter={() => flushSync(() => setUsedId(book.id))}
      style={{ top }}
      className={cn('absolute inset-x-0 pr-disc-lane pl-gutter', isNarrow && 'h-14')}
    >
      <td className={columns.select}>
        <RowReveal always={isSelecting}>
          <Checkbox
            aria-label={t('page.selectItem', { title: book.title })}
            tabIndex={tabIndex}
            checked={isSelected}
            onCheckedChange={(_, event) => actions.select(book, (event.nativeEvent as PointerEvent).shiftKey)}
          />
        </RowReveal>
      </td>
      <td className={columns.tile}>
        <TypeTile kind={book.format} size="sm" />
      </td>
      <td className={cn(columns.title, 'relative', isNarrow ? 'pr-3' : 'flex items-center gap-2.5')}>
        {book.firstOpenedAt === null && <NewDot label={t('page.unread')} className="absolute top-2 -left-3" />}
        <button
          type="button"
          tabIndex={tabIndex}
          onClick={() => actions.open(book)}
          className={cn(
            'block min-w-0 max-w-full cursor-default rounded-badge text-left font-medium font-serif text-title hover:text-primary',
            focusRing,
          )}
        >
          <Truncate text={book.title} />
        </button>
        <span
          className={cn('flex h-4.5 min-w-0 items-center text-ink-3 text-small', !isNarrow && 'max-w-[60%] shrink-0')}
        >
          {book.format === 'transcript' && !book.transcriptReady ? (
            <TranscriptionStatus bookId={book.id} tabIndex={tabIndex} />
          ) : (
            <span className="truncate">{sourceLabel(book)}</span>
          )}
        </span>
      </td>
      <td className={cn(columns.topic, 'flex')}>
        {topic !== undefined && (
          <Chip
            id={topicButtonId(book.id)}
            variant={topic ? 'quiet' : 'empty'}
            aria-label={t('page.topicCell', { title: topic?.title ?? t('page.unclassified') })}
            aria-haspopup="dialog"
            aria-expanded={isPicking}
            tabIndex={tabIndex}
            onClick={() => actions.pickTopic(book)}
          >
            {topic ? (
              <>
                <TopicStatusRing status={topic.status} />
                <Truncate text={topic.title} />
              </>
            ) : (
              <Unsorted />
            )}
          </Chip>
        )}
      </td>
      <td className={cn(columns.added, 'text-ink-3 text-small tabular-nums')}>{formatShortDate(book.createdAt)}</td>
      <td className={columns.actions}>
        <RowReveal className="justify-end gap-0.5">
          <button
            type="button"
            tabIndex={tabIndex}
            onClick={() => actions.open(book)}
            className={cn(buttonVariants({ variant: 'outline', size: 'sm' }), '@max-3xl:hidden')}
          >
            {t('page.read')}
          </button>
          {isCurrent || usedId === book.id ? (
            <MaterialMoreMenu
              // Rows that move must not take an open menu to another source.
              key={book.id}
              bookId={book.id}
              title={book.title}
              onAssign={() => actions.pickTopic(book)}
              onDelete={() => actions.delete(book)}
              tabIndex={tabIndex}
              className="size-7"
            />
          ) : (
            <button
              type="button"
              tabIndex={-1}
              aria-label={t('actions.moreFor', { title: book.title })}
              className={buttonVariants({ variant: 'ghost', size: 'icon-sm' })}
            >
              {ellipsis}
            </button>
          )}
        </RowReveal>
      </td>
    </TableRow>
  )
})

/** Shows "Unsorted", and under the pointer what a click does. */
const Unsorted = memo(function Unsorted() {
  // Both texts are rendered and CSS swaps them, so hovering needs no state and no new render. The
  // `/row` variants depend on an ancestor with the class `group/row`; without it the second text
  // would stay hidden. Keyboard focus inside the row swaps them as well. Screen readers get the
  // chip's own label, which the swap does not change.
  const { t } = useTranslation('materials')
  return (
    <>
      <span className="group-hover/row:hidden group-has-focus-visible/row:hidden">{t('page.unclassified')}</span>
      <span className="hidden items-center gap-1.5 group-hover/row:flex group-has-focus-visible/row:flex">
        <Plus className="size-3.5" />
        {t('page.assign')}
      </span>
    </>
  )
})
