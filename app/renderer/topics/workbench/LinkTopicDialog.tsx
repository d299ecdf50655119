// The dialog that links a to-do to a topic. The focus stays in the search field, also while the arrow keys choose.

import { Search } from 'lucide-react'
import { useState } from 'react'
import { MarkedTitle } from '../../filing/TopicPicker.tsx'
import { TopicStatusRing } from '../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { Dialog, DialogContent, DialogTitle } from '../../ui/index.ts'
import { useCombobox } from '../../widgets/useCombobox.ts'
import { findTopicsByStatus, TOPIC_STATUS_LABELS } from '../../wiki/topics/topicStatus.ts'
import type { WikiIndex, WikiPageEntry } from '../../wiki/wikiIndex.ts'

/**
 * Filters the topics of the index by the typed text and hands the chosen one to `onPick`. One path
 * in the state stands for the marked row; the arrow keys and the pointer both change it, and each
 * render looks it up again among the current matches. The combobox counts places in the flat list
 * of matches, so paths are turned into places and back here. Picking does not close the dialog:
 * the parent has to unmount it.
 */
export interface LinkTopicDialogProps {
  index: WikiIndex
  onPick(topic: WikiPageEntry): void
  onClose(): void
}

export function LinkTopicDialog({ index, onPick, onClose }: LinkTopicDialogProps) {
  const { t } = useTranslation('workbench')
  const [typed, setTyped] = useState('')
  // The path is kept, not the place, so the mark stays on the same topic when typing moves it up
  // or down the list.
  const [reachedRel, setReachedRel] = useState<string | null>(null)
  // The groups are flattened into one list, so that a place counts on across the statuses. The
  // headings have no place.
  const found = findTopicsByStatus(index, typed).flatMap(({ topics }) => topics)
  // The first match is marked when nothing was reached yet or the reached topic no longer matches.
  // With A, B and C found and B reached, typing that leaves A and C marks A.
  const marked = found.find(({ rel }) => rel === reachedRel) ?? found[0]
  const combobox = useCombobox({
    count: found.length,
    marked: marked ? found.indexOf(marked) : -1,
    // A place outside the list gives null, which puts the mark back on the first match.
    onMark: (place) => setReachedRel(found[place]?.rel ?? null),
    // With no match there is no marked topic, and a pick does nothing.
    onPick: () => marked && onPick(marked),
  })

  // `place` must be the position in `found`, because the combobox counts there.
  const option = (topic: WikiPageEntry, place: number) => (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys stay with the field
    <div
      key={topic.rel}
      role="option"
      tabIndex={-1}
      {...combobox.option(place)}
      onPointerMove={() => setReachedRel(topic.rel)}
      onClick={() => onPick(topic)}
      className="flex h-8 cursor-default scroll-my-8 items-center gap-2.5 rounded-control px-2 font-serif [content-visibility:auto] aria-selected:bg-hover"
    >
      <TopicStatusRing status={topic.status} />
      <MarkedTitle title={topic.title} wanted={typed.trim().toLowerCase()} />
      {topic === marked && (
        <span aria-hidden className="ml-auto shrink-0 font-sans text-ink-3 text-small">
          {t('linkTopic.enterLink')}
        </span>
      )}
    </div>
  )

  // A heading is put before a topic whose status differs from the one before it. The first topic
  // gets one too, since `found[-1]` is undefined. Statuses a, a, b give headings at places 0 and
  // 2. The topics of one status must stay together, or a heading and its key would occur twice.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-110 gap-0 p-0">
        <DialogTitle className="sr-only">{t('linkTopic.title')}</DialogTitle>
        <div className="flex h-11 shrink-0 items-center gap-2 border-line border-b px-3.5">
          <Search className="text-ink-2" />
          <input
            {...combobox.field}
            aria-label={t('linkTopic.search')}
            placeholder={t('linkTopic.search')}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3"
          />
        </div>
        <div
          role="listbox"
          id={combobox.listId}
          aria-label={t('linkTopic.listLabel')}
          tabIndex={-1}
          className="h-[min(320px,50vh)] overflow-y-auto p-1.5"
        >
          {found.flatMap((topic, place) => [
            topic.status !== found[place - 1]?.status && (
              <p key={topic.status} className="px-2 pt-1.5 pb-1 text-ink-3 text-small">
                {TOPIC_STATUS_LABELS[topic.status]}
              </p>
            ),
            option(topic, place),
          ])}
          {!marked && (
            <p className="px-2 py-2 text-ink-3">
              {t(index.byType.question.length === 0 ? 'linkTopic.noTopics' : 'linkTopic.noMatch')}
            </p>
          )}
        </div>
        <p className="flex gap-4 border-line border-t px-3.5 py-2 text-ink-3 text-small">
          <span>{t('linkTopic.hintSelect')}</span>
          <span>{t('linkTopic.enterLink')}</span>
          <span>{t('linkTopic.hintClose')}</span>
        </p>
      </DialogContent>
    </Dialog>
  )
}
