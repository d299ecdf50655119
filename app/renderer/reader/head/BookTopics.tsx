// The topics of a source as chips, and the ways to put it into one.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { Ellipsis, Plus } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import { TopicAssignFlow } from '../../filing/TopicAssignFlow.tsx'
import { TopicStatusRing } from '../../filing/TopicStatusMarks.tsx'
import { i18n, useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { Button, Chip, Hint, IconButton } from '../../ui/index.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { moveBooksToTopic, revertBooksTopics } from '../../wiki/topics/bookTopics.ts'
import { topicRelsByBook } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndex } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'

/**
 * Further topics are reached through the ellipsis button, which appears from the third topic on.
 */
const DOC_HEAD_TOPIC_CHIP_LIMIT = 2
/**
 * Holds for the chips, the button and the notice: “Why lakes turn green” becomes “Why lakes tu…”.
 * The hint of a chip has the full title.
 */
const TITLE_LENGTH = 12

export interface BookTopicsProps {
  /** The text before the topics, on the same line. */
  lead: string
  bookId: string
  /** The topic that the source is read beside. */
  currentRel: string | null
  onOpenTopic?: ((rel: string) => void) | undefined
}

/**
 * Beside a topic that does not hold the source, the plus button puts it there directly; with no
 * current topic, it opens `TopicAssignFlow`, as the ellipsis does. Beside a topic that already
 * holds the source there is no plus button. While `root` is null, these buttons are disabled.
 */
export function BookTopics({ lead, bookId, currentRel, onOpenTopic }: BookTopicsProps) {
  const { t } = useTranslation('reader')
  const { index } = useWikiIndex()
  const root = useWikiStore((state) => state.root)
  const [isAssigning, setIsAssigning] = useState(false)
  const [isPutting, setIsPutting] = useState(false)

  const current = currentRel === null ? undefined : index.byRel.get(currentRel)
  // Topics without an entry in the index drop out. `flatMap` also makes a new array, so the
  // reordering below leaves the one from `topicRelsByBook` untouched.
  const topics = (topicRelsByBook(index).get(bookId) ?? []).flatMap((rel) => index.byRel.get(rel) ?? [])
  // The current topic goes first, or the limit could cut it off: Ice, Lakes, Trees with Trees open
  // becomes Trees, Ice, Lakes, of which Trees and Ice are shown.
  if (current && topics.includes(current)) {
    topics.splice(topics.indexOf(current), 1)
    topics.unshift(current)
  }
  const isElsewhere = current !== undefined && !topics.includes(current)

  // `putInto` reports its own failures, so this only keeps the button busy until the work has
  // ended either way.
  async function putIntoCurrent(root: string, topic: WikiPageEntry): Promise<void> {
    setIsPutting(true)
    try {
      await putInto(root, bookId, topic)
    } finally {
      setIsPutting(false)
    }
  }

  return (
    <>
      <span>{topics.length > 0 || !current ? `${lead} · ${t('docHead.inTopics')}` : lead}</span>
      {topics.slice(0, DOC_HEAD_TOPIC_CHIP_LIMIT).map((topic) => (
        <Hint key={topic.rel} text={topic.title}>
          <Chip
            variant={topic === current ? 'current' : 'default'}
            aria-current={topic === current || undefined}
            onClick={onOpenTopic && (() => onOpenTopic(topic.rel))}
          >
            <TopicStatusRing status={topic.status} />
            {shortened(topic.title, TITLE_LENGTH)}
          </Chip>
        </Hint>
      ))}
      {topics.length > DOC_HEAD_TOPIC_CHIP_LIMIT && (
        <IconButton
          size="sm"
          label={t('docHead.allTopics')}
          disabled={root === null}
          onClick={() => setIsAssigning(true)}
        >
          <Ellipsis />
        </IconButton>
      )}
      {topics.length === 0 && !current && <Chip>{t('docHead.unsorted')}</Chip>}
      {current && isElsewhere && (
        <PutButton
          label={t('docHead.putInto', { title: shortened(current.title, TITLE_LENGTH) })}
          disabled={root === null}
          busy={isPutting}
          onClick={() => root !== null && putIntoCurrent(root, current)}
        />
      )}
      {!current && (
        <PutButton label={t('docHead.putIntoTopic')} disabled={root === null} onClick={() => setIsAssigning(true)} />
      )}
      <TopicAssignFlow bookIds={isAssigning ? [bookId] : null} onOpenChange={setIsAssigning} />
    </>
  )
}

interface PutButtonProps {
  label: string
  disabled: boolean
  busy?: boolean
  onClick: () => void
}

/**
 * Both uses disable the button only while there is no wiki folder, so the hint can name that as
 * the reason. Disabling it for another cause would need another text.
 */
function PutButton({ label, ...props }: PutButtonProps) {
  const { t } = useTranslation('editor')
  const button = (
    <Button variant="outline" focusableWhenDisabled className="h-6 rounded-full px-2.5 text-small" {...props}>
      <Plus className="size-3.5" />
      {label}
    </Button>
  )
  return props.disabled ? <Hint text={t('cite.noWikiRoot')}>{button}</Hint> : button
}

async function putInto(root: string, bookId: string, topic: WikiPageEntry): Promise<void> {
  try {
    const changes = await moveBooksToTopic(root, [bookId], topic.rel)
    // True if another topic lost the source: when it is put into Lakes, a change of `Ice.md` with
    // something in `removed` selects `putIntoDoneMoved`. A change of the target itself does not
    // count.
    const hasMoved = changes.some(({ rel, removed }) => rel !== topic.rel && removed.length > 0)
    const title = shortened(topic.title, TITLE_LENGTH)
    showUndoNotice({
      message: i18n.t(hasMoved ? 'reader:docHead.putIntoDoneMoved' : 'reader:docHead.putIntoDone', { title }),
      // Uses the `root` that the changes were made in, even if the store holds another by then.
      undo: () => revertBooksTopics(root, changes),
      failureText: i18n.t('reader:docHead.undoFailed'),
    })
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('reader:docHead.putIntoFailed')))
  }
}
