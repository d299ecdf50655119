// One choice out of a few that are all in sight.

import { Radio } from '@base-ui/react/radio'
import { RadioGroup as Base } from '@base-ui/react/radio-group'
import type { ComponentProps } from 'react'
import { focusRing, type Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Stacks the items in a column and leaves the choice to the Base UI group, which tells each item
 * whether its value is the chosen one.
 */
export function RadioGroup({ className, ...props }: Styled<ComponentProps<typeof Base>>) {
  return <Base className={cn('flex flex-col gap-2', className)} {...props} />
}

/**
 * The `after:` layer reaches about 8 px past the 16 px circle on each side and belongs to the same
 * element, so a press just beside the circle counts too. Hover and checked colours apply only
 * while the item is enabled, which keeps a disabled choice grey.
 */
export function RadioItem({ className, ...props }: Styled<ComponentProps<typeof Radio.Root>>) {
  return (
    <Radio.Root
      className={cn(
        'relative grid size-4 shrink-0 place-items-center rounded-full border border-edge bg-background transition-colors duration-120 after:absolute after:-inset-2 not-data-disabled:hover:border-ink-2 not-data-disabled:active:bg-press data-disabled:border-line-2 data-disabled:bg-hover not-data-disabled:data-checked:border-primary not-data-disabled:data-checked:bg-primary',
        focusRing,
        className,
      )}
      {...props}
    >
      <Radio.Indicator className="size-1.5 rounded-full bg-background data-disabled:bg-ink-4" />
    </Radio.Root>
  )
}
