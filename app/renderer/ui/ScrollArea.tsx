// A scrolling region whose bar lies over the content and shows while it is used.

import { ScrollArea as Base } from '@base-ui/react/scroll-area'
import type { ComponentProps } from 'react'
import { focusRingInside, type Styled } from './classes.ts'
import { cn } from './cn.ts'

export function ScrollArea({
  viewport = {},
  className,
  children,
  ...props
}: Styled<ComponentProps<typeof Base.Root>> & {
  /** The props of the element that scrolls. */
  viewport?: Styled<ComponentProps<typeof Base.Viewport>>
}) {
  return (
    <Base.Root className={cn('relative', className)} {...props}>
      <Base.Viewport {...viewport} className={cn('size-full overscroll-contain', focusRingInside, viewport.className)}>
        {/* Tells the bar when the content grows. Its own width would keep long lines from being cut. */}
        <Base.Content style={{ minWidth: 0 }}>{children}</Base.Content>
      </Base.Viewport>
      <ScrollBar />
      <Base.Corner />
    </Base.Root>
  )
}

export function ScrollBar({
  orientation = 'vertical',
  className,
  ...props
}: Styled<ComponentProps<typeof Base.Scrollbar>>) {
  return (
    <Base.Scrollbar
      orientation={orientation}
      className={cn(
        'z-sticky flex touch-none select-none p-0.5 opacity-0 transition-opacity duration-120 data-hovering:opacity-100 data-scrolling:opacity-100',
        orientation === 'vertical' ? 'w-2.5' : 'h-2.5 flex-col',
        className,
      )}
      {...props}
    >
      <Base.Thumb className="flex-1 rounded-full bg-line-2" />
    </Base.Scrollbar>
  )
}
