// A checkbox: ticked, empty, or with a dash for "some of them". It is a native input, since long tables draw one in
// each row.

import { Check, Minus } from 'lucide-react'
import type { ChangeEvent, ComponentProps } from 'react'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'

export interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type' | 'ref'> {
  indeterminate?: boolean
  onCheckedChange?: (checked: boolean, event: ChangeEvent<HTMLInputElement>) => void
}

const mark = 'pointer-events-none absolute size-3 stroke-3 text-paper peer-disabled:text-ink-4'
// The marks are created once, so that React skips them when a row is drawn again.
const marks = (
  <>
    <Check className={cn(mark, 'hidden peer-checked:not-peer-indeterminate:block')} />
    <Minus className={cn(mark, 'hidden peer-indeterminate:block')} />
  </>
)

export function Checkbox({ indeterminate = false, onCheckedChange, onChange, className, ...props }: CheckboxProps) {
  return (
    <span className={cn('relative inline-grid size-4 shrink-0 place-items-center', className)}>
      <input
        type="checkbox"
        ref={(input) => {
          if (input) input.indeterminate = indeterminate
        }}
        onChange={(event) => {
          onChange?.(event)
          onCheckedChange?.(event.target.checked, event)
        }}
        className={cn(
          'peer size-4 appearance-none rounded-badge border border-edge bg-paper transition-colors duration-120 after:absolute after:-inset-2 enabled:active:bg-press enabled:hover:border-ink-2 disabled:border-line-2 disabled:bg-hover',
          'enabled:checked:border-accent enabled:checked:bg-accent enabled:indeterminate:border-accent enabled:indeterminate:bg-accent enabled:checked:hover:border-accent-hover enabled:checked:hover:bg-accent-hover enabled:indeterminate:hover:bg-accent-hover',
          focusRing,
        )}
        {...props}
      />
      {marks}
    </span>
  )
}
