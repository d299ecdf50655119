// A progress bar. `value` is null when the progress is unknown.

import { Progress as Base } from '@base-ui/react/progress'
import type { ComponentProps } from 'react'
import type { Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Draws a bar from the `value` given to the root, which the parts inside read through context. The
 * root adds the track itself after its children, so callers pass only a label and a value. The
 * track takes the full width and therefore wraps onto a line of its own below them.
 */
export function Progress({ className, children, ...props }: Styled<ComponentProps<typeof Base.Root>>) {
  return (
    <Base.Root className={cn('flex w-full flex-wrap gap-x-3 gap-y-1.5', className)} {...props}>
      {children}
      <ProgressTrack>
        <ProgressIndicator />
      </ProgressTrack>
    </Base.Root>
  )
}

export function ProgressTrack({ className, ...props }: Styled<ComponentProps<typeof Base.Track>>) {
  return <Base.Track className={cn('h-1 w-full overflow-hidden rounded-full bg-press', className)} {...props} />
}

/**
 * Base UI sets the width from the value, so 30 out of 100 fills 30%. With a null value the bar is
 * indeterminate and pulses at two fifths of the track.
 */
export function ProgressIndicator({ className, ...props }: Styled<ComponentProps<typeof Base.Indicator>>) {
  return (
    <Base.Indicator
      className={cn(
        'h-full bg-primary transition-[width] duration-240 ease-out data-indeterminate:w-2/5 data-indeterminate:animate-pulse motion-reduce:transition-none',
        className,
      )}
      {...props}
    />
  )
}

export function ProgressLabel({ className, ...props }: Styled<ComponentProps<typeof Base.Label>>) {
  return <Base.Label className={cn('text-foreground text-ui', className)} {...props} />
}

export function ProgressValue({ className, ...props }: Styled<ComponentProps<typeof Base.Value>>) {
  return <Base.Value className={cn('ml-auto text-ink-3 text-small tabular-nums', className)} {...props} />
}
