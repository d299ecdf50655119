// A panel that opens at a place in the text without taking the focus, and changes sides at the window's edge.

import type { ComponentProps } from 'react'
import { cn, Popover, PopoverContent } from '../../ui/index.ts'

/**
 * The place of the panel. `contextElement` is the editor's element: the panel follows when anything around it scrolls.
 */
export interface CaretAnchor {
  getBoundingClientRect(): DOMRect
  contextElement: Element
}

export function CaretPopup({ className, ...props }: ComponentProps<typeof PopoverContent>) {
  return (
    <Popover open>
      <PopoverContent
        initialFocus={false}
        finalFocus={false}
        className={cn('flex max-w-[calc(100vw-16px)] flex-col overflow-hidden p-0', className)}
        {...props}
      />
    </Popover>
  )
}
