// The quiet lines of a turn: one for each thing that the assistant did, some with more to unfold.

import { ChevronRight, type LucideIcon, Terminal, TriangleAlert, Wrench } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, focusRing, Truncate } from '../../ui/index.ts'
import { toolLabel } from '../agentStatus.ts'
import type { BlockOf } from '../chatBlocks.ts'
import { toolTarget } from './turns.ts'

interface StepProps {
  icon: LucideIcon
  label: string
  status?: 'running' | 'done' | 'error' | undefined
}

const line =
  'flex h-5 min-w-0 items-center gap-2 text-ink-3 text-small data-[status=error]:text-danger [&>svg]:size-3.5'

export function StepLine({ icon: Icon, label, status }: StepProps) {
  return (
    <p data-status={status} className={line}>
      <Icon />
      <Truncate text={label} className={cn(status === 'running' && 'shimmer')} />
    </p>
  )
}

export function ExpandableStep({ icon: Icon, label, status, detail }: StepProps & { detail: string }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        data-status={status}
        onClick={() => setIsOpen(!isOpen)}
        className={cn(
          line,
          'max-w-full cursor-default rounded-badge transition-colors duration-120 hover:text-ink data-[status=error]:hover:text-danger-press',
          focusRing,
        )}
      >
        <Icon />
        <span className="truncate">{label}</span>
        <ChevronRight className={cn('-ml-0.5 transition-[rotate] duration-120', isOpen && 'rotate-90')} />
      </button>
      {isOpen && (
        <p
          ref={bringIntoView}
          className="wrap-anywhere mt-1.5 ml-1.5 max-h-72 scroll-my-4 overflow-y-auto whitespace-pre-wrap border-line border-l-2 pl-3.5 text-ink-3 text-small leading-5"
        >
          {detail}
        </p>
      )}
    </div>
  )
}

export function ToolStep({ block: { tool, args, status, error } }: { block: BlockOf<'tool'> }) {
  const { t } = useTranslation('agent')
  const name = toolLabel(tool)
  const text = status === 'ok' ? name : t(status === 'running' ? 'toolRunning' : 'toolFailed', { label: name })
  const label = [text, toolTarget(args)].filter(Boolean).join(' · ')
  const icon = tool === 'bash' ? Terminal : status === 'error' ? TriangleAlert : Wrench
  if (status === 'error' && error) return <ExpandableStep icon={icon} label={label} status="error" detail={error} />
  return <StepLine icon={icon} label={label} status={status === 'ok' ? 'done' : status} />
}

/** What unfolds at the end of the chat would otherwise do so below the edge. */
function bringIntoView(element: Element | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
