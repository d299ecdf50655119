// The popups beside a selection: the action bar, the citation menu and the translation.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { type RefObject, useState } from 'react'
import { CiteMenu } from '../../editor/cite/CiteMenu.tsx'
import { insertIntoCiteSession } from '../../editor/cite/citeSession.ts'
import { bookExcerptContainer } from '../../editor/cite/excerptContainer.ts'
import type { ReaderViewModel } from '../types.ts'
import { quotedText } from './quotedText.ts'
import { SelectionActionBar } from './SelectionActionBar.tsx'
import { SelectionPopup } from './SelectionPopup.tsx'
import { TranslationBubble } from './TranslationBubble.tsx'

const CITE_POPOVER_WIDTH = 280
const MARGIN = 8

export interface ReaderSelectionOverlayProps {
  vm: ReaderViewModel
  /** The box in which the popups must fit. */
  sizeRef: RefObject<HTMLElement | null>
}

export function ReaderSelectionOverlay({ vm, sizeRef }: ReaderSelectionOverlayProps) {
  const { bubble } = vm
  // The ref is null until the box is mounted, so the first render may place the popups in an
  // assumed 800 by 600. A ref causes no render of its own: a new size of the box counts from the
  // next render on.
  const [width, height] = [sizeRef.current?.offsetWidth ?? 800, sizeRef.current?.offsetHeight ?? 600]
  return (
    <>
      {bubble.showActionBar && <SelectionActions key={bubble.selectedText} vm={vm} width={width} height={height} />}
      <TranslationBubble
        bubble={bubble}
        containerWidth={width}
        containerHeight={height}
        onSave={vm.handleSaveTranslation}
        onClose={vm.closeBubble}
        onRetry={vm.handleRetryTranslation}
      />
    </>
  )
}

function SelectionActions({ vm, width, height }: { vm: ReaderViewModel; width: number; height: number }) {
  const { book, bubble } = vm
  const { cfiRange, x, yBottom } = bubble
  // The excerpt whose citation menu is open, or null. The overlay keys this component by the
  // selected text, so other words mount it afresh and a menu for the former words cannot stay
  // open.
  const [cited, setCited] = useState<EditorNode | null>(null)

  function cite(): void {
    // A selection of nothing but white space has nothing to cite.
    if (!book || !bubble.selectedText.trim()) return
    const node = bookExcerptContainer(book.id, cfiRange || null, quotedText(bubble))
    // An excerpt that the cite session takes ends the selection. Otherwise the menu opens, and a
    // second press on the button closes it again.
    if (insertIntoCiteSession(node, `book:${book.id}`)) vm.closeBubble()
    else setCited(cited ? null : node)
  }

  // The menu is centred on the selection and held inside the box: with x at 100, 100 - 140 gives
  // -40, which becomes 8. With a height of 600 and yBottom at 560, 24 pixels are left, so a menu
  // 200 high moves up by 176 and ends at 592.
  return (
    <>
      <SelectionActionBar
        {...bubble}
        containerWidth={width}
        onCite={cite}
        onTranslate={vm.handleActionBarTranslate}
        onSave={vm.handleActionBarSave}
        onCopy={vm.handleActionBarCopy}
        onAskAi={vm.handleActionBarAsk}
      />
      {cited && (
        <SelectionPopup
          data-wheel-passthrough
          style={{
            left: Math.max(MARGIN, Math.min(x - CITE_POPOVER_WIDTH / 2, width - CITE_POPOVER_WIDTH - MARGIN)),
            top: yBottom + MARGIN,
            // The popup moves up near the lower edge, by as much as would be cut off.
            translate: `0 min(0px, ${height - yBottom - 2 * MARGIN}px - 100%)`,
          }}
        >
          <CiteMenu node={cited} topicRel={vm.embedded.topicRel} onDone={vm.closeBubble} />
        </SelectionPopup>
      )}
    </>
  )
}
