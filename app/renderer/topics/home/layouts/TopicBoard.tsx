// The topics in one column for each status. Dragging a card to another column gives the topic that status; dragging a
// selected card moves the whole selection.

import { ChevronRight } from 'lucide-react'
import { type DragEvent, memo, useState } from 'react'
import { TopicStatusRing } from '../../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../../i18n/index.ts'
import { cn, focusRingInside, TypeTile } from '../../../ui/index.ts'
import { formatRelativeEdited } from '../../../wiki/pages/pageDates.ts'
import { TOPIC_STATUS_BAND_CLASSES, TOPIC_STATUS_LABELS } from '../../../wiki/topics/topicStatus.ts'
import type { TopicStatus, WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import { useTopicSources } from './cardSources.ts'
import { TopicActionsButton, TopicCheckbox, TopicStatusBand } from './controls.tsx'
import { InlineTitle } from './InlineTitle.tsx'
import { type TopicCardProps, type TopicDrag, TopicList, type TopicsView } from './TopicList.tsx'
import { TopicsScroller } from './TopicsScroller.tsx'

/** The columns follow the order of the work; the menus begin with the topics in progress instead. */
const BOARD_COLUMN_ORDER: readonly TopicStatus[] = ['未解答', '部分回答', '已回答']
/**
 * The most format tiles that a card shows, so that they and the date fit on one line.
 */
const FORMATS_ON_CARD = 3

interface BoardProps {
  topics: readonly WikiPageEntry[]
  view: TopicsView
}

/**
 * Holds the state of a drag for all columns. A card reports its start through `drag`, the columns
 * derive from it what would move, and the drop calls the handlers. `target` serves only to outline
 * the column under the pointer.
 */
export function TopicBoard({ topics, view }: BoardProps) {
  const { t } = useTranslation('topics')
  const [draggedRel, setDraggedRel] = useState<string | null>(null)
  const [target, setTarget] = useState<TopicStatus | null>(null)
  // A status without topics has no entry in this map, hence the empty list as a fallback for its
  // column.
  const byStatus = Map.groupBy(topics, ({ status }) => status)

  // With a and b selected, dragging a moves both, but dragging c moves c alone and leaves the
  // selection as it is.
  const takesSelection = draggedRel !== null && view.selected.has(draggedRel)
  // Empty while nothing is dragged, since no path equals `null`. Only topics that are on the board
  // can be in it.
  const dragged = topics.filter(({ rel }) => (takesSelection ? view.selected.has(rel) : rel === draggedRel))
  const drag: TopicDrag = {
    dragged: new Set(dragged.map(({ rel }) => rel)),
    onStart: setDraggedRel,
    onEnd() {
      setDraggedRel(null)
      setTarget(null)
    },
  }

  // Returns the drag handlers for one column, or none when a drop there would change nothing. It
  // runs anew with each render, so the handlers hold the topics of the current drag.
  function dropTarget(status: TopicStatus) {
    // Topics that have the status already are left out. If two open topics and one answered topic
    // are dragged to the answered column, only the two are updated.
    const moving = dragged.filter((page) => page.status !== status)
    const [first] = moving
    // Without handlers nothing cancels the drag events, so the browser does not accept a drop
    // here. This also covers files or text dragged in from elsewhere, as `dragged` is then empty.
    if (!first) return {}
    function accept(event: DragEvent): void {
      // An element takes a drop only if the events for entering it and moving over it are
      // cancelled, which is why both use this function.
      event.preventDefault()
      event.dataTransfer.dropEffect = 'move'
      setTarget(status)
    }
    return {
      onDragEnter: accept,
      onDragOver: accept,
      // The event also fires when the pointer passes onto a card within the column, and the
      // outline must stay then. When the pointer leaves the window, `relatedTarget` is null and
      // the outline goes.
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        // The pointer may have entered the next column already, which is then the target.
        if (!currentTarget.contains(relatedTarget as Node | null)) setTarget((now) => (now === status ? null : now))
      },
      onDrop(event: DragEvent) {
        event.preventDefault()
        // Resetting the state first is possible because `moving`, `first` and `takesSelection` are
        // constants of this render and keep their values.
        drag.onEnd()
        // A selected card takes the bulk handler even if only one topic is left to move. An
        // unselected card is always a single topic, which is `first`.
        if (takesSelection) void view.handlers.onSetStatusMany(moving, status)
        else void view.handlers.onSetStatus(first, status)
      },
    }
  }

  // The drop handlers sit on the section around both forms of a column, so a collapsed column
  // accepts cards too.
  return (
    <div className="flex min-h-0 flex-1 overflow-auto">
      <fieldset
        aria-label={t('board.label')}
        className="flex min-h-105 min-w-0 flex-1 select-none gap-3 px-gutter pt-2 pb-4"
      >
        {BOARD_COLUMN_ORDER.map((status) => (
          <section
            key={status}
            aria-label={TOPIC_STATUS_LABELS[status]}
            data-status-group={status}
            {...dropTarget(status)}
            className={cn(
              'flex min-h-0 flex-col rounded-bar',
              TOPIC_STATUS_BAND_CLASSES[status],
              view.collapsed[status] ? 'w-13 shrink-0' : 'min-w-40 flex-1',
              target === status && 'outline-2 outline-accent -outline-offset-2',
            )}
          >
            {view.collapsed[status] ? (
              <CollapsedColumn status={status} onExpand={() => view.handlers.onToggleGroup(status)} />
            ) : (
              <Column status={status} topics={byStatus.get(status) ?? []} view={view} drag={drag} />
            )}
          </section>
        ))}
      </fieldset>
    </div>
  )
}

/**
 * The band with the status stays outside the scroller, so it remains in view while the cards
 * scroll. An empty column shows a dashed box as a hint where to drop, but the whole column takes
 * the card.
 */
function Column({ status, topics, view, drag }: BoardProps & { status: TopicStatus; drag: TopicDrag }) {
  const { t } = useTranslation('topics')
  return (
    <>
      <TopicStatusBand status={status} topics={topics} view={view} className="mt-1 mr-1" />
      {topics.length === 0 ? (
        <p className="mx-2.5 mt-2 grid h-19 place-items-center rounded-menu border border-line-2 border-dashed text-ink-3 text-small">
          {t('board.dropHere')}
        </p>
      ) : (
        <TopicsScroller query={view.query}>
          <TopicList
            topics={topics}
            view={view}
            drag={drag}
            Card={TopicBoardCard}
            cells="cards"
            className="flex flex-col gap-2 px-2.5 pt-2 pb-24"
            cellClassName="group/row not-empty:relative min-h-19 rounded-menu border border-line bg-paper p-2.75 transition-[opacity,border-color] duration-120 not-data-selected:hover:border-line-2 data-selected:border-accent data-selected:bg-accent-soft data-dragged:opacity-35 [&[draggable=true]]:cursor-grab"
          />
        </TopicsScroller>
      )}
    </>
  )
}

/**
 * The whole strip is one button. It is always labelled as not expanded, because it is replaced by
 * the full column as soon as the status is no longer collapsed.
 */
function CollapsedColumn({ status, onExpand }: { status: TopicStatus; onExpand(): void }) {
  const { t } = useTranslation('topics')
  const label = TOPIC_STATUS_LABELS[status]
  return (
    <button
      type="button"
      aria-label={t('board.expand', { label })}
      aria-expanded={false}
      onClick={onExpand}
      className={cn(
        'flex flex-1 flex-col items-center gap-2.5 rounded-bar pt-3.25 transition-colors duration-120 hover:bg-ink/3',
        focusRingInside,
      )}
    >
      <ChevronRight className="size-3.5 text-ink-3" />
      <TopicStatusRing status={status} />
      <span className="font-semibold [writing-mode:vertical-rl]">{label}</span>
    </button>
  )
}

/**
 * `memo` compares the props one by one, so during a drag or a change of the selection only cards
 * whose own props differ are drawn again.
 */
const TopicBoardCard = memo(function TopicBoardCard(props: TopicCardProps) {
  // Duplicates go before the cut: sources in the formats epub, epub, pdf give two tiles, epub and
  // pdf. The set keeps the order of first appearance, and its distinct values can serve as keys.
  const formats = [...new Set(useTopicSources(props.page).map(({ format }) => format))].slice(0, FORMATS_ON_CARD)
  // The padding beside the title leaves room for the actions button, which lies over the corner.
  // During a rename the field gets that room, and the button is made invisible instead of being
  // removed.
  return (
    <>
      <TopicCheckbox {...props} shape="round" className="absolute -top-2 -left-2" />
      <div className={cn('flex', !props.isEditing && 'pr-7')}>
        <InlineTitle {...props} lines={2} />
      </div>
      <div className="mt-2 flex h-5.5 items-center gap-1">
        {formats.map((format) => (
          <TypeTile key={format} kind={format} size="sm" />
        ))}
        <span className="ml-auto truncate text-ink-3 text-small">{formatRelativeEdited(props.page.mtimeMs)}</span>
      </div>
      <TopicActionsButton {...props} className={cn('absolute top-2 right-1.5', props.isEditing && 'invisible')} />
    </>
  )
})
