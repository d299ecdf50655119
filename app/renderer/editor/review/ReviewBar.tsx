// The buttons for a whole review: accept all, reject all, and hide or show its notes.

import { ChevronDown } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, cn, Hint } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'

type Handler = (() => void) | undefined

/** A button is shown only with its handler. */
interface ReviewBarProps {
  /**
   * Disables accepting and rejecting; the notes can still be hidden meanwhile.
   */
  busy: boolean
  onAcceptAll?: Handler
  onRevertAll?: Handler
  onCollapse?: Handler
  /** Draws the bar as a strip above the text; otherwise it heads the column of notes. */
  bar?: boolean
}

const STRIP = 'mb-4 flex flex-wrap items-center gap-x-3 rounded-menu bg-wash py-1 pr-1 pl-3 font-sans text-small'

/**
 * In the column of notes, the row of buttons is widened by the same amount as each button's side
 * padding, so that the first button's words start at the column's edge. The strip needs no such
 * shift.
 */
export function ReviewBar({ busy, onAcceptAll, onRevertAll, onCollapse, bar = false }: ReviewBarProps) {
  const { t } = useTranslation('editor')
  return (
    <div className={bar ? STRIP : 'font-sans text-small'}>
      <PendingLabel />
      <div className={cn('flex flex-wrap', !bar && '-mx-1.5 *:px-1.5')}>
        {onAcceptAll && <AcceptAllButton busy={busy} onAcceptAll={onAcceptAll} />}
        {onRevertAll && (
          <Hint text={t('review.revertAllTitle')}>
            <Button variant="ghost" size="sm" disabled={busy} onMouseDown={keepFocus} onClick={() => onRevertAll()}>
              {t('review.revertAll')}
            </Button>
          </Hint>
        )}
        {onCollapse && (
          <Button variant="ghost" size="sm" onMouseDown={keepFocus} onClick={() => onCollapse()}>
            {t('review.collapseNotes')}
          </Button>
        )}
      </div>
    </div>
  )
}

interface CollapsedReviewBarProps {
  /** True while the notes are shown; this bar is hidden then. */
  open: boolean
  /**
   * Can only be called to show the notes, since the bar draws nothing while they are open.
   */
  onToggle(): void
  busy: boolean
  /**
   * Required here, unlike in ReviewBar, so this bar has its accept button whenever it is drawn.
   */
  onAcceptAll(): void
}

export function CollapsedReviewBar({ open, onToggle, busy, onAcceptAll }: CollapsedReviewBarProps) {
  const { t } = useTranslation('editor')
  // This return has to stay behind the hook above, which must run at each render whether the bar
  // is open or not.
  if (open) return null
  return (
    <div className={STRIP}>
      <PendingLabel />
      <div className="flex">
        <AcceptAllButton busy={busy} onAcceptAll={onAcceptAll} />
        <Button variant="ghost" size="sm" onMouseDown={keepFocus} onClick={() => onToggle()}>
          <ChevronDown className="size-3.5" />
          {t('review.expandNotes')}
        </Button>
      </div>
    </div>
  )
}

/**
 * In a strip the label grows into the free width and so pushes the buttons to the far end. Above
 * the notes its parent is no flex box, and growing has no effect.
 */
function PendingLabel() {
  const { t } = useTranslation('editor')
  return (
    <div className="flex h-7 grow items-center gap-2 text-ink-2">
      <span className="size-1.5 shrink-0 rounded-full bg-review" />
      {t('review.dirty')}
    </div>
  )
}

/**
 * Shared by both bars. The handler is wrapped so that it gets no click event as an argument.
 */
function AcceptAllButton({ busy, onAcceptAll }: { busy: boolean; onAcceptAll(): void }) {
  const { t } = useTranslation('editor')
  return (
    <Hint text={t('review.acceptAllTitle')}>
      <Button
        variant="ghost"
        size="sm"
        className="font-semibold text-primary"
        disabled={busy}
        onMouseDown={keepFocus}
        onClick={() => onAcceptAll()}
      >
        {t('review.acceptAll')}
      </Button>
    </Hint>
  )
}
