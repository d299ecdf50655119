// The chip that cites a source of the library, with a popover that names it.

import { Book } from 'lucide-react'
import type { MouseEventHandler } from 'react'
import { i18n } from '../../i18n/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { ChipPopover, CitationChip } from './CitationChip.tsx'
import { useHoverPopover } from './useHoverPopover.ts'

/**
 * Draws a citation as a chip with a book icon and, while the hover state is open, a popover with
 * the source's title and what a click does. Chip and popover share one hover state and one click
 * handler, `open`. The chip's spoken name comes from `bookCitationLabel`, since the icon alone
 * says nothing.
 */
interface BookCitationChipProps {
  position?: string | null
  bookTitle?: string | null
  /** True if the source is gone: the chip looks unavailable, and a click on it may say why. */
  isGone?: boolean
  /** Opens the source; absent when that is impossible. */
  onOpen?(): void
  onMouseDown?: MouseEventHandler
  className?: string
}

export function BookCitationChip(props: BookCitationChipProps) {
  const { position, bookTitle, isGone, onOpen, onMouseDown = keepFocus, className } = props
  // A gone source counts as not openable even when `onOpen` is given, so it looks muted.
  const isOpenable = onOpen !== undefined && !isGone
  const popover = useHoverPopover()
  function open(): void {
    // Tests `onOpen` rather than `isOpenable`, so that a click on a gone source still reaches the
    // handler.
    if (!onOpen) return
    popover.close()
    onOpen()
  }
  // The last part of a translation key: an openable source with position null gives 'clickToOpen'.
  const action = !isOpenable ? 'unavailable' : position ? 'clickToPosition' : 'clickToOpen'

  return (
    <>
      <CitationChip
        ref={popover.triggerRef}
        aria-label={bookCitationLabel(position, isOpenable, bookTitle)}
        aria-disabled={!isOpenable || undefined}
        muted={!isOpenable}
        className={className}
        onMouseDown={onMouseDown}
        onClick={open}
        {...popover.hoverProps}
      >
        <Book size={11} />
      </CitationChip>
      {popover.open && (
        <ChipPopover popover={popover} className={isOpenable ? 'cursor-pointer' : undefined} onClick={open}>
          <p className="text-ink-3 text-small">
            {i18n.t(position ? 'editor:bookCitation.sourceExcerptPosition' : 'editor:bookCitation.source')}
          </p>
          <p className="line-clamp-3 font-medium font-serif text-title">
            {bookTitle?.trim() || i18n.t('editor:bookCitation.book')}
          </p>
          <p className="text-ink-3 text-small">{i18n.t(`editor:bookCitation.${action}`)}</p>
        </ChipPopover>
      )}
    </>
  )
}

/**
 * An unavailable source loses both title and position here. Otherwise " Emma " without a position
 * gives "Emma", and a blank title gives the general word for a source.
 */
export function bookCitationLabel(position?: string | null, openable = true, bookTitle?: string | null): string {
  if (!openable) return i18n.t('editor:bookCitation.unavailable')
  const name = bookTitle?.trim() || i18n.t('editor:bookCitation.source')
  return position ? i18n.t('editor:bookCitation.titleWithPosition', { name }) : name
}
