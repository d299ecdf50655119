// The dialogs that move sources into a topic, out of all topics, or into a new one.

import { Plus } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { i18n, useTranslation } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import { useBookStore } from '../library/useBookStore.ts'
import {
  Button,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusRing,
  SearchField,
} from '../ui/index.ts'
import { onFirstClick } from '../widgets/firstClick.ts'
import { showUndoNotice } from '../widgets/undoNotice.ts'
import { createTopicPage } from '../wiki/topics/topicActions.ts'
import { topicRelsByBook } from '../wiki/topics/topicRelations.ts'
import { findTopicsByStatus, TOPIC_STATUS_LABELS } from '../wiki/topics/topicStatus.ts'
import { useWikiIndex } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import type { TopicStatus, WikiIndex } from '../wiki/wikiIndex.ts'
import { type FilingWords, moveMaterials } from './moveMaterials.ts'
import { NewTopicDialogHost } from './NewTopicDialog.tsx'
import { TopicStatusDot } from './TopicStatusMarks.tsx'
import { WikiRootChooser } from './WikiRootChooser.tsx'

/**
 * Stands for the "no topic" row among the radio values, which are otherwise topic rels. It must
 * differ from any rel, and from null, which means that nothing is chosen.
 */
const NO_TOPIC_CHOICE = ''
const SOURCE_TITLE_LENGTH = 32

export interface TopicAssignFlowProps {
  /** Null while the dialog is closed. */
  bookIds: readonly string[] | null
  /**
   * Called with false only, after a cancel as well as after a successful move or creation. The
   * owner then sets `bookIds` to null.
   */
  onOpenChange: (open: boolean) => void
}

/**
 * Shows one of two dialogs for the same sources. The first picks an existing topic, and its "new
 * topic" button stores a title in `newTitle`, which swaps in the second. Both end in `close`.
 */
export function TopicAssignFlow({ bookIds, onOpenChange }: TopicAssignFlowProps) {
  const [newTitle, setNewTitle] = useState<string | null>(null)
  function close(): void {
    // Without this reset, the next opening would start with the dialog for a new topic instead of
    // the choice.
    setNewTitle(null)
    onOpenChange(false)
  }
  // Compared with null, not tested for being truthy, because the title is empty when the button
  // was clicked without a search text.
  if (newTitle !== null)
    return <CreateTopicWithSourcesDialog bookIds={bookIds} initialTitle={newTitle} onOpenChange={close} />
  return (
    <Dialog open={bookIds !== null} onOpenChange={close}>
      {bookIds && <TopicAssignDialog bookIds={bookIds} onCancel={close} onNewTopic={setNewTitle} onFinish={close} />}
    </Dialog>
  )
}

function CreateTopicWithSourcesDialog(props: TopicAssignFlowProps & { initialTitle?: string }) {
  const { bookIds, initialTitle, onOpenChange } = props
  // Creates the topic together with its sources. The root is read from the store at this moment,
  // not taken from an earlier render.
  async function create(title: string, intro: string, status: TopicStatus): Promise<void> {
    const { root } = useWikiStore.getState()
    const created =
      root !== null && bookIds?.length ? await createTopicPage(root, { title, intro, status, bookIds }) : null
    // Nothing was created, so the dialog stays open with the typed texts and no notice appears.
    if (!created) return
    // The dialog closes before the notice is shown. The `bookIds` used for the count below are
    // those of this call, so the number holds even after the owner has set the prop to null.
    onOpenChange(false)
    showUndoNotice({
      message: i18n.t('topics:assign.createdWith', { count: bookIds?.length ?? 0 }),
      undo: created.undo,
      failureText: i18n.t('topics:assign.undoCreateFailed'),
    })
  }
  return (
    <NewTopicDialogHost
      open={bookIds !== null}
      initialStatus="部分回答"
      initialTitle={initialTitle}
      onOpenChange={onOpenChange}
      onCreate={create}
    />
  )
}

interface TopicAssignDialogProps {
  bookIds: readonly string[]
  onCancel(): void
  /**
   * Receives the trimmed search text as a first title, so a search without a match can become the
   * new topic's name. It may be empty.
   */
  onNewTopic(title: string): void
  onFinish(): void
}

function TopicAssignDialog({ bookIds, onCancel, onNewTopic, onFinish }: TopicAssignDialogProps) {
  const { t } = useTranslation(['topics', 'materials'])
  const root = useWikiStore((state) => state.root)
  const { index } = useWikiIndex()
  // Set only for a single source that is found in the library. Otherwise it is undefined, and the
  // description falls back to the general wording.
  const only = useBookStore(({ books }) =>
    bookIds.length === 1 ? books.find(({ id }) => id === bookIds[0]) : undefined,
  )
  const [typed, setTyped] = useState('')
  // Null until the user picks a row. From then on the pick wins over the common topic, even when a
  // search hides the picked row.
  const [picked, setPicked] = useState<string | null>(null)
  const [isMoving, setIsMoving] = useState(false)
  const name = useId()
  // The choice follows the index until the user picks, since the index may be loaded after the dialog has opened.
  const chosen = picked ?? commonTopicOf(bookIds, index)
  const groups = findTopicsByStatus(index, typed)

  async function confirm(): Promise<void> {
    // Null in `chosen` means no choice yet, while the "no topic" row is a valid choice and passes.
    if (isMoving || chosen === null || root === null) return
    setIsMoving(true)
    // The row's value is turned into null, which `moveMaterials` takes as no topic. After a
    // success `onFinish` closes the flow, so the busy state is reset only when the move did not go
    // through.
    if (await moveMaterials(root, bookIds, chosen === NO_TOPIC_CHOICE ? null : chosen, dialogWords())) onFinish()
    else setIsMoving(false)
  }

  // Draws one row, for a topic or for "no topic". The rel serves as the key, as the value compared
  // with `chosen` and as what a click stores in `picked`. The shared `name` makes all rows one
  // radio group, across the status headings.
  const choice = (rel: string, content: ReactNode) => (
    <label
      key={rel}
      className="flex h-8 shrink-0 items-center gap-2.5 rounded-control px-2 [contain-intrinsic-height:32px] [content-visibility:auto] not-has-checked:hover:bg-hover has-checked:bg-accent-soft"
    >
      <input
        type="radio"
        name={name}
        checked={rel === chosen}
        onChange={() => setPicked(rel)}
        className={cn(
          'size-4 shrink-0 appearance-none rounded-full border border-edge bg-paper checked:border-5 checked:border-accent',
          focusRing,
        )}
      />
      {content}
    </label>
  )

  return (
    <DialogContent>
      <DialogHeader>
        <DialogTitle>{t('assign.title')}</DialogTitle>
        <DialogDescription>
          {only
            ? t('assign.descriptionOne', { title: shortened(only.title, SOURCE_TITLE_LENGTH) })
            : t('assign.descriptionMany')}
        </DialogDescription>
      </DialogHeader>
      {root === null ? (
        <WikiRootChooser className="self-center" />
      ) : (
        <div className="flex min-h-0 flex-col gap-2">
          <SearchField
            autoFocus
            label={t('assign.search')}
            clearLabel={t('materials:filters.clearSearch')}
            value={typed}
            onValueChange={setTyped}
            className="w-full shrink-0"
          />
          <div role="radiogroup" aria-label={t('assign.pickLabel')} className="-mx-2 h-72 min-h-0 overflow-y-auto">
            {typed.trim() === '' && choice(NO_TOPIC_CHOICE, <span className="text-ink-2">{t('assign.noTopic')}</span>)}
            {groups.flatMap(({ status, topics }) => [
              <p key={status} className="px-2 pt-2.5 pb-1 text-ink-3 text-small">
                {TOPIC_STATUS_LABELS[status]}
              </p>,
              ...topics.map(({ rel, title }) =>
                choice(
                  rel,
                  <>
                    <TopicStatusDot status={status} />
                    <span title={title} className="truncate font-serif">
                      {title}
                    </span>
                  </>,
                ),
              ),
            ])}
            {groups.length === 0 && <p className="px-2 py-2.5 text-ink-3">{t('assign.noMatch')}</p>}
          </div>
        </div>
      )}
      <DialogFooter>
        {root !== null && (
          <Button
            variant="ghost"
            disabled={isMoving}
            onClick={() => onNewTopic(typed.trim())}
            className="-ml-2 mr-auto"
          >
            <Plus />
            {t('newTopic')}
          </Button>
        )}
        {/* The dialog for the next source may follow in the same place. */}
        <Button variant="outline" onClick={onFirstClick(onCancel)}>
          {t('cancel')}
        </Button>
        <Button busy={isMoving} disabled={chosen === null || root === null} onClick={onFirstClick(confirm)}>
          {t('confirm')}
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}

/** Returns null when the sources lie in different topics. */
function commonTopicOf(bookIds: readonly string[], index: WikiIndex): string | null {
  const topics = topicRelsByBook(index)
  // The set leaves one entry per distinct first topic, with sources outside any topic counted
  // under the "no topic" value. Sources in A and A give A, so that row starts selected. One in A
  // and one in no topic give two entries, hence null and no selection. An empty list gives null as
  // well, through the default of `first`.
  const [first = null, ...others] = new Set(bookIds.map((id) => topics.get(id)?.[0] ?? NO_TOPIC_CHOICE))
  return others.length === 0 ? first : null
}

/**
 * A function rather than a constant, so the texts are looked up when the user confirms and follow
 * the language set at that time. `added` and `movedFrom` are functions because the topic's name is
 * filled in later.
 */
function dialogWords(): FilingWords {
  return {
    added: (topic) => i18n.t('topics:assign.added', { topic }),
    movedFrom: (topic) => i18n.t('topics:assign.movedFrom', { topic }),
    detached: i18n.t('topics:assign.removed'),
    failed: i18n.t('topics:assign.failed'),
    unchanged: i18n.t('topics:assign.noChange'),
  }
}
