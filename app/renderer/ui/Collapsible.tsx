// Content that folds away under its heading.

import { Collapsible as Base } from '@base-ui/react/collapsible'
import type { ComponentProps } from 'react'
import type { Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Folds content by animating the panel's height between zero and `--collapsible-panel-height`,
 * which Base UI measures. The starting and ending attributes supply the zero, and the hidden
 * overflow clips the content meanwhile.
 */
export const Collapsible = Base.Root
export const CollapsibleTrigger = Base.Trigger

export function CollapsibleContent({ className, ...props }: Styled<ComponentProps<typeof Base.Panel>>) {
  return (
    <Base.Panel
      className={cn(
        'h-(--collapsible-panel-height) overflow-hidden transition-[height] duration-240 ease-out data-ending-style:h-0 data-starting-style:h-0 motion-reduce:transition-none',
        className,
      )}
      {...props}
    />
  )
}
