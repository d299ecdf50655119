// The bar above a text: its source and topics at the left, the reading tools at the right.

import { ALargeSmall, Maximize2, Minimize2 } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, IconButton } from '../../ui/index.ts'

export function DocHeadBar({ left, tools, className }: { left: ReactNode; tools: ReactNode; className?: string }) {
  const { t } = useTranslation('reader')
  return (
    <header
      data-reader-doc-head
      className={cn('flex min-h-11 shrink-0 items-center gap-4 border-line border-b px-gutter py-1.5', className)}
    >
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1 text-ink-3 text-small">{left}</div>
      <div
        role="toolbar"
        aria-label={t('docHead.toolbar')}
        onClickCapture={leaveKeysWithText}
        className="-mr-3 flex shrink-0 items-center gap-1"
      >
        {tools}
      </div>
    </header>
  )
}

/**
 * Gives the focus back to the text after a click. The clicked tool would keep it, and get it again from the settings
 * when they close, and the arrow keys and the space bar would no longer scroll.
 */
function leaveKeysWithText(event: MouseEvent): void {
  const text = event.currentTarget.closest('article')?.querySelector<HTMLElement>('[data-page-keys]')
  const isByPointer = event.detail > 0
  if (isByPointer) text?.focus({ preventScroll: true })
}

export function FocusModeButton({ focused, onToggle }: { focused: boolean; onToggle: () => void }) {
  const { t } = useTranslation('reader')
  return (
    <IconButton
      size="sm"
      label={focused ? t('docHead.exitFocus') : t('docHead.focus')}
      hint={focused ? t('docHead.exitFocusWithKey') : undefined}
      pressed={focused}
      onClick={onToggle}
    >
      {focused ? <Minimize2 /> : <Maximize2 />}
    </IconButton>
  )
}

export function DocHeadSettingsButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation('reader')
  return (
    <IconButton size="sm" label={t('docHead.settings')} onClick={onClick}>
      <ALargeSmall />
    </IconButton>
  )
}
