// A small round label for a topic that something belongs to. It is a button when it has `onClick` or `render`.

import { mergeProps } from '@base-ui/react/merge-props'
import { useRender } from '@base-ui/react/use-render'
import { cva, type VariantProps } from 'class-variance-authority'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'

const chipVariants = cva(
  `inline-flex h-6 min-w-0 max-w-full cursor-default items-center gap-1.5 whitespace-nowrap rounded-full border border-transparent px-2.25 text-small transition-colors duration-120 [&>svg]:shrink-0 ${focusRing}`,
  {
    variants: {
      variant: {
        default: 'bg-hover text-ink-2',
        current: 'bg-inverse text-paper [&>svg]:text-accent-line',
        /** The dashed chip says that nothing is chosen yet. */
        empty: 'border-line-2 border-dashed text-ink-3',
        /** A chip in a table has no fill until the pointer is on the row, and its text is in line with its column. */
        quiet: '-ml-2.5 text-ink-2 group-hover/row:bg-hover group-has-focus-visible/row:bg-hover',
      },
      interactive: { true: '', false: '' },
    },
    compoundVariants: [
      { interactive: true, variant: ['default', 'quiet'], className: 'hover:bg-press active:bg-line-2' },
      { interactive: true, variant: 'empty', className: 'hover:border-edge hover:text-ink active:bg-hover' },
      { interactive: true, variant: 'current', className: 'hover:bg-ink active:bg-ink-2' },
    ],
    defaultVariants: { variant: 'default' },
  },
)

export function Chip({
  variant,
  render,
  className,
  ...props
}: useRender.ComponentProps<'button'> & Pick<VariantProps<typeof chipVariants>, 'variant'>) {
  const interactive = Boolean(render || props.onClick)
  const look = cn(chipVariants({ variant, interactive }), className)
  return useRender({
    defaultTagName: interactive ? 'button' : 'span',
    render,
    props: mergeProps<'button'>({ className: look, ...(interactive && { type: 'button' }) }, props),
  })
}
