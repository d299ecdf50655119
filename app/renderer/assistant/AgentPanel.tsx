// The assistant as it floats over every screen: the round button, the pill with its current step, and the panel.

import { useEffect, useRef } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { keepSelectionWhileIn } from '../tools/userSelection.ts'
import { AssistantDisc, cn, focusRing, Tooltip, TooltipContent, TooltipTrigger } from '../ui/index.ts'
import { onDemand } from '../widgets/onDemand.tsx'
import { busyStatusText, type Pill, pillOf, useSettledStatus, waitingFor } from './agentStatus.ts'
import { init, prepare } from './conversation.ts'
import { setPanelOpen, useAgentStore } from './useAgentStore.ts'

export interface AgentPanelProps {
  /** Opens the page. Resolves once it is shown, or the user has chosen to stay where they are. */
  onOpenPage: (rel: string) => Promise<void>
}

const PanelFrame = onDemand(async () => (await import('./panel/PanelFrame.tsx')).PanelFrame)

/** The panel's code, with its markdown renderer, is loaded after that of the first screens. */
const PRELOAD_AFTER_MS = 2000
const DOTS = { wait: 'bg-waiting', done: 'bg-ok', error: 'bg-danger' }

export function AgentPanel({ onOpenPage }: AgentPanelProps) {
  const { t } = useTranslation('agent')
  const open = useAgentStore((state) => state.panelOpen)
  const busy = useAgentStore((state) => state.busy)
  const outcome = useAgentStore((state) => state.outcome)
  const waiting = useAgentStore((state) => waitingFor(state.blocks))
  const status = useSettledStatus(useAgentStore((state) => (state.busy ? busyStatusText(state.blocks) : '')))
  const disc = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    void init()
    // If loading fails, opening the panel tries again.
    const timer = setTimeout(() => PanelFrame.preload().catch(() => {}), PRELOAD_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])

  useEffect(() => {
    if (open) prepare()
  }, [open])

  useEffect(() => keepSelectionWhileIn('[data-assistant-panel], [data-assistant-disc]'), [])

  function close(): void {
    setPanelOpen(false)
    disc.current?.focus()
  }

  const pill = open ? null : pillOf({ waiting, busy, status, outcome })
  const discState = waiting ? 'waiting' : busy ? 'working' : 'idle'
  return (
    <>
      {open && <PanelFrame discState={discState} onOpenPage={onOpenPage} onClose={close} />}
      {/* While a screen has controls floating at its bottom, the pill stands above the disc rather than beside it. */}
      <div
        aria-live="polite"
        className="fixed right-21.5 bottom-8.5 z-assistant flex [body:has([data-bottom-bar])_&]:right-6 [body:has([data-bottom-bar])_&]:bottom-21.5 [body:has([data-bottom-bar])_&]:max-w-48"
      >
        {pill && <StatusPill pill={pill} />}
      </div>
      <Tooltip disabled={open || pill !== null}>
        <TooltipTrigger
          ref={disc}
          data-assistant-disc
          aria-label={t(open ? 'orbClose' : 'orbOpen')}
          aria-expanded={open}
          onClick={() => setPanelOpen(!open)}
          className={cn(
            'fixed right-6 bottom-6 z-assistant cursor-default rounded-full shadow-disc transition-[scale] duration-120 ease-out hover:scale-104 active:scale-97',
            focusRing,
          )}
        >
          <AssistantDisc open={open} state={discState} />
        </TooltipTrigger>
        <TooltipContent side="left">{t('orbTip')}</TooltipContent>
      </Tooltip>
    </>
  )
}

function StatusPill({ pill: { tone, text } }: { pill: Pill }) {
  return (
    <button
      type="button"
      data-tone={tone}
      onClick={() => setPanelOpen(true)}
      className={cn(
        'flex h-8 min-w-0 max-w-70 cursor-default items-center gap-2 rounded-full bg-paper px-3.5 text-small shadow-menu transition-[opacity,translate,background-color] duration-150 ease-out starting:translate-x-1 starting:opacity-0 hover:bg-wash active:bg-hover',
        focusRing,
      )}
    >
      {tone !== 'busy' && <span className={cn('size-1.5 shrink-0 rounded-full', DOTS[tone])} />}
      <span className={cn('truncate', tone === 'busy' && 'shimmer')}>{text}</span>
    </button>
  )
}
