// All briefings: the newest on a card, the others by week, each with its first sentences.

import { localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { DocCardFrame } from '../../documents/page/DocCardFrame.tsx'
import { DOC_TITLE_CLASS } from '../../documents/page/docCardClasses.ts'
import { loadDigestDoc } from '../../feeds/digestFiles.ts'
import { useTranslation } from '../../i18n/index.ts'
import { formatClockTime } from '../../i18n/shortDate.ts'
import { Badge, Button, cn, focusRing, focusRingInside } from '../../ui/index.ts'
import { digestName, formatMonthDay, formatWeekday, groupByWeek, joinFacts } from './digestDates.ts'
import { digestLead } from './digestLead.ts'

/** Older briefings are listed without being read. */
const PREVIEWED_DIGESTS = 60

export interface DigestArchiveProps {
  root: string
  /** Oldest first. Whenever the array changes, the briefings are read again. */
  dates: readonly string[]
  /**
   * The days that have a tab at the moment. Their card or row is marked as opened.
   */
  openDates: readonly string[]
  onOpen(date: string): void
}

/**
 * What is kept of a briefing after its file was read. The body is dropped once the lead is taken
 * from it.
 */
interface Preview {
  lead: string
  generatedAt: number | null
}

interface EntryProps {
  date: string
  /**
   * Undefined for a briefing too old to be read here, and for one whose file gave no document. The
   * entry is still listed and can be opened.
   */
  preview: Preview | undefined
  isOpen: boolean
  onOpen(date: string): void
}

/** The archive is mounted again whenever its tab comes to the front, and shows these until it has read the files. */
const lastPreviews = new Map<string, ReadonlyMap<string, Preview>>()

/**
 * The last date goes on the card, and the others are grouped by week relative to today. Until
 * usePreviews returns a map only the title and the intro are drawn. The group of earlier briefings
 * stays behind a button until it is pressed, and is folded again when the archive is mounted anew.
 */
export function DigestArchive({ root, dates, openDates, onOpen }: DigestArchiveProps) {
  const { t } = useTranslation('digest')
  const previews = usePreviews(root, dates)
  const [showsEarlier, setShowsEarlier] = useState(false)
  // The dates run from oldest to newest, so the last is the newest. An empty list gives undefined,
  // and then no card is drawn.
  const newest = dates.at(-1)
  const entryOf = (date: string) => ({ date, preview: previews?.get(date), isOpen: openDates.includes(date), onOpen })

  return (
    <DocCardFrame label={t('archive.title')}>
      <h2 className={DOC_TITLE_CLASS}>{t('archive.title')}</h2>
      <p className="mt-1 mb-5 text-ink-3 text-small">{t('archive.intro')}</p>
      {/* The card's height depends on its lead: shown before that is read, the rows would jump. */}
      {previews && newest && <NewestCard {...entryOf(newest)} />}
      {previews &&
        [...groupByWeek(dates.slice(0, -1), localDate())].map(([group, days]) =>
          group === 'earlier' && !showsEarlier ? (
            <Button
              key={group}
              variant="ghost"
              size="sm"
              className="mt-4 -ml-0.5"
              onClick={() => setShowsEarlier(true)}
            >
              {t('archive.showEarlier')}
              <ChevronDown className="size-3.5" />
            </Button>
          ) : (
            <section key={group} aria-label={t(`archive.${group}`)} className="mt-7">
              <h3 className="border-line border-b px-2 pb-2 font-semibold text-ink-3 text-small">
                {t(`archive.${group}`)}
              </h3>
              {days.map((date) => (
                <ArchiveRow key={date} {...entryOf(date)} />
              ))}
            </section>
          ),
        )}
    </DocCardFrame>
  )
}

/** Returns null until the briefings were read for the first time. */
function usePreviews(root: string, dates: readonly string[]): ReadonlyMap<string, Preview> | null {
  // The initial value counts only at mounting, so a later change of root would not fetch that
  // root's map from here. DigestView gives the workspace the root as its key, which mounts the
  // archive anew for another root.
  const [previews, setPreviews] = useState(lastPreviews.get(root) ?? null)
  useEffect(() => {
    // Each run of the effect has its own flag. Without it, a slow read of an older list could
    // finish last and replace the previews of the newer one.
    let isCurrent = true
    // The newest dates are at the end, hence the negative start. Of 75 dates the last 60 are read,
    // and the first 15 get no preview. The files are read side by side, and the state is set once
    // for all of them, so the rows don't fill in one by one.
    void Promise.all(dates.slice(-PREVIEWED_DIGESTS).map((date) => loadDigestDoc(root, date))).then((docs) => {
      if (!isCurrent) return
      const read = new Map<string, Preview>()
      for (const doc of docs) {
        // The key is the date in the document's own head, while entryOf looks up the listed date.
        // A preview is found only if the two are equal. A file that gave no document is passed
        // over.
        if (doc) read.set(doc.meta.date, { lead: digestLead(doc.body), generatedAt: doc.meta.generatedAt })
      }
      // The whole map of this root is replaced, so the leads of briefings that no longer exist
      // don't stay behind.
      lastPreviews.set(root, read)
      setPreviews(read)
    })
    // Runs before the next read and at unmounting. A read that ends after that changes neither the
    // state nor the kept map.
    return () => {
      isCurrent = false
    }
  }, [root, dates])
  return previews
}

function NewestCard({ date, preview, isOpen, onOpen }: EntryProps) {
  const { t } = useTranslation('digest')
  // A briefing without a preview and one without a known time are treated alike: the card leaves
  // out the time.
  const generatedAt = preview?.generatedAt ?? null
  const facts = joinFacts(
    date === localDate() && t('archive.today'),
    formatWeekday(date),
    generatedAt !== null && t('archive.generatedAt', { time: formatClockTime(generatedAt) }),
    isOpen && t('archive.opened'),
  )
  return (
    <button
      type="button"
      onClick={() => onOpen(date)}
      className={cn(
        'block w-full cursor-default rounded-menu border border-line px-5 py-4 text-left transition-colors duration-120 hover:bg-wash active:bg-hover',
        focusRing,
      )}
    >
      <span className="block text-ink-3 text-small">
        <span className="font-semibold text-ink">{digestName(date)}</span>
        {` · ${facts}`}
      </span>
      {preview?.lead && <span className="wrap-anywhere mt-2 line-clamp-3 font-read text-read">{preview.lead}</span>}
      <span className="mt-3 flex items-center gap-0.5 text-link text-small">
        {t('archive.open')}
        <ChevronRight className="size-3.5" />
      </span>
    </button>
  )
}

/**
 * The badge is hidden but still takes up its room when the briefing isn't open. The lead therefore
 * keeps its width, and is cut at the same place, when the tab is opened or closed.
 */
function ArchiveRow({ date, preview, isOpen, onOpen }: EntryProps) {
  const { t } = useTranslation('digest')
  return (
    <button
      type="button"
      onClick={() => onOpen(date)}
      className={cn(
        'flex h-11 w-full cursor-default items-center gap-3 border-line border-b px-2 text-left transition-colors duration-120 hover:bg-wash active:bg-hover',
        focusRingInside,
      )}
    >
      <span className="min-w-25 shrink-0 whitespace-nowrap tabular-nums">
        {formatMonthDay(date)} <span className="text-ink-3 text-small">{formatWeekday(date)}</span>
      </span>
      <span className="min-w-0 flex-1 truncate font-serif text-ink-2 text-title">{preview?.lead}</span>
      <Badge variant="secondary" className={cn(!isOpen && 'invisible')}>
        {t('archive.opened')}
      </Badge>
    </button>
  )
}
