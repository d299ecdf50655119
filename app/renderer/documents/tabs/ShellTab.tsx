// One tab of a strip. It is activated by the press, not the release, so that a drag always moves the tab in view.

import { Pin, X } from 'lucide-react'
import type { PointerEvent, ReactNode, SyntheticEvent } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { ContextMenu, ContextMenuContent, ContextMenuTrigger, cn, focusRing, Hint, IconButton } from '../../ui/index.ts'
import type { PageTab } from '../../wiki/tabs/tabsState.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'

export interface TabLabel {
  title: string
  tooltip: string
  /** The page whose review state the tab shows, when that is not the tab's rel. */
  reviewRel?: string | undefined
}

interface ShellTabProps {
  tab: PageTab
  label: TabLabel
  isActive: boolean
  /** True for the one tab of its strip at which the Tab key stops. */
  isTabStop: boolean
  isDragged: boolean
  /** The pixels by which the tab is away from its place; null while no tab is dragged. */
  shift: number | null
  menuItems: ReactNode
  onActivate(): void
  onClose(): void
  onDragStart(event: PointerEvent<HTMLElement>): void
}

/** A short line in the gap before the tab, between two tabs that have no background of their own. */
const SEPARATOR =
  'before:absolute before:-left-px before:h-3.5 before:w-px before:bg-line-2 first:before:hidden hover:before:hidden [:hover+&]:before:hidden [[data-raised]+&]:before:hidden'

const keepFromTab = (event: SyntheticEvent) => event.stopPropagation()

export function ShellTab(props: ShellTabProps) {
  const { tab, label, isActive, isTabStop, isDragged, shift, menuItems, onActivate, onClose, onDragStart } = props
  const { t } = useTranslation('page')
  const awaitsReview = useWikiIndexStore(({ reviewStates }) => reviewStates.get(label.reviewRel ?? tab.rel) === 'dirty')
  const isRaised = isActive || isDragged

  return (
    <ContextMenu>
      <ContextMenuTrigger
        data-tab-id={tab.id}
        data-raised={isRaised || undefined}
        onPointerDown={tab.main ? undefined : onDragStart}
        onMouseDown={(event) => {
          // The keyboard goes to the tab's content, not to the tab: the arrow keys should turn a book's pages next.
          event.preventDefault()
          onActivate()
        }}
        style={shift ? { translate: shift } : undefined}
        className={cn(
          'group relative flex h-7.5 min-w-0 touch-none select-none items-center gap-1 rounded-t-menu pl-2.5 text-small',
          tab.main ? 'max-w-40' : 'max-w-60',
          tab.pinned ? 'pr-2.5' : 'pr-2',
          isRaised ? 'bg-paper' : cn('text-ink-2 hover:bg-press', SEPARATOR),
          isDragged && 'z-sticky shadow-menu',
          shift !== null && !isDragged && 'transition-[translate] duration-150 ease-[ease]',
        )}
      >
        {tab.pinned && !tab.main && <Pin className="size-3 text-ink-3" />}
        {awaitsReview && !tab.main && (
          <span
            role="img"
            aria-label={t('review.pending')}
            title={t('review.pending')}
            className="mr-0.5 size-1.5 shrink-0 rounded-full bg-review"
          />
        )}
        <Hint text={label.tooltip} align="start" sideOffset={12}>
          <div
            id={tab.id}
            role="tab"
            aria-selected={isActive}
            tabIndex={isTabStop ? 0 : -1}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' && event.key !== ' ') return
              event.preventDefault()
              onActivate()
            }}
            className={cn('min-w-0 rounded-badge', focusRing)}
          >
            <span className={cn('block truncate', isActive && 'font-semibold')}>{label.title}</span>
            {/* The label is as wide as in bold, so that activating a tab moves no other. */}
            <span
              aria-hidden="true"
              data-title={label.title}
              className="invisible block h-0 truncate font-semibold before:content-[attr(data-title)]"
            />
          </div>
        </Hint>
        {!tab.pinned && (
          <IconButton
            size="xs"
            label={t('tabs.closeNamed', { title: label.title })}
            hint={t('tabs.close')}
            tabIndex={isTabStop ? 0 : -1}
            onPointerDown={keepFromTab}
            onMouseDown={(event) => {
              event.preventDefault()
              keepFromTab(event)
            }}
            onClick={onClose}
            className={cn('size-4', !isActive && 'opacity-0 focus-visible:opacity-100 group-hover:opacity-100')}
          >
            <X className="size-3" />
          </IconButton>
        )}
      </ContextMenuTrigger>
      <ContextMenuContent>{menuItems}</ContextMenuContent>
    </ContextMenu>
  )
}
