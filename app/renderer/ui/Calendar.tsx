// A month to pick a day from, in the interface's language, weeks starting on Monday.

import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type ComponentProps, useMemo } from 'react'
import { DayPicker } from 'react-day-picker'
import { enUS, zhCN } from 'react-day-picker/locale'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Sets up react-day-picker's DayPicker with the application's classes, arrows and locale.
 * Selection is not handled here: `mode`, `selected` and `onSelect` pass through to DayPicker. The
 * caller's class names and modifiers are merged with those set here, but the final spread replaces
 * whole props, so `components` from a caller drops Arrow.
 */
const locales = { zh: zhCN, en: enUS }

const arrow = cn(
  'grid size-7 cursor-default place-items-center rounded-control text-ink-2 hover:bg-hover active:bg-press aria-disabled:pointer-events-none aria-disabled:text-ink-4',
  focusRing,
)

/**
 * DayPicker draws this inside its navigation buttons. Any orientation other than left gives the
 * right arrow.
 */
function Arrow({ orientation }: { orientation?: 'up' | 'down' | 'left' | 'right' }) {
  return orientation === 'left' ? <ChevronLeft /> : <ChevronRight />
}

export type CalendarProps = ComponentProps<typeof DayPicker> & {
  language: 'zh' | 'en'
  /** Days that get a small dot. */
  marked?: Date[]
}

export function Calendar({ language, marked = [], modifiers, classNames, className, ...props }: CalendarProps) {
  // An entry from the caller replaces the whole string for its key. A new `day`, for example, must
  // repeat `group`, since the `group-data-*` classes of `day_button` depend on it. A `classNames`
  // object written inline is new at each render and defeats the memo.
  const look = useMemo(
    () => ({
      months: 'relative',
      month_caption: 'flex h-7 items-center px-2 font-semibold text-ui',
      nav: 'absolute top-0 right-0 flex gap-1',
      button_previous: arrow,
      button_next: arrow,
      month_grid: 'mt-2 border-collapse',
      weekday: 'size-8 font-normal text-ink-3 text-tiny',
      day: 'group size-8 p-0 text-center',
      day_button: cn(
        'relative size-8 cursor-default rounded-control text-small tabular-nums hover:bg-hover active:bg-press disabled:bg-transparent disabled:text-ink-4 group-data-today:font-semibold group-data-today:not-group-data-selected:text-accent group-data-selected:bg-accent group-data-selected:text-paper group-data-selected:hover:bg-accent-hover',
        focusRing,
      ),
      outside: 'invisible',
      ...classNames,
    }),
    [classNames],
  )
  // `weekStartsOn` overrides the locale, as `enUS` would start on Sunday. The dot is an `after`
  // element placed against the `relative` day button, and `bg-current` gives it the colour of the
  // day's number, also on a selected day. A `marked` key in the caller's modifiers replaces the
  // list.
  return (
    <DayPicker
      locale={locales[language]}
      weekStartsOn={1}
      className={cn('w-fit', className)}
      classNames={look}
      modifiers={{ marked, ...modifiers }}
      modifiersClassNames={{
        marked:
          '[&>button]:after:absolute [&>button]:after:bottom-1 [&>button]:after:left-1/2 [&>button]:after:size-1 [&>button]:after:-translate-x-1/2 [&>button]:after:rounded-full [&>button]:after:bg-current',
      }}
      components={{ Chevron: Arrow }}
      {...props}
    />
  )
}
