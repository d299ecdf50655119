// Steps or events in their order. Those up to the current step are drawn as reached.

import { type ComponentProps, createContext, useContext } from 'react'
import { cn } from './cn.ts'

type Orientation = 'vertical' | 'horizontal'

/**
 * The default applies to parts used outside a `Timeline`: they are laid out vertically, and a step
 * above 0 is not reached.
 */
const Place = createContext<{ step: number; orientation: Orientation }>({ step: 0, orientation: 'vertical' })

export interface TimelineProps extends Omit<ComponentProps<'ol'>, 'defaultValue'> {
  /** The current step; without it and `defaultValue` every step counts as reached. */
  value?: number
  /**
   * Only a fallback for `value`. It is not kept as state, so a later change to it moves the
   * current step as well.
   */
  defaultValue?: number
  orientation?: Orientation
}

/**
 * `defaultValue` must stand before `value`, since a default can only refer to parameters already
 * bound. With neither given, both become Infinity: every finite step is reached and none is marked
 * as current.
 */
export function Timeline({
  defaultValue = Infinity,
  value = defaultValue,
  orientation = 'vertical',
  className,
  ...props
}: TimelineProps) {
  return (
    <Place value={{ step: value, orientation }}>
      <ol
        data-orientation={orientation}
        className={cn('flex text-ui', orientation === 'vertical' ? 'flex-col' : 'w-full', className)}
        {...props}
      />
    </Place>
  )
}

/**
 * With a current step of 2, steps 1 and 2 are reached, 2 alone gets `aria-current`, and 3 gets
 * neither. `|| undefined` removes the attribute from later steps: React would write
 * `data-reached="false"`, and the indicator's style asks only whether the attribute is there.
 */
export function TimelineItem({ step, className, ...props }: ComponentProps<'li'> & { step: number }) {
  const place = useContext(Place)
  return (
    <li
      data-reached={step <= place.step || undefined}
      aria-current={step === place.step ? 'step' : undefined}
      className={cn(
        'group/step relative',
        place.orientation === 'vertical' ? 'pb-5 pl-6 last:pb-0' : 'flex-1 pt-6 pr-4',
        className,
      )}
      {...props}
    />
  )
}

export function TimelineHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={className} {...props} />
}

/**
 * `tabular-nums` gives the digits equal widths, so dates under each other line up.
 */
export function TimelineDate({ className, ...props }: ComponentProps<'time'>) {
  return <time className={cn('block text-muted-foreground text-small tabular-nums', className)} {...props} />
}

export function TimelineTitle({ className, ...props }: ComponentProps<'h3'>) {
  return <h3 className={cn('font-semibold text-foreground text-ui', className)} {...props} />
}

export function TimelineContent({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('text-ink-2 text-ui', className)} {...props} />
}

/** The ring beside a step. */
export function TimelineIndicator({ className, ...props }: ComponentProps<'div'>) {
  // Only the orientation is read here. Whether the step is reached comes from the `data-reached`
  // of the surrounding `TimelineItem` through its `group/step` class, so the ring must be inside
  // an item, which also is what it is positioned against.
  const { orientation } = useContext(Place)
  return (
    <div
      aria-hidden="true"
      className={cn(
        'absolute left-0 size-2.5 rounded-full border-2 border-line-2 bg-background group-data-reached/step:border-primary',
        orientation === 'vertical' ? 'top-1' : 'top-0',
        className,
      )}
      {...props}
    />
  )
}

/** The line from a step to the next. */
export function TimelineSeparator({ className, ...props }: ComponentProps<'div'>) {
  // The offsets fit the 10 px ring. In a vertical timeline the ring ends at 4 + 10 = 14 px and the
  // line starts at 18; it is 2 px wide from 4 px on, so both have their middle at 5 px. It runs 2
  // px past the item, towards the next ring. The last item has no next step and hides it.
  const { orientation } = useContext(Place)
  return (
    <div
      aria-hidden="true"
      className={cn(
        'absolute bg-border group-last/step:hidden',
        orientation === 'vertical' ? 'top-4.5 -bottom-0.5 left-1 w-0.5' : 'top-1 right-1 left-4 h-0.5',
        className,
      )}
      {...props}
    />
  )
}
