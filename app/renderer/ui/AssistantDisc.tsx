// The assistant's face. The rings in the water tell its state: slow when idle, quick when working,
// still when it waits for the user. Decoration only: the button around it has the label.

import { ChevronDown } from 'lucide-react'
import { Fragment } from 'react'
import { cn } from './cn.ts'

export type AssistantState = 'idle' | 'working' | 'waiting'

const pace = {
  // The rings stop after a while, and move again under the pointer: moving for ever, they took a tenth of a core.
  idle: 'animate-[ripple_3.2s_ease-in-out_3_alternate_forwards] in-[button:hover]:[animation-iteration-count:infinite]',
  working: 'animate-[ripple_0.7s_ease-in-out_infinite_alternate]',
  waiting: '',
}

export function AssistantDisc({
  state = 'idle',
  open = false,
  className,
}: {
  state?: AssistantState
  /** The assistant's panel is open: shows an arrow that closes it. */
  open?: boolean
  className?: string
}) {
  // Each ring is a picture of its own, which the browser can move without painting it again.
  const ring = cn('absolute inset-0 size-full origin-[50%_65.4%]', pace[state])
  return (
    <span aria-hidden="true" className={cn('relative block size-13 rounded-full bg-disc text-paper', className)}>
      {open ? (
        <ChevronDown className="absolute inset-0 m-auto size-[46%]" />
      ) : (
        <Fragment key={state}>
          <svg
            aria-hidden="true"
            viewBox="0 0 52 52"
            fill="none"
            stroke="currentColor"
            strokeWidth="1.4"
            className={ring}
          >
            <ellipse cx="26" cy="34" rx="8.5" ry="3.4" strokeOpacity="0.75" />
          </svg>
          <svg
            aria-hidden="true"
            viewBox="0 0 52 52"
            fill="none"
            stroke="currentColor"
            strokeWidth="1.4"
            className={ring}
          >
            <ellipse cx="26" cy="34" rx="16" ry="6.6" strokeOpacity="0.38" />
          </svg>
          <svg aria-hidden="true" viewBox="0 0 52 52" className="absolute inset-0 size-full">
            <path
              d="M26 34.5c-.9-4-4.6-6.6-4.6-11.2 0-4.3 2.3-8.3 4.6-12.3 2.3 4 4.6 8 4.6 12.3 0 4.6-3.7 7.2-4.6 11.2z"
              fill="currentColor"
            />
            <circle cx="26" cy="22.6" r="1.6" className="fill-disc" />
            <path d="M26 23.5v9.5" className="stroke-disc" strokeWidth="1.1" />
          </svg>
        </Fragment>
      )}
    </span>
  )
}
