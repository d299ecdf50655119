// The button in all its variants. Use one filled button a screen, and red only where a click deletes something.

import { Button as BaseButton } from '@base-ui/react/button'
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps } from 'react'
import { focusRing, type Styled } from './classes.ts'
import { cn } from './cn.ts'
import { Spinner } from './Spinner.tsx'

/**
 * Turns variant and size into classes, which Button puts on Base UI's button together with its
 * disabled and busy state. The classes read that state from the attributes `data-disabled` and
 * `aria-busy`. A busy button has both, so the `not-aria-busy` conditions keep the grey look for
 * buttons that are only disabled. An icon gets its size here unless its own class contains
 * `size-`.
 */
export const buttonVariants = cva(
  `inline-flex shrink-0 cursor-default select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-control border border-transparent transition-colors duration-120 [&>svg]:shrink-0 [&>svg]:stroke-[1.6] [&>svg:not([class*=size-])]:size-4 data-disabled:not-aria-busy:text-ink-4 ${focusRing}`,
  {
    variants: {
      variant: {
        default:
          'bg-primary font-semibold text-primary-foreground not-data-disabled:hover:bg-accent-hover not-data-disabled:active:bg-accent-press data-disabled:not-aria-busy:bg-hover aria-busy:bg-primary/80',
        outline:
          'border-input bg-background text-foreground not-data-disabled:hover:bg-hover not-data-disabled:active:bg-press aria-expanded:bg-hover data-disabled:not-aria-busy:border-line aria-busy:text-ink-2',
        secondary:
          'bg-secondary text-secondary-foreground not-data-disabled:hover:bg-press not-data-disabled:active:bg-line-2 aria-expanded:bg-press aria-busy:text-ink-2',
        ghost:
          'text-ink-2 not-data-disabled:hover:bg-hover not-data-disabled:hover:text-foreground not-data-disabled:active:bg-press aria-expanded:bg-hover aria-expanded:text-foreground aria-pressed:bg-accent-soft aria-pressed:text-primary aria-pressed:not-data-disabled:hover:bg-accent-soft aria-pressed:not-data-disabled:hover:text-accent-hover',
        destructive:
          'bg-destructive font-semibold text-primary-foreground not-data-disabled:hover:bg-danger-hover not-data-disabled:active:bg-danger-press data-disabled:not-aria-busy:bg-hover aria-busy:bg-destructive/85',
        'destructive-ghost':
          'text-destructive not-data-disabled:hover:bg-danger-soft not-data-disabled:active:bg-danger-soft not-data-disabled:active:text-danger-press',
        link: 'rounded-badge px-0! text-link underline decoration-accent-line underline-offset-3 not-data-disabled:hover:text-accent-hover not-data-disabled:hover:decoration-current not-data-disabled:active:text-accent-press data-disabled:decoration-transparent',
      },
      size: {
        default: 'h-8 px-3 text-ui',
        sm: 'h-7 px-2.5 text-small',
        lg: 'h-9 px-4 text-ui',
        icon: 'size-8 text-ui',
        'icon-sm': 'size-7 text-small',
        'icon-xs': 'size-5 rounded-badge text-tiny [&>svg:not([class*=size-])]:size-3.5',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
)

/**
 * Leaving out `variant` or `size` gives the default, but null gives no classes for that choice at
 * all.
 */
export type ButtonProps = Styled<ComponentProps<typeof BaseButton>> &
  VariantProps<typeof buttonVariants> & {
    /** The action is under way: a spinner takes the icon's place and clicks do nothing, but the focus stays. */
    busy?: boolean
  }

/**
 * `busy`, `disabled` and `focusableWhenDisabled` are taken out of the props because they are
 * combined below. Left in the spread, the raw values would overwrite the combined ones.
 */
export function Button({
  variant,
  size,
  busy = false,
  disabled = false,
  focusableWhenDisabled = false,
  className,
  children,
  ...props
}: ButtonProps) {
  // With `busy` alone, `disabled` and `focusableWhenDisabled` both become true: clicks are
  // ignored, yet the button keeps the focus, which a natively disabled one would lose. With
  // `disabled` alone, `aria-busy` is undefined and the attribute is left out. While busy, icons
  // that are direct children are hidden unless they carry `data-spinner`; an icon wrapped in
  // another element stays visible.
  return (
    <BaseButton
      disabled={disabled || busy}
      focusableWhenDisabled={focusableWhenDisabled || busy}
      aria-busy={busy || undefined}
      className={cn(buttonVariants({ variant, size }), busy && '[&>svg:not([data-spinner])]:hidden', className)}
      {...props}
    >
      {busy && <Spinner />}
      {children}
    </BaseButton>
  )
}
