// The topics as folders: in one band for each status, or all together.

import { type ComponentType, memo, useState } from 'react'
import { useTranslation } from '../../../i18n/index.ts'
import { TOPIC_STATUS_BAND_CLASSES, TOPIC_STATUS_ORDER } from '../../../wiki/topics/topicStatus.ts'
import type { WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import { NoTopics, TopicActionsButton, TopicCheckbox, TopicStatusBand } from './controls.tsx'
import { InlineTitle } from './InlineTitle.tsx'
import { TopicFolderArt } from './TopicFolderArt.tsx'
import { type TopicCardProps, type TopicDrag, TopicList, type TopicsView } from './TopicList.tsx'
import { TopicsScroller } from './TopicsScroller.tsx'

interface FoldersProps {
  topics: readonly WikiPageEntry[]
  view: TopicsView
}

/**
 * When grouped, every status in TOPIC_STATUS_ORDER gets a section, even one without topics, so its
 * band can still be used to create one there. Ungrouped, all topics share one list, and the cards
 * are asked to show their status because no band states it.
 */
export function TopicFolderGrid({ topics, view, grouped }: FoldersProps & { grouped: boolean }) {
  const { t } = useTranslation('topics')
  // The topics keep their order within each status. A status without topics has no key here, hence
  // the empty list as a fallback below.
  const byStatus = Map.groupBy(topics, ({ status }) => status)
  return (
    <TopicsScroller query={view.query}>
      <div className="select-none px-gutter pb-24">
        {grouped ? (
          TOPIC_STATUS_ORDER.map((status) => {
            const group = { topics: byStatus.get(status) ?? [], view }
            return (
              <section key={status} data-status-group={status} className="rounded-control">
                {/* The heading is opaque, because the band's tint is translucent and the folders scroll underneath. */}
                <div className="sticky top-0 z-sticky -mx-3 bg-paper px-3 pt-2">
                  <TopicStatusBand status={status} {...group} className={TOPIC_STATUS_BAND_CLASSES[status]} />
                </div>
                {!view.collapsed[status] && <Folders {...group} Card={TopicFolderCard} />}
              </section>
            )
          })
        ) : (
          <section aria-label={t('allTopics')}>
            <Folders topics={topics} view={view} Card={FolderCardWithStatus} />
          </section>
        )}
      </div>
    </TopicsScroller>
  )
}

/**
 * Every open band has its own instance and so its own drag state: a drag fades a cell only in the
 * list where it began.
 */
function Folders({ topics, view, Card }: FoldersProps & { Card: ComponentType<TopicCardProps> }) {
  const [dragged, setDragged] = useState<ReadonlySet<string>>(new Set())
  // The set holds just the cell where the drag began, even when several topics are selected.
  const drag: TopicDrag = { dragged, onStart: (rel) => setDragged(new Set([rel])), onEnd: () => setDragged(new Set()) }
  if (topics.length === 0) return <NoTopics searching={view.searching} className="px-3 pt-4 pb-3" />
  return (
    <TopicList
      topics={topics}
      view={view}
      Card={Card}
      drag={drag}
      cells="boxes"
      className="grid grid-cols-[repeat(auto-fill,minmax(172px,1fr))] gap-x-5 gap-y-4 pt-3.25 pb-4.5"
      cellClassName="group/row not-empty:relative rounded-menu transition-opacity duration-120 empty:pb-[calc(75%+32px)] data-dragged:opacity-40"
    />
  )
}

/**
 * All props are passed on, which is how `showStatus` reaches InlineTitle. TopicList hands in flags
 * rather than the whole selection, so memo can skip a card when just another topic joins an
 * existing selection.
 */
const TopicFolderCard = memo(function TopicFolderCard(props: TopicCardProps & { showStatus?: boolean }) {
  return (
    <>
      <TopicFolderArt page={props.page} />
      <TopicCheckbox {...props} shape="round" className="absolute top-0.75 -left-0.75" />
      <div className="mt-2.5 flex">
        <InlineTitle {...props} lines={2} />
      </div>
      <TopicActionsButton {...props} className="absolute top-1.75 right-0 bg-paper shadow-menu" />
    </>
  )
})

/**
 * TopicList gives its card a fixed set of props, so the extra one is added here. A component
 * created during a render would be a new type each time, and React would mount every card anew.
 */
function FolderCardWithStatus(props: TopicCardProps) {
  return <TopicFolderCard {...props} showStatus />
}
