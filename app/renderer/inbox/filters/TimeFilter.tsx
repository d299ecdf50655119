// The chip that narrows the stream to some days: a preset, one day of the calendar, or those between two clicks.

import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import {
  resolveTimeFilter,
  startOfLocalDay,
  TIME_FILTER_PRESETS,
  type TimeFilterValue,
  timeFilterLabel,
  timePresetLabel,
  timePresetOf,
} from '../../feeds/timeFilter.ts'
import { currentUiLanguage, useTranslation } from '../../i18n/index.ts'
import { Button, Calendar } from '../../ui/index.ts'
import { FilterChip } from './FilterChip.tsx'

/** Only the two ends of a range are filled. */
const CALENDAR_LOOK = {
  range_middle: 'bg-accent-soft [&>button]:bg-transparent! [&>button]:text-ink!',
  range_start: 'rounded-l-control bg-accent-soft',
  range_end: 'rounded-r-control bg-accent-soft',
}

export interface TimeFilterProps {
  time: TimeFilterValue
  /** The keys of the days that get a dot. */
  itemDays: ReadonlySet<number>
  /**
   * Called on the first click of a range as well, so the owner sees one day before it sees the
   * range.
   */
  onChange(time: TimeFilterValue): void
}

export function TimeFilter({ time, itemDays, onChange }: TimeFilterProps) {
  const { t } = useTranslation('feeds')
  const [open, setOpen] = useState(false)
  // The first of the two clicks that make a range, as the start of a local day; null when the next
  // click begins a new range.
  const [pendingDay, setPendingDay] = useState<number | null>(null)
  const range = resolveTimeFilter(time)
  const today = new Date()

  // Forgets the first click on opening and on closing, so a range left half done isn't continued
  // the next time. The single day that it had set stays in force.
  function changeOpen(isOpen: boolean): void {
    setOpen(isOpen)
    setPendingDay(null)
  }
  function choose(chosen: TimeFilterValue): void {
    onChange(chosen)
    changeOpen(false)
  }
  // A first click on the 12th filters by the 12th at once and leaves the chip open. A second click
  // on the 9th gives 9 to 12, since the ends are put in order, and closes it. Clicking the 12th
  // twice keeps that one day.
  function pickDay(day: number): void {
    if (pendingDay !== null) {
      choose({ from: Math.min(day, pendingDay), to: Math.max(day, pendingDay) })
      return
    }
    setPendingDay(day)
    onChange({ from: day, to: day })
  }

  // The range that the calendar suggests is ignored; only the clicked day counts, moved to the
  // start of its local day. The dots use the same key.
  return (
    <FilterChip
      icon={<CalendarDays />}
      label={t('filter.time')}
      badges={[timeFilterLabel(time)]}
      open={open}
      onOpenChange={changeOpen}
      className="w-auto p-3"
    >
      <Calendar
        mode="range"
        language={currentUiLanguage()}
        selected={range ? { from: new Date(range.from), to: new Date(range.to) } : undefined}
        onSelect={(_range, clicked) => pickDay(startOfLocalDay(clicked.getTime()))}
        defaultMonth={range ? new Date(range.to) : today}
        endMonth={today}
        disabled={{ after: today }}
        modifiers={{ marked: (day) => itemDays.has(startOfLocalDay(day.getTime())) }}
        classNames={CALENDAR_LOOK}
      />
      <div className="mt-2 grid grid-cols-2 gap-1 border-line border-t pt-2">
        {TIME_FILTER_PRESETS.map((preset) => (
          <Button
            key={preset}
            variant="ghost"
            size="sm"
            aria-pressed={preset === timePresetOf(time)}
            onClick={() => choose(preset)}
          >
            {timePresetLabel(preset)}
          </Button>
        ))}
      </div>
    </FilterChip>
  )
}
