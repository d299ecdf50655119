// The pages of a book, with the page buttons and the reading progress that appear under the pointer.

import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { CSSProperties, MouseEvent } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, ErrorState, focusRing, Hint } from '../../ui/index.ts'
import { NAV_ZONE_FRACTION } from '../controller/useImmersiveNav.ts'
import { ReaderSelectionOverlay } from '../selection/ReaderSelectionOverlay.tsx'
import type { ReaderViewModel } from '../types.ts'
import { BookCoverOverlay } from './BookCoverOverlay.tsx'
import { ReflowOverlay } from './ReflowOverlay.tsx'

/** The longest line that is easy to follow. */
const COLUMN_EM = 40
/** The width of the contents panel with the space on both its sides. */
const CONTENTS_PANEL_PX = 312

/**
 * Stacks everything around the container of the pages and keeps no state of its own: what is
 * visible comes from the view model, and each event goes back to it. The container is made
 * invisible rather than removed until the book is ready, so it keeps its size and the text can be
 * laid out in it. The hover zones lie lowest, then the cover and the progress, then the page
 * buttons, and the reflow overlay above those.
 */
export function EpubReaderArea({ vm }: { vm: ReaderViewModel }) {
  const { t } = useTranslation('reader')
  // The phase decides between cover and error: the cover shows until "done", an error only from
  // then on, so they never overlap.
  const { book, location, ready, coverPhase } = vm

  // Shows the navigation while the pointer is in the lower part of the area. With a height of 800
  // and a fraction of 0.75, that would be more than 600 below the top.
  function followPointer({ clientY, currentTarget }: MouseEvent): void {
    // The pointer's position counts from the window, so the top of the area is subtracted.
    // currentTarget is the area itself, even when the pointer is over one of its children.
    const { top, height } = currentTarget.getBoundingClientRect()
    if (clientY - top > height * NAV_ZONE_FRACTION) vm.showNav()
    else vm.scheduleHide()
  }
  function leave(): void {
    vm.scheduleHide()
    vm.hideLeftBtn()
    vm.hideRightBtn()
  }

  return (
    // A selection around the frame of a book would lie over its whole page.
    // biome-ignore lint/a11y/noStaticElementInteractions: only brings up what the keyboard reaches anyway
    <div
      ref={vm.readerAreaRef}
      onMouseMove={followPointer}
      onMouseLeave={leave}
      className="relative isolate h-full select-none overflow-hidden"
      style={{ background: vm.themeBg, ...columnPlace(vm) }}
    >
      <div
        ref={vm.containerRef}
        className={cn(
          'absolute top-0 bottom-15 left-(--column-left) w-(--column-width) transition-[left] duration-240 ease-out',
          !ready && 'invisible',
        )}
      />

      <HoverZone className="inset-x-0 bottom-0 h-15" onEnter={vm.showNav} onLeave={vm.scheduleHide} />
      <HoverZone className="top-0 bottom-15 left-0 w-10" onEnter={vm.showLeftBtn} onLeave={vm.hideLeftBtn} />
      <HoverZone className="top-0 right-0 bottom-15 w-10" onEnter={vm.showRightBtn} onLeave={vm.hideRightBtn} />

      {location && (
        <div
          className="absolute top-0 left-0 z-10 h-0.5 bg-accent transition-[width] duration-500 ease-out"
          style={{ width: `${location.percentage}%` }}
        />
      )}
      {vm.error && coverPhase === 'done' && (
        <ErrorState className="absolute inset-0 z-10" title={t('loadFailed', { error: vm.error })} />
      )}
      {book && coverPhase !== 'done' && (
        <BookCoverOverlay title={book.title} author={book.author} coverData={vm.details.coverData} phase={coverPhase} />
      )}

      <PageButton
        side="left"
        label={t('epub.prevPage')}
        isVisible={vm.leftBtnVisible}
        isDisabled={!ready || location?.atStart === true}
        onEnter={vm.showLeftBtn}
        onLeave={vm.hideLeftBtn}
        onClick={vm.goPrev}
        style={vm.glassIconStyle}
      />
      <PageButton
        side="right"
        label={t('epub.nextPage')}
        isVisible={vm.rightBtnVisible}
        isDisabled={!ready || location?.atEnd === true}
        onEnter={vm.showRightBtn}
        onLeave={vm.hideRightBtn}
        onClick={vm.goNext}
        style={vm.glassIconStyle}
      />

      {/* biome-ignore lint/a11y/noStaticElementInteractions: stays while the pointer is on it */}
      <div
        onMouseEnter={vm.showNav}
        onMouseLeave={vm.scheduleHide}
        style={vm.glassBarStyle}
        className={cn(
          'absolute bottom-4 left-[calc(var(--column-left)+var(--column-width)/2)] z-10 max-w-64 -translate-x-1/2 rounded-dialog px-3.5 py-1 text-center text-tiny leading-4 transition-[opacity,translate] duration-200 ease-out',
          !vm.navVisible && 'pointer-events-none translate-y-1.5 opacity-0',
        )}
      >
        {vm.chapterLabel && <div className="truncate">{vm.chapterLabel}</div>}
        <div className="tabular-nums">{location ? `${location.percentage}%` : '--'}</div>
      </div>

      {ready && <ReflowOverlay isResizing={vm.isResizing} style={vm.resizeOverlay} />}
      <ReaderSelectionOverlay vm={vm} sizeRef={vm.readerAreaRef} />
    </div>
  )
}

/**
 * Returns the place of the text. The open contents panel moves the text aside without changing its width, so that it
 * need not be laid out again.
 */
function columnPlace({ fontSize, tocOpen }: ReaderViewModel): CSSProperties {
  // In an area 1200px wide with a font size of 16, the column is 640px wide and begins at 280px,
  // or at 124px with the contents open. In one 1000px wide, the open contents would leave 24px, so
  // the minimum of 40px applies. The 80px are that minimum on both sides. Percentages in custom
  // properties are resolved where they are used, so the elements that use them must be positioned
  // against this area.
  return {
    '--column-width': `min(100% - 80px, ${COLUMN_EM * fontSize}px)`,
    '--column-left': `max(40px, (100% - ${tocOpen ? CONTENTS_PANEL_PX : 0}px - var(--column-width)) / 2)`,
  } as CSSProperties
}

/**
 * A zone at the side and its page button get the same handlers. When the pointer moves from the
 * zone to the enabled button above it, the leave is followed by an enter, and the button stays.
 */
interface PointerZone {
  onEnter: () => void
  onLeave: () => void
}

/**
 * Lies over the edge of the pages, because pointer moves inside a book's frame do not reach the
 * elements around it.
 */
function HoverZone({ className, onEnter, onLeave }: PointerZone & { className: string }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only brings up what the keyboard reaches anyway
    <div className={cn('absolute z-5', className)} onMouseEnter={onEnter} onMouseLeave={onLeave} />
  )
}

interface PageButtonProps extends PointerZone {
  side: 'left' | 'right'
  label: string
  /**
   * Concerns the pointer only: keyboard focus brings up a hidden button through its focus-visible
   * classes.
   */
  isVisible: boolean
  /**
   * True until the book is ready and at its first or last page. Such a button is dimmed to 30%
   * when shown.
   */
  isDisabled: boolean
  onClick: () => void
  style: CSSProperties
}

/**
 * A hidden button ignores the pointer, so a click there does not turn the page and the zone below
 * notices the pointer. Offset and width add up to 10 units, exactly the width of that zone. While
 * hidden, the button is shifted a little towards its edge and slides in from there.
 */
function PageButton({ side, label, isVisible, isDisabled, onEnter, onLeave, onClick, style }: PageButtonProps) {
  // The hint opens towards the middle of the area, away from the edge.
  const isLeft = side === 'left'
  return (
    <Hint text={label} side={isLeft ? 'right' : 'left'}>
      <button
        type="button"
        aria-label={label}
        disabled={isDisabled}
        onClick={onClick}
        onMouseEnter={onEnter}
        onMouseLeave={onLeave}
        style={style}
        className={cn(
          'absolute top-1/2 z-15 grid h-16 w-7 -translate-y-1/2 cursor-default place-items-center rounded-full transition-[opacity,translate] duration-200 ease-out focus-visible:pointer-events-auto focus-visible:translate-x-0 focus-visible:opacity-100 [&>svg]:size-4',
          isLeft ? 'left-3' : 'right-3',
          isVisible && (isDisabled ? 'opacity-30' : 'opacity-100'),
          !isVisible && ['pointer-events-none opacity-0', isLeft ? '-translate-x-1.5' : 'translate-x-1.5'],
          focusRing,
        )}
      >
        {isLeft ? <ChevronLeft /> : <ChevronRight />}
      </button>
    </Hint>
  )
}
