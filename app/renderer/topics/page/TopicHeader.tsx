// The strip above a topic's panes: the way back to the topics, to the topic's own page, and out of focus mode.

import { Minimize2 } from 'lucide-react'
import type { ShellActions } from '../../documents/shellProps.ts'
import { useTranslation } from '../../i18n/index.ts'
import { IconButton, ScreenHeader, Truncate } from '../../ui/index.ts'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'

interface TopicHeaderProps {
  title: string
  actions: ShellActions
  onOpenTopicsRoot(): void
}

export function TopicHeader({ title, actions, onOpenTopicsRoot }: TopicHeaderProps) {
  const { t } = useTranslation('topics')
  const { focus, openNote } = actions
  return (
    <ScreenHeader className="border-line border-b">
      <PageBreadcrumb
        label={t('header.navLabel')}
        items={[
          { label: t('header.topics'), onClick: onOpenTopicsRoot },
          { label: title, isTitle: true },
        ]}
        // The strips hide the topic's own tab, so this is the pointer's way to it.
        onCurrentClick={focus?.onExit ?? openNote}
        suffix={
          focus && (
            <>
              <span className="text-ink-4">/</span>
              <Truncate text={focus.title} className="font-serif text-topic" />
              <IconButton
                size="sm"
                label={t('header.exitFocus')}
                hint={t('header.exitFocusEsc')}
                onClick={focus.onExit}
              >
                <Minimize2 />
              </IconButton>
              <span className="shrink-0 text-ink-3 text-small">{t('header.escToExit')}</span>
            </>
          )
        }
      />
    </ScreenHeader>
  )
}
