// The quiet lines of a turn: one for each thing that the assistant did, some with more to unfold.

import { ChevronRight, type LucideIcon, Terminal, TriangleAlert, Wrench } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { cn, focusRing, Truncate } from '../../ui/index.ts'
import type { BlockOf } from '../chatBlocks.ts'
import { toolStep } from '../toolSteps.ts'

interface StepProps {
  icon: LucideIcon
  label: string
  status?: 'running' | 'done' | 'error' | undefined
}

/** The most characters of the targets that fit into a tooltip. */
const TARGET_MAX = 300

/**
 * The error colour depends on `data-status`, so an element with these classes has to set that
 * attribute too.
 */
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

/**
 * The detail is mounted only while the step is open, so its ref callback scrolls it into view at
 * each opening.
 */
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
        <span className={cn('truncate', status === 'running' && 'shimmer')}>{label}</span>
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

/**
 * A step with error text can be unfolded to read it, and any other step is a plain line.
 */
export function ToolStep({ block: { tool, args, status, error } }: { block: BlockOf<'tool'> }) {
  const { t } = useTranslation('agent')
  const { label: name, target } = toolStep(tool, args)
  // A successful step shows the bare name. The other states wrap it in a translated phrase.
  const text = status === 'ok' ? name : t(status === 'running' ? 'toolRunning' : 'toolFailed', { label: name })
  // `filter` drops an empty target, so no separator is left hanging after the name.
  const label = [text, shortened(target, TARGET_MAX)].filter(Boolean).join(' · ')
  // The tool is checked before the status, so a failed bash step keeps its terminal icon and shows
  // the failure by colour and text.
  const icon = tool === 'bash' ? Terminal : status === 'error' ? TriangleAlert : Wrench
  // The step components know "done" where the block says "ok". The other states have the same
  // names in both.
  const tone = status === 'ok' ? 'done' : status
  // The error text decides here, not the status, so a failed step without text has nothing to
  // unfold.
  if (error) return <ExpandableStep icon={icon} label={label} status={tone} detail={error} />
  return <StepLine icon={icon} label={label} status={tone} />
}

/** Details that unfold at the end of the chat would otherwise open below the visible part. */
function bringIntoView(element: Element | null): void {
  // React also calls a ref with null when the element goes away, hence the optional call. As a
  // module-level function it keeps its identity, so redrawing an open step does not scroll again.
  element?.scrollIntoView({ block: 'nearest' })
}
