// Something that is on or off and changes at once.

import { Switch as Base } from '@base-ui/react/switch'
import type { ComponentProps } from 'react'
import { focusRing, type Styled } from './classes.ts'
import { cn } from './cn.ts'

export function Switch({ className, ...props }: Styled<ComponentProps<typeof Base.Root>>) {
  // The sizes depend on each other. The track is 32 px wide with 2 px of padding, the thumb 14 px,
  // and checked it moves by 14 px: 2 + 14 + 14 = 30, which leaves the same 2 px at the right.
  // Change one and the others must follow.
  return (
    <Base.Root
      className={cn(
        'inline-flex h-4.5 w-8 shrink-0 rounded-full bg-edge p-0.5 transition-colors duration-120 not-data-disabled:hover:bg-ink-3 data-disabled:bg-line-2 not-data-disabled:data-checked:bg-primary not-data-disabled:data-checked:hover:bg-accent-hover',
        focusRing,
        className,
      )}
      {...props}
    >
      <Base.Thumb className="size-3.5 rounded-full bg-background transition-transform duration-120 ease-out data-checked:translate-x-3.5 motion-reduce:transition-none" />
    </Base.Root>
  )
}
