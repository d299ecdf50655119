// The layout of an EPUB: the document head above its pages, and the table of contents over them.

import type { MouseEvent } from 'react'
import type { Book } from '../library/book.ts'
import { TocPanel } from './contents/TocPanel.tsx'
import { EpubReaderArea } from './epub/EpubReaderArea.tsx'
import { ReaderDocHead } from './head/ReaderDocHead.tsx'
import { ReaderSettingsDrawer } from './settings/ReaderSettingsDrawer.tsx'
import type { ReaderViewModel } from './types.ts'

export function EpubReaderLayout({ vm, book }: { vm: ReaderViewModel; book: Book }) {
  function press(event: MouseEvent): void {
    if (vm.bubble.visible || vm.bubble.showActionBar) vm.closeBubble()
    // A pressed button would take the focus, and the keys would no longer turn pages.
    if ((event.target as Element).closest('button')) event.preventDefault()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere only closes what floats over the page
    <div
      className="flex min-h-0 flex-1 flex-col"
      style={{ background: vm.themeBg, color: vm.themeFg }}
      onMouseDown={press}
    >
      <ReaderDocHead
        book={book}
        embedded={vm.embedded}
        toc={{
          open: vm.tocOpen,
          onToggle: () => {
            vm.setTocOpen(!vm.tocOpen)
            vm.setSettingsOpen(false)
          },
        }}
        onOpenSettings={() => {
          vm.setSettingsOpen(true)
          vm.setTocOpen(false)
        }}
      />
      <ReaderSettingsDrawer vm={vm} />
      <div ref={vm.contentAreaRef} className="relative min-h-0 flex-1 overflow-hidden">
        {vm.tocOpen && (
          <TocPanel
            toc={vm.details.toc}
            activeHref={vm.activeHref}
            onSelect={(href) => void vm.displayToAnchor(href)}
            onClose={() => vm.setTocOpen(false)}
          />
        )}
        <EpubReaderArea vm={vm} />
      </div>
    </div>
  )
}
