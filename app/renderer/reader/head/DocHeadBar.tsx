// The strip above a text: what it is and where it belongs at the left, the reading tools at the right.

import { ALargeSmall, Maximize2, Minimize2 } from 'lucide-react'
import type { ReactNode } from 'react'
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
      <div role="toolbar" aria-label={t('docHead.toolbar')} className="-mr-3 flex shrink-0 items-center gap-1">
        {tools}
      </div>
    </header>
  )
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
