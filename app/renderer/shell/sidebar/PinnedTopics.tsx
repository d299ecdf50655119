// The pinned topics. The user can reorder them by dragging, or with Alt and the up and down arrows.

import { X } from 'lucide-react'
import type { KeyboardEvent, MouseEvent } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn, DropLine, IconButton, SidebarEntry } from '../../ui/index.ts'
import { pinTopic, unpinTopic } from '../../wiki/topics/topicPins.ts'
import { useTopicPinsStore } from '../../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { PAGE_PANEL_ID } from './props.ts'
import { dropPosition, type usePinDrag } from './usePinDrag.ts'

interface PinnedTopicsProps {
  rels: readonly string[]
  currentRel: string | null
  /**
   * Comes from the section's own usePinDrag call, so that the rows and the drop area around them
   * share one drag state.
   */
  drag: ReturnType<typeof usePinDrag>
  onOpenTopic: (rel: string) => void
}

export function PinnedTopics({ rels, currentRel, drag, onOpenTopic }: PinnedTopicsProps) {
  const { t } = useTranslation('sidebar')
  const root = useWikiStore((state) => state.root)
  const { index, indexedRoot } = useWikiIndexStore()
  // A pin that the index does not know is labelled with its rel, so its row never lacks a name.
  const titleOf = (rel: string) => index.byRel.get(rel)?.title ?? rel

  if (rels.length === 0 || root === null) {
    // Shows the hint only once the index is loaded, since the pins are unknown before.
    return root === indexedRoot || root === null ? (
      <p className="py-1.5 pr-5 pl-14.25 text-ink-3 text-tiny">{t('pinnedEmpty')}</p>
    ) : null
  }

  // Moves a pin one place by naming its neighbour as the drop target, so keys and dragging share
  // dropPosition. With a, b, c stored, Alt+ArrowDown on a targets b with after true; among the
  // others, b and c, that is position 1, which gives b, a, c.
  function moveByKey(event: KeyboardEvent, rel: string) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!event.altKey || step === undefined || root === null) return
    // Comes before the search for a neighbour, so the browser's own action for the key is also
    // held back at the ends of the list, where nothing moves.
    event.preventDefault()
    // Above the first row the index is -1 and below the last it is the length; both read as
    // undefined.
    const neighbour = rels[rels.indexOf(rel) + step]
    if (neighbour === undefined) return
    // The position is counted in the stored pins, as in the drop handler, and not in the rows
    // shown here.
    const stored = useTopicPinsStore.getState().pins[root] ?? []
    pinTopic(root, rel, titleOf(rel), dropPosition(stored, rel, { rel: neighbour, after: step > 0 }))
  }

  function unpin(event: MouseEvent, rel: string) {
    // The neighbour is looked up before unpinning, while the row is still in the list. The last
    // row falls back to the one above it; a lone row has neither, and the focus is not moved.
    const row = event.currentTarget.closest('li')
    const neighbour = row?.nextElementSibling ?? row?.previousElementSibling
    if (root !== null) unpinTopic(root, rel)
    // The button disappears with its row, so the focus moves to the next one.
    neighbour?.querySelector('button')?.focus()
  }

  return (
    <ul>
      {rels.map((rel) => (
        <li key={rel} className={cn('relative', drag.dragged === rel && 'opacity-40')} {...drag.row(rel)}>
          <SidebarEntry
            level={2}
            label={titleOf(rel)}
            hint={t('dragToReorder', { title: titleOf(rel) })}
            current={rel === currentRel}
            controls={PAGE_PANEL_ID}
            aria-keyshortcuts="Alt+ArrowUp Alt+ArrowDown"
            onKeyDown={(event) => moveByKey(event, rel)}
            onOpen={() => onOpenTopic(rel)}
            actions={
              <IconButton
                size="xs"
                label={t('unpinNamed', { title: titleOf(rel) })}
                hint={t('unpin')}
                hintSide="right"
                onClick={(event) => unpin(event, rel)}
              >
                <X />
              </IconButton>
            }
          />
          {drag.target?.rel === rel && <DropLine edge={drag.target.after ? 'bottom' : 'top'} className="left-12" />}
        </li>
      ))}
    </ul>
  )
}
