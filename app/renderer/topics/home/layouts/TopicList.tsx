// The list of topics that every layout uses. Each topic has a cell, but only the cells in sight are filled, so the
// layout's own CSS arranges them and their heights may differ. The list handles clicks, keys and drags for its cells.

import {
  type ComponentType,
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  type SyntheticEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { TOPIC_DRAG_MIME } from '../../../wiki/topics/topicPins.ts'
import type { WikiPageEntry } from '../../../wiki/wikiIndex.ts'
import type { TopicHandlers } from '../topicHandlers.ts'
import type { TopicsDisplayPrefs } from '../topicsDisplay.ts'

/** Cells this far outside the window are filled too: the browser scrolls before the page can follow. */
const MARGIN_PX = 240

/** What the home passes to every layout along with the topics. */
export interface TopicsView {
  query: string
  searching: boolean
  /** Nothing is collapsed during a search. */
  collapsed: TopicsDisplayPrefs['collapsed']
  pinned: ReadonlySet<string>
  selected: ReadonlySet<string>
  editingRel: string | null
  handlers: TopicHandlers
}

export interface TopicCardProps {
  page: WikiPageEntry
  isPinned: boolean
  isSelected: boolean
  /** True while any topic is selected: a click then selects rather than opens. */
  isSelecting: boolean
  isEditing: boolean
  handlers: TopicHandlers
}

export interface TopicDrag {
  /** The paths of the dragged topics, whose cells carry `data-dragged`. */
  dragged: ReadonlySet<string>
  onStart(rel: string): void
  onEnd(): void
}

interface TopicListProps {
  topics: readonly WikiPageEntry[]
  view: TopicsView
  /** Fills a cell. A click on a part with `data-select-ignore` neither selects nor opens the topic. */
  Card: ComponentType<TopicCardProps>
  /** "rows" are rows of a table, "cards" can be focused, "boxes" cannot. */
  cells: 'rows' | 'cards' | 'boxes'
  drag?: TopicDrag | undefined
  className: string
  /** An empty cell must be no higher than a filled one. */
  cellClassName: string
}

export function TopicList({ topics, view, Card, cells, drag, className, cellClassName }: TopicListProps) {
  const { selected, editingRel, handlers } = view
  const { list, start, end } = useCellsInSight(topics, view)
  // The topic whose cell stays filled out of sight: otherwise its open menu, field or drag would end.
  const [usedRel, setUsedRel] = useState<string>()
  const wasEditedAtPress = useRef(false)

  /** Returns undefined for an event in a card's menu, which React passes up from elsewhere in the page. */
  function topicAt({ target }: SyntheticEvent): WikiPageEntry | undefined {
    const rel = (target as Element).closest<HTMLElement>('[data-topic-rel]')?.dataset.topicRel
    return topics.find((topic) => topic.rel === rel)
  }
  function pressedTopic(event: MouseEvent): WikiPageEntry | undefined {
    const topic = (event.target as Element).closest('[data-select-ignore]') ? undefined : topicAt(event)
    return topic?.rel === editingRel ? undefined : topic
  }

  const events = {
    onFocus: (event: SyntheticEvent) => setUsedRel(topicAt(event)?.rel ?? usedRel),
    onMouseDownCapture(event: MouseEvent) {
      wasEditedAtPress.current = topicAt(event)?.rel === editingRel
      if (hasModifier(event) && pressedTopic(event)) consume(event)
    },
    onClickCapture(event: MouseEvent) {
      const topic = (selected.size > 0 || hasModifier(event)) && pressedTopic(event)
      if (!topic) return
      consume(event)
      handlers.onSelect(topic, event.shiftKey)
    },
    onClick(event: MouseEvent) {
      const topic = pressedTopic(event)
      // The click that ends a rename does nothing else. A click by the keyboard (`detail` 0) had no press before it.
      if (topic && !(wasEditedAtPress.current && event.detail > 0)) handlers.onOpen(topic)
    },
    onKeyDown(event: KeyboardEvent) {
      const topic = ['Enter', ' '].includes(event.key) && isOnCell(event) && topicAt(event)
      if (!topic || topic.rel === editingRel) return
      event.preventDefault()
      handlers.onOpen(topic)
    },
    onDragStart(event: DragEvent) {
      const topic = isOnCell(event) && topicAt(event)
      if (!topic) return
      setUsedRel(topic.rel)
      drag?.onStart(topic.rel)
      event.dataTransfer.setData(TOPIC_DRAG_MIME, topic.rel)
      event.dataTransfer.effectAllowed = 'move'
    },
    onDragEnd: drag?.onEnd,
  }

  const [List, Cell] = cells === 'rows' ? (['tbody', 'tr'] as const) : (['ul', 'li'] as const)
  return (
    <List ref={list} {...events} className={className}>
      {topics.map((page, at) => {
        const { rel } = page
        const isSelected = selected.has(rel)
        const isEditing = rel === editingRel
        return (
          <Cell
            key={rel}
            data-topic-rel={rel}
            data-selected={isSelected || undefined}
            data-dragged={drag?.dragged.has(rel) || undefined}
            aria-selected={cells === 'rows' ? isSelected : undefined}
            aria-label={cells === 'cards' ? page.title : undefined}
            tabIndex={cells === 'cards' ? 0 : undefined}
            draggable={drag && !isEditing}
            className={cellClassName}
          >
            {((at >= start && at < end) || rel === usedRel || isEditing) && (
              <Card
                page={page}
                isSelected={isSelected}
                isEditing={isEditing}
                handlers={handlers}
                isPinned={view.pinned.has(rel)}
                isSelecting={selected.size > 0}
              />
            )}
          </Cell>
        )
      })}
    </List>
  )
}

/**
 * The cells are measured whenever anything scrolls, the list's size changes, or the home is drawn again and may have
 * moved them.
 */
function useCellsInSight(topics: readonly WikiPageEntry[], view: TopicsView) {
  const [element, list] = useState<HTMLElement | null>(null)
  const [start, setStart] = useState(0)
  const [end, setEnd] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    if (!element) return
    const measure = () => {
      setStart(firstCellWhere(element, ({ bottom }) => bottom > -MARGIN_PX))
      setEnd(firstCellWhere(element, ({ top }) => top > window.innerHeight + MARGIN_PX))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    const listening = new AbortController()
    window.addEventListener('scroll', measure, { capture: true, passive: true, signal: listening.signal })
    window.addEventListener('resize', measure, { signal: listening.signal })
    return () => {
      observer.disconnect()
      listening.abort()
    }
  }, [element, topics, view])
  return { list, start, end }
}

/**
 * Finds the first cell for which the condition holds; returns the number of cells when there is none. Searches by
 * halving, so the condition must hold for all cells after that one too.
 */
function firstCellWhere({ children }: Element, holds: (box: DOMRect) => boolean): number {
  let [low, high] = [0, children.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (holds((children[middle] as Element).getBoundingClientRect())) high = middle
    else low = middle + 1
  }
  return low
}

function isOnCell({ target }: SyntheticEvent): boolean {
  return target instanceof HTMLElement && target.dataset.topicRel !== undefined
}

function hasModifier({ shiftKey, ctrlKey, metaKey }: MouseEvent): boolean {
  return shiftKey || ctrlKey || metaKey
}

function consume(event: SyntheticEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
