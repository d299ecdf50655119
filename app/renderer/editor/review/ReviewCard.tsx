// The note of one change: what the assistant did, with keep and undo. Where there is no room for it, a dot opens it.

import { Check, Minus, PencilLine, Plus, X } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, focusRing, Hint, IconButton, Popover, PopoverContent, PopoverTrigger } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import type { ReviewChange } from '../../wiki/review/blockChanges.ts'
import { type ChangeGist, gistOfChange } from './changeGist.ts'
import './review.css'

export interface ReviewCardProps {
  change: ReviewChange
  busy: boolean
  active: boolean
  /**
   * Works as a toggle: ReviewBody clears the highlight when this change already has it. A caller
   * that wants a certain state has to compare with `active` first.
   */
  onActivate(): void
  onAccept(): void
  onRevert(): void
}

/**
 * Looked up by the change's kind without a fallback. A new kind needs an icon here and also a
 * `review.note` text, whose key is built from the kind.
 */
const KIND_ICONS = { added: Plus, removed: Minus, rewritten: PencilLine }

/**
 * Holds no state of its own: ReviewBody decides what is active, both for a card beside its row and
 * for one inside a dot's popup. Keep and undo stand next to the large button, not in it, so that
 * clicking them doesn't toggle the highlight too.
 */
export function ReviewCard({ change, busy, active, onActivate, onAccept, onRevert }: ReviewCardProps) {
  const { t } = useTranslation('editor')
  // Worked out again only for another change object, not when `busy` or `active` flips.
  const gist = useMemo(() => gistOfChange(change), [change])
  const KindIcon = KIND_ICONS[change.kind]
  return (
    <div
      data-review-card={change.id}
      className={cn(
        'rounded-menu border bg-paper pt-0.5 pr-1 pb-2 pl-2.5 font-sans text-small transition-[border-color,box-shadow] duration-120',
        active ? 'border-accent-line ring-3 ring-review-soft' : 'border-line hover:border-line-2',
      )}
    >
      <div className="flex items-center text-ink-3">
        <KindIcon size={14} strokeWidth={1.6} className="mr-1.5 shrink-0" />
        <span className="flex-1 truncate">{t(`review.note.${change.kind}`)}</span>
        <IconButton size="sm" label={t('review.keep')} disabled={busy} onMouseDown={keepFocus} onClick={onAccept}>
          <Check />
        </IconButton>
        <IconButton size="sm" label={t('review.undo')} disabled={busy} onMouseDown={keepFocus} onClick={onRevert}>
          <X />
        </IconButton>
      </div>
      <button
        type="button"
        aria-pressed={active}
        className={cn('block min-h-4.5 w-full rounded-badge pr-1.5 text-left text-ink-2', focusRing)}
        onMouseDown={keepFocus}
        onClick={onActivate}
      >
        <span className="wrap-anywhere line-clamp-2">
          <GistText gist={gist} />
        </span>
      </button>
    </div>
  )
}

function GistText({ gist }: { gist: ChangeGist | null }) {
  const { t } = useTranslation('editor')
  // An empty side counts as a missing one. With 'sea' removed and 'lake' added, the note reads
  // 'sea → lake'; with only one of them, a sentence quotes it.
  if (gist?.removed && gist.added) {
    return (
      <>
        <span className="review-del">{gist.removed}</span>
        {' → '}
        <span className="review-ins">{gist.added}</span>
      </>
    )
  }
  if (gist?.removed) return t('review.gist.removed', { text: gist.removed })
  // Blanks, a rule or a formula leave no words to quote.
  return gist?.added ? t('review.gist.added', { text: gist.added }) : t('review.formatUpdated')
}

interface ReviewDotProps extends ReviewCardProps {
  label: string
  open: boolean
  /**
   * ReviewBody keeps a single open id, and a closing dot clears it only if it is still its own. A
   * late close therefore can't shut a dot opened since.
   */
  onOpenChange(open: boolean): void
}

/** Opening the card highlights its change, and closing it ends that. */
export function ReviewDot({ label, open, onOpenChange, ...card }: ReviewDotProps) {
  function setOpen(isOpen: boolean): void {
    onOpenChange(isOpen)
    // Toggles only on a difference. Opening a card that is already active would otherwise end its
    // highlight, and closing one that isn't active would start it.
    if (isOpen !== card.active) card.onActivate()
  }
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <Hint text={label}>
        <PopoverTrigger
          aria-label={label}
          className={cn(
            'grid size-7 place-items-center rounded-full transition-colors duration-120 hover:bg-hover active:bg-press aria-expanded:bg-review-soft',
            focusRing,
          )}
          onMouseDown={keepFocus}
        >
          <span className="size-2 rounded-full bg-review" />
        </PopoverTrigger>
      </Hint>
      <PopoverContent
        side="left"
        aria-label={label}
        className="w-66 overflow-visible p-0 *:border-transparent *:ring-0"
        // A click leaves the caret in the text.
        initialFocus={(openedBy) => openedBy === 'keyboard'}
        finalFocus={(closedBy) => closedBy === 'keyboard'}
      >
        <ReviewCard {...card} />
      </PopoverContent>
    </Popover>
  )
}
