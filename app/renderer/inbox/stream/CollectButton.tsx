// The button that saves an item to the library, and the tag that replaces the button afterwards.

import { Bookmark, BookmarkCheck, ChevronDown } from 'lucide-react'
import type { SyntheticEvent } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import {
  Button,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  focusRing,
  Hint,
  IconButton,
} from '../../ui/index.ts'

export interface CollectButtonProps {
  /** "quiet" is for rows, and shows only its icon. */
  variant?: 'solid' | 'quiet'
  className?: string
  /**
   * Also disables the menu's trigger, so that no second save starts from there.
   */
  busy: boolean
  onCollect(): void
  onCollectTo(): void
  /**
   * Called on opening and on closing, so that a parent can hold back its own keys meanwhile, as
   * `FeedItemReader` does.
   */
  onMenuOpenChange?(open: boolean): void
}

/**
 * React passes events up the component tree, so on the wrapper this also stops clicks in a menu
 * that is rendered elsewhere in the page.
 */
const keepInside = (event: SyntheticEvent) => event.stopPropagation()

/**
 * Keeps no state of its own: the caller sets `busy` and swaps the button for `SavedToTag` once the
 * item is saved. `on` gathers the three callbacks.
 */
export function CollectButton({ variant = 'solid', className, busy, ...on }: CollectButtonProps) {
  const { t } = useTranslation('feeds')
  const isQuiet = variant === 'quiet'
  const label = t(busy ? 'collect.collecting' : 'collect.collect')
  // Shared by both variants, so that they behave alike. The arrow function keeps the click event
  // from reaching `onCollect`, and `as const` keeps "sm" a literal type. The right corners are
  // square because the menu's trigger adjoins them.
  const main = { size: 'sm', busy, onClick: () => on.onCollect(), className: 'rounded-r-none' } as const
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: only stops clicks
    <div onClick={keepInside} className={cn('flex shrink-0', className)}>
      {isQuiet ? (
        <IconButton label={label} {...main}>
          <Bookmark />
        </IconButton>
      ) : (
        <Button variant="outline" {...main}>
          <Bookmark className="size-3.5" />
          {label}
        </Button>
      )}
      <DropdownMenu onOpenChange={(open) => on.onMenuOpenChange?.(open)}>
        <DropdownMenuTrigger
          disabled={busy}
          render={
            <IconButton
              size="sm"
              variant={isQuiet ? 'ghost' : 'outline'}
              label={t('collect.collectToMenu')}
              className={cn('rounded-l-none', isQuiet ? 'w-4' : '-ml-px w-6')}
            />
          }
        >
          <ChevronDown className="size-3" />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onClick={() => on.onCollect()}>
            {t('collect.collectToUnsorted')}
            <DropdownMenuShortcut>{t('collect.default')}</DropdownMenuShortcut>
          </DropdownMenuItem>
          <DropdownMenuItem onClick={() => on.onCollectTo()}>{t('collect.collectToTopic')}</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}

/**
 * Shared by the plain tag and the button, so that a tag looks the same at rest whether or not it
 * opens something.
 */
const TAG = 'inline-flex h-6 shrink-0 items-center gap-1 rounded-full bg-hover px-2 text-ink-3 text-small'

/**
 * Without `onOpen` the tag is plain text that can't be focused. `FeedItemReader` leaves it out
 * when there is no book to link to.
 */
export function SavedToTag({ label, onOpen }: { label: string; onOpen?: (() => void) | undefined }) {
  const { t } = useTranslation('feeds')
  const content = (
    <>
      <BookmarkCheck className="size-3.5 stroke-[1.6]" />
      {t('collect.savedTagPrefix')} <span className="text-ink">{label}</span>
    </>
  )
  if (!onOpen) return <span className={TAG}>{content}</span>
  return (
    <Hint text={t('collect.openSource')}>
      <button
        type="button"
        onClick={(event) => {
          // The tag has no wrapper that stops clicks, so it does this itself, or an enclosing
          // element would handle the click as well.
          keepInside(event)
          onOpen()
        }}
        className={cn(TAG, 'cursor-default transition-colors duration-120 hover:bg-press', focusRing)}
      >
        {content}
      </button>
    </Hint>
  )
}
