// The action bar and the translation bubble for a selection in a transcript.

import type { RefObject } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { useReaderKeys } from '../controller/useReaderKeys.ts'
import { useSelectionActions } from '../controller/useSelectionActions.ts'
import { SelectionActionBar } from '../selection/SelectionActionBar.tsx'
import { TranslationBubble } from '../selection/TranslationBubble.tsx'
import { translateInBubble } from '../selection/translateInBubble.ts'
import { useOwnBubble } from '../selection/useOwnBubble.ts'

/**
 * Stands in for the callbacks that have no use here: highlights, page turning and the table of
 * contents. As one constant it also keeps the same identity from render to render.
 */
const NOTHING = () => {}

/** The bar and the bubble, which are placed inside `pane`. */
export function TranscriptSelection({ book, pane }: { book: Book; pane: RefObject<HTMLElement | null> }) {
  const { t } = useTranslation('reader')
  // Taken from the store without subscribing, so changes in the store do not render this component
  // again through this line.
  const { closeBubble } = useTranslationStore.getState()
  const bubble = useOwnBubble(book.id)
  const actions = useSelectionActions({ book, bubble, addHighlight: NOTHING })
  useReaderKeys({
    active: true,
    isPaged: false,
    goNext: NOTHING,
    goPrev: NOTHING,
    tocOpen: false,
    setTocOpen: NOTHING,
    bubble,
    closeBubble,
  })
  // Serves both the bar's translate button and the bubble's retry, so the two take the same path
  // and give the same message when there is no key.
  const translate = () => void translateInBubble(t('translation.noApiKey'))
  // Measured while rendering. On the first render the ref is not attached yet, so both are 0; a
  // later render picks up the real size, but a resize alone does not cause one.
  const [width, height] = [pane.current?.offsetWidth ?? 0, pane.current?.offsetHeight ?? 0]

  return (
    <>
      {bubble.showActionBar && (
        <SelectionActionBar
          {...bubble}
          containerWidth={width}
          onTranslate={translate}
          onSave={actions.handleActionBarSave}
          onCopy={actions.handleActionBarCopy}
          onAskAi={actions.handleActionBarAsk}
        />
      )}
      <TranslationBubble
        bubble={bubble}
        containerWidth={width}
        containerHeight={height}
        onSave={actions.handleSaveTranslation}
        onClose={closeBubble}
        onRetry={translate}
      />
    </>
  )
}
