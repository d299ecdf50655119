// The translation of the selected words, beside them.

import { X } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import type { TranslationBubbleState } from '../../library/useTranslationStore.ts'
import { cn, focusRingInside, IconButton } from '../../ui/index.ts'
import { classifySelection, placePopup } from './placement.ts'
import { quotedText } from './quotedText.ts'
import { SaveExcerptControl } from './SaveExcerptControl.tsx'
import { SelectionPopup } from './SelectionPopup.tsx'
import { TranslationResult, TranslationSkeleton } from './TranslationResult.tsx'

const HEADING_LENGTH = 60
/**
 * A rough count of characters for each line, used only to guess how tall the skeleton should be.
 */
const SKELETON_LINE_LENGTH = 30

export interface TranslationBubbleProps {
  bubble: TranslationBubbleState
  containerWidth: number
  containerHeight: number
  /** Saves the passage with its translation. The button is disabled until the returned promise settles. */
  onSave: () => unknown
  onClose: () => void
  onRetry: () => void
}

export function TranslationBubble({ bubble, containerWidth, containerHeight, ...props }: TranslationBubbleProps) {
  const { t } = useTranslation(['reader', 'page'])
  // This return has to stay below the hook, because React needs the same hooks in every render.
  if (!bubble.visible) return null
  const { result, loading, error, savedId } = bubble
  const text = quotedText(bubble)
  // The kind depends on the trimmed length of the quoted text: up to 20 characters count as a
  // word, up to 180 as a sentence, and more as a paragraph. It sets the width, the height and the
  // look of the bubble.
  const kind = classifySelection(text)
  const isParagraph = kind === 'paragraph'
  // The 16 pixels are the side margins of 8 that placePopup keeps. A paragraph in a reader 300
  // wide thus gets 284, and one in a wide reader gets 380.
  const width = isParagraph ? Math.min(380, containerWidth - 16) : 280
  // This is a wish, not the final height: placePopup lowers it to the room beside the selection. A
  // paragraph in a reader 700 high asks for 420.
  const preferredHeight = { word: 220, sentence: 360, paragraph: Math.round(containerHeight * 0.6) }[kind]
  // The returned place belongs together: clampedX is the middle of the bubble, and whether topPx
  // is its upper or lower edge depends on the transform. The section must take maxHeight from
  // here, or a long translation would grow past the room that was measured.
  const place = placePopup(
    bubble,
    { width, maxHeight: preferredHeight },
    { width: containerWidth, height: containerHeight },
  )
  // A text of 100 characters gives 4 lines. The skeleton is limited below, so a paragraph of 400
  // characters gives 14 but shows 10, and an empty text still shows one.
  const lines = Math.ceil(text.length / SKELETON_LINE_LENGTH)

  // The heading shows the source text in every state. The foot with the save button needs a result
  // and the end of loading, so a result still held during a new request cannot be saved.
  return (
    <SelectionPopup style={{ width, left: place.clampedX, top: place.topPx, transform: place.transform }}>
      <section
        aria-label={t('actionBar.translate')}
        // The reader holds back the wheel everywhere else, so that the page never scrolls under the book.
        data-wheel-passthrough
        onWheel={(event) => event.stopPropagation()}
        style={{ maxHeight: place.maxHeight }}
        className={cn(
          'flex flex-col rounded-bar bg-popover text-popover-foreground shadow-menu transition-[opacity,scale] ease-out starting:opacity-0',
          isParagraph ? 'duration-200 starting:scale-90' : 'duration-150 starting:scale-95',
        )}
      >
        <div className={cn('flex items-start gap-1 py-1.5 pr-1.5 pl-3.5', isParagraph && 'border-line border-b')}>
          <p
            // The language gives the passage the right quotes and dashes, whatever language the interface speaks.
            lang={/\p{Script=Han}/u.test(text) ? 'zh-CN' : 'en'}
            dir="auto"
            className={cn(
              'min-w-0 flex-1 pt-1.25 font-sans text-ink-3 text-small',
              isParagraph ? 'line-clamp-2' : 'truncate',
            )}
          >
            {isParagraph ? text : shortened(text, HEADING_LENGTH)}
          </p>
          <IconButton size="sm" label={t('page:tabs.close')} onClick={props.onClose}>
            <X />
          </IconButton>
        </div>
        <div
          aria-live="polite"
          aria-busy={loading}
          className={cn(
            'min-h-0 flex-auto overflow-y-auto overscroll-contain px-3.5 pb-2.5',
            isParagraph && 'pt-2.5',
            focusRingInside,
          )}
        >
          {loading && (
            <TranslationSkeleton
              lines={isParagraph ? Math.min(Math.max(lines, 4), 10) : Math.min(Math.max(lines, 1), 8)}
            />
          )}
          <TranslationResult
            result={result}
            loading={loading}
            error={error}
            onRetry={props.onRetry}
            large={isParagraph}
          />
        </div>
        {result && !loading && (
          <div className="flex justify-end border-line border-t px-1.5 py-1.25">
            <SaveExcerptControl savedId={savedId} onSave={props.onSave} />
          </div>
        )}
      </section>
    </SelectionPopup>
  )
}
