// The dialogs that ask before topics or a summary are deleted, and say what is deleted with them. The owner of a dialog
// deletes and closes it.

import { type ReactNode, useRef } from 'react'
import { RichText, useTranslation } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '../ui/index.ts'
import type { TopicDeleteSummary } from '../wiki/topics/topicRelations.ts'

/**
 * With six titles the list shows four and a last line that counts the other two.
 */
const DELETE_TOPICS_TITLE_LIMIT = 4
const HEADING_TITLE_LENGTH = 18
const LISTED_TITLE_LENGTH = 28

/**
 * What the owner passes as `target` to ask about one summary.
 */
export interface DeleteSummaryTarget {
  title: string
  /** The number of other pages that link to this one. */
  backlinks: number
}

interface DeleteDialogProps<Target> {
  /** Null while the dialog is closed. */
  target: Target | null
  /** The deletion is running: the dialog cannot be closed. */
  busy: boolean
  /**
   * Not called while `busy` is true, so the owner need not guard against closing during a
   * deletion.
   */
  onOpenChange(open: boolean): void
  /**
   * Called only while `target` is set. It does not close the dialog: that happens when the owner
   * sets `target` to null.
   */
  onConfirm(): void
}

export function DeleteTopicsDialog(props: DeleteDialogProps<TopicDeleteSummary>) {
  const { t } = useTranslation('topics')
  return (
    <DeleteDialog {...props} confirmLabel={t('menu.delete')}>
      {({ titles, outputs, materials, exclusive }) => {
        // One title goes into the heading itself; several give a count there and a list below it.
        const isMany = titles.length > 1
        // The keys carry their namespace because `RichText` gets the key itself, not a text from
        // `t`. When some materials are exclusive, `Exclusive` is appended below, as in
        // `topics:deleteDialog.materialsManyExclusive`, so each key needs that second form in the
        // translations.
        const sources = isMany ? 'topics:deleteDialog.materialsMany' : 'topics:deleteDialog.materialsOne'
        return (
          <>
            <AlertDialogTitle>
              {isMany
                ? t('deleteDialog.titleMany', { count: titles.length })
                : t('deleteDialog.titleOne', { title: shortened(titles[0] ?? '', HEADING_TITLE_LENGTH) })}
            </AlertDialogTitle>
            {isMany && <TitleList titles={titles} />}
            <AlertDialogDescription>
              {outputs > 0 && <RichText text="topics:deleteDialog.outputs" values={{ count: outputs }} />}
              {exclusive > 0 ? (
                <RichText text={`${sources}Exclusive`} values={{ count: materials, exclusive }} />
              ) : (
                <RichText text={sources} values={{ count: materials }} />
              )}
            </AlertDialogDescription>
          </>
        )
      }}
    </DeleteDialog>
  )
}

function TitleList({ titles }: { titles: readonly string[] }) {
  const { t } = useTranslation('topics')
  // Zero or negative when all titles fit, for example -1 for three, hence the check for more than
  // zero below.
  const rest = titles.length - DELETE_TOPICS_TITLE_LIMIT
  return (
    <ul aria-label={t('deleteDialog.listLabel')} className="my-2 flex flex-col gap-0.5 rounded-menu bg-wash px-3 py-2">
      {titles.slice(0, DELETE_TOPICS_TITLE_LIMIT).map((title, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: topics in different folders may share a title
        <li key={at} className="truncate font-medium font-serif">
          {shortened(title, LISTED_TITLE_LENGTH)}
        </li>
      ))}
      {rest > 0 && <li className="text-ink-3 text-small">{t('deleteDialog.rest', { count: rest })}</li>}
    </ul>
  )
}

/**
 * The sentence about backlinks is left out when no other page links to the summary.
 */
export function DeleteSummaryDialog(props: DeleteDialogProps<DeleteSummaryTarget>) {
  const { t } = useTranslation('topics')
  return (
    <DeleteDialog {...props} confirmLabel={t('delete')}>
      {({ title, backlinks }) => (
        <>
          <AlertDialogTitle>
            {t('deleteOutput.title', { title: shortened(title, HEADING_TITLE_LENGTH) })}
          </AlertDialogTitle>
          <AlertDialogDescription>
            {t('deleteOutput.irreversible')}
            {backlinks > 0 && t('deleteOutput.backlinks', { count: backlinks })}
          </AlertDialogDescription>
        </>
      )}
    </DeleteDialog>
  )
}

/**
 * The frame of both dialogs. `children` is a function, so that it receives the remembered target
 * and not the current one, which may already be null. It is not called before there has been a
 * target.
 */
function DeleteDialog<Target>(
  props: DeleteDialogProps<Target> & { confirmLabel: string; children(target: Target): ReactNode },
) {
  const { target, busy, onOpenChange } = props
  const { t } = useTranslation('topics')
  // The text stays the same while the dialog fades out, and while the deletion changes the numbers in it.
  const last = useRef(target)
  // Takes over a new target only while nothing is being deleted. If the owner's summary drops from
  // five outputs to three during the deletion, the dialog still says five. A null target is not
  // stored either, which leaves the last text for the fading dialog.
  if (target !== null && !busy) last.current = target
  // The fallback matters when the first target arrives with `busy` already true: nothing has been
  // remembered by then, so the current target is shown.
  const shown = last.current ?? target
  // `open` follows `target` alone, so a wish to close is merely passed on, and dropped while
  // `busy`. The confirm button checks `target` again, because it can still be clicked during the
  // fade-out, when there is nothing left to delete.
  return (
    <AlertDialog open={target !== null} onOpenChange={(open) => busy || onOpenChange(open)}>
      <AlertDialogContent className="max-w-110">
        <AlertDialogHeader>{shown !== null && props.children(shown)}</AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={busy}>{t('cancel')}</AlertDialogCancel>
          <Button variant="destructive" busy={busy} onClick={() => target !== null && props.onConfirm()}>
            {busy ? t('deleting') : props.confirmLabel}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
