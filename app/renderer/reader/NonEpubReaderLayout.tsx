// The layout of every source that scrolls: the document head above, and the reading progress at the bottom.

import { useTranslation } from '../i18n/index.ts'
import type { Book } from '../library/book.ts'
import { FORMAT_READERS, PLAIN_TEXT_READER } from './formatReaders.ts'
import { ReaderDocHead } from './head/ReaderDocHead.tsx'
import { hasSelectionLeft } from './selection/placement.ts'
import { ReaderSelectionOverlay } from './selection/ReaderSelectionOverlay.tsx'
import { ReaderSettingsDrawer } from './settings/ReaderSettingsDrawer.tsx'
import type { ReaderViewModel } from './types.ts'

/**
 * The reader reports its progress and selection to the view model, and the label at the bottom and
 * the overlay draw from there. The overlay is a sibling of the element that listens for presses,
 * so a press on the overlay's own buttons does not close it first.
 */
export function NonEpubReaderLayout({ vm, book }: { vm: ReaderViewModel; book: Book }) {
  const { t } = useTranslation('reader')
  // A format without an entry is read as plain text. `hasFontSettings` decides on both the button
  // in the head and the drawer, so that neither appears without the other.
  const { Reader, hasFontSettings } = FORMAT_READERS[book.format] ?? PLAIN_TEXT_READER
  // Runs at each press in the reader, so it leaves the view model alone unless something is
  // showing.
  function closeBubble(): void {
    if (vm.bubble.visible || vm.bubble.showActionBar) vm.closeBubble()
  }
  // Scroll events do not bubble. The wrapper therefore listens in the capture phase, which also
  // hears a scroller deep inside the reader. Scrolling alone is not enough to close: the selection
  // must have left the content area, judged by the height stored in the bubble.
  function closeWhenMoved(): void {
    if (hasSelectionLeft(vm.bubble.y, vm.contentAreaRef.current)) closeBubble()
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col" style={{ background: vm.themeBg, color: vm.themeFg }}>
      <ReaderDocHead
        book={book}
        embedded={vm.embedded}
        onOpenSettings={hasFontSettings ? () => vm.setSettingsOpen(true) : undefined}
      />
      {hasFontSettings && <ReaderSettingsDrawer vm={vm} />}
      <div ref={vm.contentAreaRef} className="relative min-h-0 flex-1 overflow-hidden">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: only closes what stands beside a selection */}
        <div className="peer contents" onMouseDown={closeBubble} onScrollCapture={closeWhenMoved}>
          <Reader
            ref={vm.nonEpubReaderRef}
            book={book}
            settings={vm.readerSettings}
            onProgress={vm.handleNonEpubProgress}
            onSelect={vm.handleSelected}
          />
        </div>
        <div className="pointer-events-none absolute bottom-4 left-1/2 -translate-x-1/2 select-none rounded-dialog bg-popover px-3.5 py-1 text-center text-ink-2 text-tiny tabular-nums shadow-menu peer-has-[>[role=alert]]:hidden">
          {book.format === 'pdf' && vm.nonEpubCurPage > 0 && <div>{t('pdf.pageN', { page: vm.nonEpubCurPage })}</div>}
          {vm.nonEpubProgress > 0 ? `${vm.nonEpubProgress}%` : '--'}
        </div>
        <ReaderSelectionOverlay vm={vm} sizeRef={vm.contentAreaRef} />
      </div>
    </div>
  )
}
