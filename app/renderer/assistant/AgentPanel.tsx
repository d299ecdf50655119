// The assistant, within reach over every screen.

import { X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { AssistantDisc, EmptyState, focusRing, Hint, IconButton } from '../ui/index.ts'

export interface AgentPanelProps {
  /** Settles once the page is shown, or the reader has chosen to stay. */
  onOpenPage: (rel: string) => Promise<void>
}

export function AgentPanel(_: AgentPanelProps) {
  const { t } = useTranslation(['agent', 'app'])
  const [open, setOpen] = useState(false)
  const label = t(open ? 'orbClose' : 'orbOpen')
  return (
    <>
      {open && (
        <section
          aria-label={t('title')}
          className="fixed right-6 bottom-23 z-assistant flex h-[min(680px,100dvh-124px)] w-102 flex-col rounded-dialog bg-paper shadow-dialog"
        >
          <header className="flex h-12 shrink-0 items-center gap-2.5 border-line border-b pr-2 pl-3.5">
            <AssistantDisc className="size-5.5" />
            <h2 className="flex-1 font-semibold text-title">{t('title')}</h2>
            <IconButton label={t('close')} onClick={() => setOpen(false)}>
              <X />
            </IconButton>
          </header>
          <EmptyState className="flex-1" title={t('app:notYet.title')} description={t('app:notYet.assistant')} />
        </section>
      )}
      <Hint text={open ? label : t('orbTip')} side="left">
        <button
          type="button"
          aria-label={label}
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className={`fixed right-6 bottom-6 z-assistant cursor-default rounded-full shadow-disc ${focusRing}`}
        >
          <AssistantDisc open={open} />
        </button>
      </Hint>
    </>
  )
}
