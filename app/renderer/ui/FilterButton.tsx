// The button that opens a filter: dashed while the filter shows everything, blue while it hides something.

import { ChevronDown } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Draws a button whose look comes from `active` and whose badges come from `choice`. The two are
 * not linked: a choice without `active` shows badges on a dashed button, so the caller has to keep
 * them in step. The remaining props are spread after the built-in ones, so they can replace
 * `type`, while `className` is added to the classes.
 */
export interface FilterButtonProps extends ComponentProps<'button'> {
  icon?: ReactNode
  /** The current choice or choices, each shown as a badge after the label. */
  choice?: string | readonly string[] | undefined
  active?: boolean
}

export function FilterButton({ icon, choice, active = false, className, children, ...props }: FilterButtonProps) {
  // Brings the forms of `choice` to one array: undefined gives [], 'a' gives ['a'], and ['a', 'b']
  // stays as it is. Duplicates are dropped further down, since each badge uses its text as its
  // key.
  const badges = [choice ?? []].flat()
  return (
    <button
      type="button"
      className={cn(
        'inline-flex h-7 min-w-0 shrink-0 cursor-default select-none items-center gap-1.5 rounded-control border border-dashed px-2.5 text-small transition-colors duration-120 disabled:text-ink-4 [&>svg]:size-3.5',
        active
          ? 'border-accent-line border-solid bg-accent-soft text-accent hover:border-accent'
          : 'border-line-2 text-ink-2 hover:border-edge hover:text-ink active:bg-hover aria-expanded:border-edge aria-expanded:bg-hover [&>svg]:text-ink-3',
        focusRing,
        className,
      )}
      {...props}
    >
      {icon}
      <span className="truncate">{children}</span>
      {badges.length > 0 && (
        <span className="-mr-1 flex items-center gap-1 before:mr-0.5 before:h-3.5 before:w-px before:bg-line-2">
          {[...new Set(badges)].map((badge) => (
            <span key={badge} className="max-w-32 truncate rounded-badge bg-hover px-1.5 text-tiny">
              {badge}
            </span>
          ))}
        </span>
      )}
      {active && <ChevronDown />}
    </button>
  )
}
