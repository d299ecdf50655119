// A line between things that belong to different groups.

import { Separator as Base } from '@base-ui/react/separator'
import type { ComponentProps } from 'react'
import type { Styled } from './classes.ts'
import { cn } from './cn.ts'

export function Separator({ orientation = 'horizontal', className, ...props }: Styled<ComponentProps<typeof Base>>) {
  // The thickness hangs on the `data-orientation` that Base UI writes. A vertical line gets its
  // length from `self-stretch`, so it needs a flex or grid parent; a horizontal one fills the
  // width.
  return (
    <Base
      orientation={orientation}
      className={cn(
        'shrink-0 bg-border data-[orientation=horizontal]:h-px data-[orientation=vertical]:w-px data-[orientation=horizontal]:w-full data-[orientation=vertical]:self-stretch',
        className,
      )}
      {...props}
    />
  )
}
