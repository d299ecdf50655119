// A word about the thing beside it: a format, a state, whether a field is required.

import { mergeProps } from '@base-ui/react/merge-props'
import { useRender } from '@base-ui/react/use-render'
import { cva, type VariantProps } from 'class-variance-authority'
import { cn } from './cn.ts'

/**
 * Puts the colours of one variant on a shared shape and draws them on a span, or on the element
 * given as `render`. The variants are exported, so another element can wear the same classes
 * without the component.
 */
export const badgeVariants = cva(
  'inline-flex h-4.5 w-fit shrink-0 items-center gap-1 whitespace-nowrap rounded-badge px-1.5 text-tiny [&>svg]:size-3 [&>svg]:stroke-[1.6]',
  {
    variants: {
      variant: {
        default: 'bg-accent-soft text-primary',
        secondary: 'bg-secondary text-ink-2',
        outline: 'border border-input text-ink-2',
        ok: 'bg-ok-soft text-ok',
        warn: 'bg-warn-soft text-warn',
        destructive: 'bg-danger-soft text-destructive',
      },
    },
    defaultVariants: { variant: 'default' },
  },
)

export function Badge({
  variant,
  render,
  className,
  ...props
}: useRender.ComponentProps<'span'> & VariantProps<typeof badgeVariants>) {
  const look = cn(badgeVariants({ variant }), className)
  // The class name was taken out of the props above, so it is not added twice. Among the rest,
  // mergeProps chains event handlers and lets other values replace defaults.
  return useRender({ defaultTagName: 'span', render, props: mergeProps<'span'>({ className: look }, props) })
}
