// The dialogs of the topic page, at most one of them open, and what each does when it is confirmed.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useMemo, useState } from 'react'
import { toast } from 'sonner'
import { DeleteSummaryDialog, DeleteTopicsDialog } from '../../filing/DeleteDialogs.tsx'
import { DeleteMaterialDialog } from '../../filing/DeleteMaterialDialog.tsx'
import { RenameTopicDialogHost } from '../../filing/RenameTopicDialog.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import type { Book } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { bookTabRel } from '../../wiki/tabs/tabsState.ts'
import { deleteTopics, renameTopicPage, validateTopicTitle } from '../../wiki/topics/topicActions.ts'
import { type TopicDeleteSummary, topicDeleteSummary } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { AddMaterialsDialogHost } from './AddMaterialsDialog.tsx'
import { countBacklinks, deleteSummaryForGood } from './pageActions.ts'
import { closeTab, type TopicRef } from './shownTopic.ts'
import { addSources } from './sourceActions.ts'

/**
 * The parent holds this value, which says both what is open and, through `isConfirmed`, that the
 * topic's deletion is under way.
 */
export type TopicDialog =
  | { kind: 'addSources' | 'rename' }
  | { kind: 'deleteTopic'; isConfirmed?: boolean }
  | { kind: 'deleteSummary'; rel: string }
  | { kind: 'deleteSource'; book: Book }

interface TopicDialogsProps {
  topic: TopicRef
  dialog: TopicDialog | null
  onChange(dialog: TopicDialog | null): void
  onImport: (() => void) | undefined
  /** Leaves the page. The dialog stays open until the returned promise has settled. */
  onTopicDeleted(): unknown
}

export function TopicDialogs({ topic, dialog, onChange, onImport, onTopicDeleted }: TopicDialogsProps) {
  const { t } = useTranslation('page')
  const { root, rel } = topic
  const title = titleOfRel(rel)
  const close = () => onChange(null)
  // Acts on false alone: a dialog opens by the parent's `dialog`, not by its own report.
  const closing = (open: boolean) => open || close()
  // Unlike the topic's deletion, which is marked in `dialog`, this one is known to this component
  // alone.
  const [isDeletingSummary, setIsDeletingSummary] = useState(false)
  const summaryRel = dialog?.kind === 'deleteSummary' ? dialog.rel : null
  // Keeps one array for as long as `dialog` is the same, instead of a new one at each render.
  const books = useMemo(() => (dialog?.kind === 'deleteSource' ? [dialog.book] : []), [dialog])
  // Depends on the kind and not on the whole dialog: `deleteTopic` puts in a new object with
  // `isConfirmed`, and a summary made again then could find the topic already gone from the index
  // and leave the dialog without a target.
  const deletion = useMemo(() => (dialog?.kind === 'deleteTopic' ? whatGoesWith(rel) : null), [dialog?.kind, rel])

  /** Returns an objection to the title. The route and the stored tabs follow the new path on their own. */
  async function rename(newTitle: string): Promise<string | undefined> {
    // An unchanged title skips the checks and the renaming and just closes.
    if (newTitle !== title) {
      const objection = validateTopicTitle(newTitle, rel)
      if (objection !== null) return objection
      // Text still open in an editor must be saved before the path of its file changes; if that
      // fails, nothing is renamed and the reason is returned.
      if (!(await saveOpenPages(root, [rel]))) return t('topic.saveFailedBeforeRename')
      try {
        await renameTopicPage(root, rel, newTitle)
      } catch (error) {
        return errorMessageOr(error, t('topic.renameTopicFailed'))
      }
      toast.success(t('topic.renamed', { title: shortened(newTitle, NOTICE_TITLE_LENGTH.medium) }))
    }
    close()
  }

  async function deleteSummary(): Promise<void> {
    if (summaryRel === null) return
    setIsDeletingSummary(true)
    await deleteSummaryForGood(topic, summaryRel)
    setIsDeletingSummary(false)
    close()
  }

  async function deleteTopic(): Promise<void> {
    // Marks the deletion in the parent's state, which turns on `busy` here through
    // `isDeletingTopic`.
    onChange({ kind: 'deleteTopic', isConfirmed: true })
    const deleted = await deleteTopics(root, [rel], (names) => t('topic.topicDeleted', names))
    // The page is left first, so that the dialog is not closed over a page whose topic no longer
    // exists.
    if (deleted.length > 0) await onTopicDeleted()
    // After a failure the kind stays, without `isConfirmed`, so the dialog remains open and can be
    // confirmed again.
    onChange(deleted.length > 0 ? null : { kind: 'deleteTopic' })
  }

  return (
    <>
      <AddMaterialsDialogHost
        open={dialog?.kind === 'addSources'}
        topicRel={rel}
        onCancel={close}
        onImport={
          onImport &&
          (() => {
            close()
            onImport()
          })
        }
        onConfirm={(bookIds) => {
          // Closes at once; the sources are added without the dialog waiting for them.
          close()
          void addSources(topic, bookIds)
        }}
      />
      <RenameTopicDialogHost
        title={dialog?.kind === 'rename' ? title : null}
        onOpenChange={closing}
        onRename={rename}
      />
      <DeleteTopicsDialog
        target={deletion}
        busy={isDeletingTopic(dialog)}
        onOpenChange={closing}
        onConfirm={deleteTopic}
      />
      <DeleteSummaryDialog
        target={summaryRel === null ? null : { title: titleOfRel(summaryRel), backlinks: countBacklinks(summaryRel) }}
        busy={isDeletingSummary}
        onOpenChange={closing}
        onConfirm={deleteSummary}
      />
      <DeleteMaterialDialog books={books} onOpenChange={closing} onDeleted={(id) => closeTab(topic, bookTabRel(id))} />
    </>
  )
}

export function isDeletingTopic(dialog: TopicDialog | null): boolean {
  return dialog?.kind === 'deleteTopic' && dialog.isConfirmed === true
}

/**
 * Takes the stores' state of this moment without subscribing, so the summary does not follow later
 * changes. Null, for a topic that the index lacks, leaves the dialog without a target.
 */
function whatGoesWith(rel: string): TopicDeleteSummary | null {
  const { index } = useWikiIndexStore.getState()
  const entry = index.byRel.get(rel)
  return entry ? topicDeleteSummary([entry], index, useBookStore.getState().books) : null
}
