// The button that leads to the briefing of another day: it opens a calendar, with the newest few briefings below.

import { localDate, localMidnight } from '@quillmere/core/tools/briefing/digest.ts'
import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { currentUiLanguage, useTranslation } from '../../i18n/index.ts'
import { Calendar, cn, focusRingInside, IconButton, Popover, PopoverContent, PopoverTrigger } from '../../ui/index.ts'
import { digestName, joinFacts } from './digestDates.ts'

/**
 * A popover holds a month and, below it, the last few dates in reverse. A choice in either goes
 * through the same pick function, which closes the popover and then tells the owner. Days travel
 * as date strings, and only Month turns them into Date objects for the calendar and back again.
 * The owner keeps which days are open or in front, and this code keeps only whether the popover is
 * open.
 */
const RECENT_DIGESTS = 4

export interface DigestCalendarProps {
  /** Oldest first. */
  dates: readonly string[]
  /**
   * The month marks these days except the one in front, which is already shown as selected. The
   * list below labels them all, the one in front included.
   */
  openDates: readonly string[]
  /** The day of the briefing in front. */
  activeDate: string | null
  onPick(date: string): void
}

export function DigestCalendar({ onPick, ...days }: DigestCalendarProps) {
  const { t } = useTranslation('digest')
  const [isOpen, setOpen] = useState(false)
  // The popover is controlled by isOpen, so a choice has to close it here.
  function pick(date: string): void {
    setOpen(false)
    onPick(date)
  }
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger
        render={
          <IconButton size="sm" label={t('calendar.open')}>
            <CalendarDays />
          </IconButton>
        }
      />
      <PopoverContent align="end" aria-label={t('calendar.open')} className="w-62 p-3">
        <Month {...days} onPick={pick} />
        <p className="mt-2 px-2 text-ink-3 text-tiny">{t('calendar.hint')}</p>
        {days.dates.length > 0 && <RecentDigests {...days} onPick={pick} />}
      </PopoverContent>
    </Popover>
  )
}

/**
 * Opens at the month of the day in front, or else of the newest briefing, or else of today. It
 * can't be turned past the current month.
 */
function Month({ dates, openDates, activeDate, onPick }: DigestCalendarProps) {
  const { t } = useTranslation('digest')
  const today = localDate()
  // A date-only string such as '2024-03-05' given straight to Date would mean midnight UTC, which
  // is still March 4 in places west of Greenwich. Going through the local midnight keeps the day,
  // and localDate turns it back into the same string.
  const dayOf = (date: string) => new Date(localMidnight(date))
  // Today can be picked even without a briefing, as its page then says that there is none yet. An
  // earlier day needs a briefing, and a later one is refused even if it has one. If today is March
  // 5 and the briefings are of March 2 and 4, the days 2, 4 and 5 can be picked, but not 3.
  const canPick = (date: string) => date === today || (date < today && dates.includes(date))
  return (
    <Calendar
      mode="single"
      // Without this, a click on the selected day would pick no day at all.
      required
      aria-label={t('calendar.pick')}
      language={currentUiLanguage()}
      selected={activeDate === null ? undefined : dayOf(activeDate)}
      defaultMonth={dayOf(activeDate ?? dates.at(-1) ?? today)}
      endMonth={dayOf(today)}
      disabled={(day) => !canPick(localDate(day.getTime()))}
      marked={openDates.filter((date) => date !== activeDate).map(dayOf)}
      onSelect={(day) => onPick(localDate(day.getTime()))}
    />
  )
}

/**
 * The slice makes a copy, so reversing it leaves the caller's array in its order. Of the days 1 to
 * 6 it shows 6, 5, 4, 3, and with fewer than four briefings it shows them all.
 */
function RecentDigests({ dates, openDates, onPick }: DigestCalendarProps) {
  const { t } = useTranslation('digest')
  return (
    <section aria-label={t('calendar.recent')} className="mt-3 -mb-1 border-line border-t pt-2">
      <h3 className="px-2 text-ink-3 text-small leading-7">{t('calendar.recent')}</h3>
      {dates
        .slice(-RECENT_DIGESTS)
        .reverse()
        .map((date) => (
          <button
            key={date}
            type="button"
            onClick={() => onPick(date)}
            className={cn(
              'flex h-7.5 w-full cursor-default items-center justify-between gap-2 rounded-badge px-2 hover:bg-hover active:bg-press',
              focusRingInside,
            )}
          >
            <span className="truncate">{digestName(date)}</span>
            <span className="shrink-0 text-ink-3 text-small">
              {joinFacts(date === localDate() && t('calendar.today'), openDates.includes(date) && t('calendar.opened'))}
            </span>
          </button>
        ))}
    </section>
  )
}
