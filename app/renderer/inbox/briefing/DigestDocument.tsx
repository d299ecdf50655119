// One day's briefing, edited and reviewed like a page of the wiki. The assistant may rewrite it at any moment, also
// while the user types: what was typed is then merged into the new text.

import { type DigestMeta, digestRel, localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { ChevronRight } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { DocCardFrame } from '../../documents/page/DocCardFrame.tsx'
import { CollapsibleOutline } from '../../documents/page/DocOutline.tsx'
import { DOC_TITLE_CLASS } from '../../documents/page/docCardClasses.ts'
import type { SavingRules } from '../../documents/page/openPage.ts'
import { LoadingText, PageDocumentBody, useReviewNotes } from '../../documents/page/PageDocumentBody.tsx'
import { PageMetaLine } from '../../documents/page/PageHead.tsx'
import { type PageDocument, usePageDocument } from '../../documents/page/usePageDocument.ts'
import { editedDigestHead, onDigestWritten, parseDigestDoc } from '../../feeds/digestFiles.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { formatClockTime } from '../../i18n/shortDate.ts'
import { readOpenFlag, store } from '../../platform/pageStorage.ts'
import { Button, cn } from '../../ui/index.ts'
import type { TitleIndex } from '../../wiki/links.ts'
import type { SaveState } from '../../wiki/pageAutosave.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { formatMonthDay } from './digestDates.ts'

/**
 * Shows the file of one day as an editable page, or a row that says why there is none.
 * useDigestPage opens the file, reads it again when a write is announced, and passes its review
 * state on to the wiki's index. From the page's text the head is parsed for the line of facts,
 * while PageDocumentBody draws the rest and hands back its element for the outline. InboxWorkspace
 * uses the date as the key, so the state here belongs to a single day. Whether the outline is open
 * is stored under one key for all days.
 */
const OUTLINE_KEY = 'inbox.digestOutlineOpen'

// Every save is committed at once, so that the folder's history has it before a rewrite replaces the file.
const DIGEST_SAVING: SavingRules = { editedHead: editedDigestHead, mergesRewrites: true, commitIdleMs: 0 }

export interface DigestDocumentProps {
  date: string
  /** The days of all briefings, oldest first. */
  dates: readonly string[]
  names: TitleIndex
  onOpenPage(rel: string): void
  onOpenBook(bookId: string): void
  onPickDate(date: string): void
  /** Called when the user asks how to have briefings written. */
  onStart(): void
  onShowItems(date: string): void
}

export function DigestDocument(props: DigestDocumentProps) {
  const { date, names, onOpenPage, onOpenBook, onShowItems } = props
  const { t } = useTranslation('digest')
  const page = useDigestPage(date)
  const notes = useReviewNotes(page)
  // Parsed again only when the text or the day changes, not when, say, the outline is toggled.
  const { meta } = useMemo(() => parseDigestDoc(page.content, date), [page.content, date])
  // This is state and not a ref, because the element exists only after the body is mounted.
  // Setting it draws the document again, and only then does the outline get an element to work
  // with.
  const [body, setBody] = useState<HTMLElement | null>(null)
  const scrollRef = useRef<HTMLElement | null>(null)
  // Given as a function, so that the storage is read at the first render only.
  const [isOutlineOpen, setOutlineOpen] = useState(() => readOpenFlag(OUTLINE_KEY))

  function toggleOutline(): void {
    setOutlineOpen(!isOutlineOpen)
    // The variable still holds the old value here, since the new state arrives with the next
    // render. Both lines negate the same value, so the screen and the storage agree.
    store(OUTLINE_KEY, String(!isOutlineOpen))
  }

  const title = t('dateNav.title', { date: formatMonthDay(date) })
  // A file that is gone doesn't count as missing while there is unsaved text, since the editor
  // would otherwise vanish together with what was typed. Once nothing is unsaved, the row for a
  // missing briefing takes its place. An error counts as missing in either case.
  const isMissing = page.error !== null || (page.isFileGone && !page.unsaved)
  const outline = {
    open: isOutlineOpen,
    content: <CollapsibleOutline body={body} scrollRef={scrollRef} open={isOutlineOpen} onToggle={toggleOutline} />,
  }
  return (
    <DocCardFrame label={title} scrollRef={scrollRef} outline={isMissing ? null : outline} wide={notes.areShown}>
      <h2 className={DOC_TITLE_CLASS}>{title}</h2>
      {page.loading && <LoadingText text={t('document.loading')} className="mt-1 text-small" />}
      {isMissing && <MissingDigest {...props} />}
      {!page.loading && !isMissing && (
        <>
          <DigestFacts meta={meta} saveState={page.saveState} />
          <PageDocumentBody
            page={page}
            notes={notes}
            names={names}
            kind="output"
            citable={false}
            onOpenPage={(rel) => onOpenPage(rel)}
            onOpenBook={(bookId) => onOpenBook(bookId)}
            bodyRef={setBody}
          />
          <div className="mt-8 border-line border-t pt-3">
            <OnwardLink label={t('document.showItems')} onClick={() => onShowItems(date)} />
          </div>
        </>
      )}
    </DocCardFrame>
  )
}

function useDigestPage(date: string): PageDocument {
  const page = usePageDocument(digestRel(date), { alwaysReview: true, saving: DIGEST_SAVING })
  const { rel, reread, review } = page
  // A notice without a date may concern any day, so the default makes it match this one. With
  // March 5 open, a notice for March 4 is ignored, while one for March 5 or without a date reads
  // the file again. The effect returns the function that ends the subscription.
  useEffect(() => onDigestWritten((written = date) => written === date && void reread()), [date, reread])
  // The scan of the wiki leaves briefings out, so the mark for changes to review on their tab is set here.
  useEffect(() => {
    // Written only when there is a state, so a page that has none yet doesn't clear the mark
    // already in the index.
    if (review.state) useWikiIndexStore.getState().setReviewState(rel, review.state)
  }, [rel, review.state])
  return page
}

function DigestFacts({ meta, saveState }: { meta: DigestMeta; saveState: SaveState }) {
  const { t } = useTranslation('digest')
  const { generatedAt, windowEnd, editedByUser } = meta
  // Tells whether the briefing lacks items that came in later. An item fetched exactly at the end
  // of the window doesn't count: with an end of 1000, one fetched at 1000 is covered and one at
  // 1001 is newer. Ignored items don't count either, and without a known end the answer is no.
  const hasNewerItems = useInboxStore(
    ({ items }) =>
      windowEnd !== null && items.some(({ status, fetchedAt }) => status !== 'ignored' && fetchedAt > windowEnd),
  )
  // Waiting to save and saving share one text, so the line doesn't flicker between two. The
  // constant types let the compiler check each key built from these words.
  const labels = {
    saved: editedByUser ? 'edited' : 'saved',
    pending: 'saving',
    saving: 'saving',
    error: 'saveFailed',
  } as const
  return (
    <PageMetaLine note={hasNewerItems && t('document.newerItems')}>
      {t('document.metaLabel')}
      {generatedAt !== null && t('document.generatedAt', { time: formatClockTime(generatedAt) })}
      <span data-save-state={saveState} className={cn(saveState === 'error' && 'font-semibold text-danger')}>
        {t(`document.${labels[saveState]}`)}
      </span>
    </PageMetaLine>
  )
}

/**
 * The order of the cases matters. If there are no briefings at all, the user is offered to set
 * them up, whichever day is open. Otherwise a day other than today gets a plain statement, and
 * today gets a link to the latest earlier briefing.
 */
function MissingDigest({ date, dates, onPickDate, onStart }: DigestDocumentProps) {
  const { t } = useTranslation('digest')
  if (dates.length === 0) {
    const action = { label: t('document.enable'), onClick: onStart, solid: true }
    return <DigestEmptyRow text={t('document.neverGenerated')} action={action} />
  }
  if (date !== localDate()) return <DigestEmptyRow text={t('document.noneThatDay')} />
  // The dates are in ascending order, so the last one that is smaller is the nearest. With
  // briefings of March 1 and 3 and today being March 5, it is March 3. If there is none before
  // today, the row has no link.
  const earlier = dates.findLast((other) => other < date)
  const action =
    earlier === undefined
      ? undefined
      : { label: t('document.viewDate', { date: formatMonthDay(earlier) }), onClick: () => onPickDate(earlier) }
  return <DigestEmptyRow text={t('document.todayNotYet')} action={action} />
}

/**
 * With solid set the action is drawn as a filled button, otherwise as a link with an arrow.
 */
interface RowAction {
  label: string
  onClick(): void
  solid?: boolean
}

function DigestEmptyRow({ text, action }: { text: string; action?: RowAction | undefined }) {
  return (
    <div className="mt-4 flex flex-wrap items-center gap-x-4 gap-y-2 border-line border-t pt-4">
      <p className="text-ink-3 leading-7">{text}</p>
      {action?.solid ? (
        <Button size="sm" onClick={() => action.onClick()}>
          {action.label}
        </Button>
      ) : (
        action && <OnwardLink {...action} />
      )}
    </div>
  )
}

function OnwardLink({ label, onClick }: RowAction) {
  return (
    <Button variant="link" size="sm" className="gap-0.5 no-underline" onClick={() => onClick()}>
      {label}
      <ChevronRight className="size-3.5" />
    </Button>
  )
}
