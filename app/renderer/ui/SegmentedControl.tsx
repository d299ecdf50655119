// Two to four views of the same thing, one of them shown.

import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import type { ReactNode } from 'react'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'
import { SteadyLabel } from './SteadyLabel.tsx'

export interface SegmentedControlProps<Value extends string> {
  /**
   * Only for screen readers: it becomes the group's `aria-label` and is drawn nowhere.
   */
  label: string
  /**
   * Each `value` serves both as the React key and as the radio's value, so it must be unique
   * within the list.
   */
  options: ReadonlyArray<{ value: Value; label: string; icon?: ReactNode }>
  value: Value
  onValueChange: (value: Value) => void
  disabled?: boolean
  className?: string
}

/**
 * The control keeps no choice of its own. A press only calls `onValueChange`, and the marked
 * segment moves once the caller passes the new `value` back. The cast to `Value` holds because the
 * radios take their values from `options` alone. `SteadyLabel` keeps room for the bold text of a
 * checked segment, so the others do not shift.
 */
export function SegmentedControl<Value extends string>({
  label,
  options,
  value,
  onValueChange,
  disabled,
  className,
}: SegmentedControlProps<Value>) {
  return (
    <RadioGroup
      aria-label={label}
      value={value}
      onValueChange={(next) => onValueChange(next as Value)}
      disabled={disabled}
      className={cn('inline-flex h-7 w-fit rounded-control bg-press p-0.5', className)}
    >
      {options.map((option) => (
        <Radio.Root
          key={option.value}
          value={option.value}
          className={cn(
            'inline-flex cursor-default select-none items-center gap-1.5 rounded-badge px-2.5 text-ink-2 text-small transition-colors duration-120 not-data-disabled:hover:text-ink data-checked:bg-paper data-checked:font-semibold data-checked:text-ink data-disabled:text-ink-4',
            focusRing,
          )}
        >
          {option.icon}
          <SteadyLabel text={option.label} />
        </Radio.Root>
      ))}
    </RadioGroup>
  )
}
