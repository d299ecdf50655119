// Drag and drop for the pinned topics: reorders them, and pins topic cards that are dropped there.

import { type DragEvent, useState } from 'react'
import { pinTopic, TOPIC_DRAG_MIME } from '../../wiki/topics/topicPins.ts'
import { useTopicPinsStore } from '../../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'

/** The pinned topic before or after which the dragged one will be placed. */
export interface PinTarget {
  rel: string
  after: boolean
}

/** Returns the new position among the other pins; undefined means at the end. */
export function dropPosition(rels: readonly string[], dragged: string, target: PinTarget | null): number | undefined {
  const place = target ? rels.filter((rel) => rel !== dragged).indexOf(target.rel) : -1
  if (target && place >= 0) return target.after ? place + 1 : place
  return rels.includes(dragged) ? rels.indexOf(dragged) : undefined
}

export function usePinDrag() {
  const [dragged, setDragged] = useState<string | null>(null)
  const [isOver, setIsOver] = useState(false)
  const [target, setTarget] = useState<PinTarget | null>(null)

  function leave() {
    setIsOver(false)
    setTarget(null)
  }

  function accept(event: DragEvent<HTMLElement>) {
    const isTopic = dragged !== null || event.dataTransfer.types.includes(TOPIC_DRAG_MIME)
    if (!isTopic || useWikiStore.getState().root === null) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    const next = targetOf(event, dragged)
    setIsOver(true)
    // The event comes many times a second.
    setTarget((shown) => (shown?.rel === next?.rel && shown?.after === next?.after ? shown : next))
  }

  return {
    dragged,
    target,
    /** True while the topic is dragged over the section but not over a pin. */
    isOverArea: isOver && target === null,

    area: {
      // Both events must be accepted, since either may be the last one before the drop.
      onDragEnter: accept,
      onDragOver: accept,
      onDragLeave(event: DragEvent<HTMLElement>) {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) leave()
      },
      onDrop(event: DragEvent<HTMLElement>) {
        const { root } = useWikiStore.getState()
        const rel = dragged ?? event.dataTransfer.getData(TOPIC_DRAG_MIME)
        const topic = useWikiIndexStore.getState().index.byRel.get(rel)
        leave()
        setDragged(null)
        if (root === null || topic?.type !== 'question') return
        event.preventDefault()
        const rels = useTopicPinsStore.getState().pins[root] ?? []
        pinTopic(root, rel, topic.title, dropPosition(rels, rel, targetOf(event, rel)))
      },
    },

    row: (rel: string) => ({
      'data-pinned-rel': rel,
      draggable: true,
      onDragStart(event: DragEvent<HTMLElement>) {
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData(TOPIC_DRAG_MIME, rel)
        setDragged(rel)
      },
      onDragEnd() {
        leave()
        setDragged(null)
      },
    }),
  }
}

function targetOf(event: DragEvent, dragged: string | null): PinTarget | null {
  const row = (event.target as Element).closest<HTMLElement>('[data-pinned-rel]')
  const rel = row?.dataset.pinnedRel
  if (!row || rel === undefined || rel === dragged) return null
  const { top, height } = row.getBoundingClientRect()
  return { rel, after: event.clientY > top + height / 2 }
}
