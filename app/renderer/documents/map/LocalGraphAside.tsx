// The column at the right of a page that is no topic: its local graph, and facts about the page in the focused tab.
// Beside two panes there is room only for the facts, and the graph opens from a button.

import { Waypoints } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { TopicStatusDot } from '../../filing/TopicStatusMarks.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { Button, Chip, Hint } from '../../ui/index.ts'
import { isComposing, isFullMapOpen } from '../../widgets/keyEvents.ts'
import { relatedConceptPages } from '../../wiki/links.ts'
import { TOPIC_STATUS_LABELS } from '../../wiki/topics/topicStatus.ts'
import type { WikiIndex, WikiPageEntry } from '../../wiki/wikiIndex.ts'
import { RelationMapContainer } from './RelationMapContainer.tsx'

interface RelatedConceptsProps {
  page: WikiPageEntry
  index: WikiIndex
  onOpenPage(rel: string): void
}

interface LocalGraphAsideProps extends RelatedConceptsProps {
  /**
   * 'full' draws the graph in the column itself. 'text' leaves only the facts there and moves the
   * graph into a popover.
   */
  tier: 'full' | 'text'
  /** True if `page` is the shell's own page, whose facts are in `aside`. */
  isMain: boolean
  aside: ReactNode
  /**
   * Reserved by the slot as its minimum height, in the column and in the popover alike.
   */
  graphHeight: number
  /**
   * Tells the owner which element the map is to be drawn into. In the narrow column it gets null
   * when the popover closes, as the slot goes with it.
   */
  onGraphContainer(element: HTMLElement | null): void
  onResetMap(): void
  /** A counter: the popover opens whenever it grows. */
  revealRequest: number
}

export function LocalGraphAside(props: LocalGraphAsideProps) {
  const { tier, isMain, aside, page, index, onOpenPage, graphHeight, onGraphContainer } = props
  // The padding disappears if there are no facts, because the box is then empty and hidden.
  const facts = (
    <div className="p-4 empty:hidden">
      {isMain ? aside : <RelatedConceptsAside page={page} index={index} onOpenPage={onOpenPage} />}
    </div>
  )
  if (tier === 'text') return <NarrowAside {...props} facts={facts} />
  return (
    <aside className="w-100 shrink-0 overflow-y-auto border-line border-l pb-24">
      <RelationMapContainer height={graphHeight} onContainer={onGraphContainer} />
      {facts}
    </aside>
  )
}

function NarrowAside(props: LocalGraphAsideProps & { facts: ReactNode }) {
  const { facts, graphHeight, onGraphContainer, onResetMap, revealRequest } = props
  const { t } = useTranslation('map')
  const button = useRef<HTMLButtonElement>(null)
  const panel = useRef<HTMLElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // Starts at the present count, so that a column that is built after earlier requests does not
  // open by itself. Built at 3, it opens when the count becomes 4.
  const [revealed, setRevealed] = useState(revealRequest)
  // Compared during rendering, so React renders again with the new state before anything is drawn.
  if (revealed !== revealRequest) {
    setRevealed(revealRequest)
    // The count falls back to 0 when the shell turns to another page, which closes the popover
    // instead of opening it.
    setIsOpen(revealRequest > 0)
  }

  function toggle(): void {
    // Opening by the button starts from the centre of the map. Opening through `revealRequest`
    // does not pass here, so the view is kept.
    if (!isOpen) onResetMap()
    else if (panel.current?.contains(document.activeElement)) button.current?.focus()
    setIsOpen(!isOpen)
  }

  // Has no dependency list on purpose: the listener is replaced after each render, so it calls a
  // `toggle` that knows the current state and props.
  useEffect(() => {
    if (!isOpen) return
    // Closes the popover by Escape. Runs before the listener of the tabs, which would close one.
    function closeOnEscape(event: KeyboardEvent): void {
      // While text is being composed, or while the map covers the window, Escape is left to them.
      if (event.key !== 'Escape' || isComposing(event) || isFullMapOpen()) return
      // Escape pressed inside the assistant panel is meant for that panel, so the popover stays
      // open.
      if (event.target instanceof Element && event.target.closest('[data-assistant-panel]')) return
      event.preventDefault()
      // Keeps the key from later listeners on the window and from the focused element, so that one
      // press closes one thing.
      event.stopImmediatePropagation()
      toggle()
    }
    window.addEventListener('keydown', closeOnEscape, true)
    // The capture flag must match the one used for adding, or the listener would not be removed.
    return () => window.removeEventListener('keydown', closeOnEscape, true)
  })

  // The facts are drawn twice while the popover is open, below the graph and in the column. The
  // invisible layer over the window closes the popover on a press outside; the panel follows it at
  // the same level and so lies above it.
  return (
    <aside className="relative flex w-60 shrink-0 flex-col border-line border-l">
      <Button ref={button} variant="outline" aria-expanded={isOpen} onClick={toggle} className="mx-4 mt-3">
        <Waypoints />
        {t('knowledgeMap.localGraph')}
      </Button>
      {isOpen && (
        <>
          <div aria-hidden="true" onPointerDown={toggle} className="fixed inset-0 z-bar" />
          <section
            ref={panel}
            aria-label={t('knowledgeMap.localGraph')}
            className="absolute top-3 right-[calc(100%+8px)] z-bar max-h-[calc(100%-24px)] w-100 overflow-y-auto rounded-menu bg-paper shadow-menu"
          >
            <RelationMapContainer height={graphHeight} onContainer={onGraphContainer} onClose={toggle} />
            {facts}
          </section>
        </>
      )}
      <div className="min-h-0 flex-1 overflow-y-auto pb-24">{facts}</div>
    </aside>
  )
}

/**
 * The status is shown for topics only. A page that is no topic and has no related concepts draws
 * nothing, which lets the box around it collapse.
 */
export function RelatedConceptsAside({ page, index, onOpenPage }: RelatedConceptsProps) {
  const { t } = useTranslation('page')
  const concepts = relatedConceptPages(page, index)
  return (
    <>
      {page.type === 'question' && (
        <p className="mb-4 flex items-center gap-1.5 text-ink-2 text-small last:mb-0">
          <TopicStatusDot status={page.status} />
          {TOPIC_STATUS_LABELS[page.status]}
        </p>
      )}
      {concepts.length > 0 && (
        <>
          <h3 className="mb-2 font-semibold text-ink-3 text-small">{t('relatedConcepts')}</h3>
          <div className="flex flex-wrap gap-1.5">
            {concepts.map(({ rel, title }) => (
              <Hint key={rel} text={rel}>
                <Chip onClick={() => onOpenPage(rel)}>
                  <span className="truncate">{title}</span>
                </Chip>
              </Hint>
            ))}
          </div>
        </>
      )}
    </>
  )
}
