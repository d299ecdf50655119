// A switch beside its label and a description of what it turns on.

import { type ComponentProps, type ReactNode, useId } from 'react'
import { cn } from './cn.ts'
import { Switch } from './Switch.tsx'

export interface SwitchFieldProps extends ComponentProps<typeof Switch> {
  label: ReactNode
  description: ReactNode
}

/**
 * `className` styles the wrapper around the whole field, while the remaining props, such as
 * `checked` and `onCheckedChange`, go to the switch.
 */
export function SwitchField({ label, description, className, ...props }: SwitchFieldProps) {
  // Unique for each instance, so that several fields on one screen keep their labels and
  // descriptions apart.
  const id = useId()
  const noteId = `${id}-note`
  return (
    <div className={cn('flex items-start justify-between gap-6', className)}>
      <div>
        <label htmlFor={id}>{label}</label>
        <p id={noteId} className="text-ink-3 text-small">
          {description}
        </p>
      </div>
      <Switch id={id} aria-describedby={noteId} className="mt-0.5" {...props} />
    </div>
  )
}
