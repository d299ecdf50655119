// The topic picker beside the button that opened it: one for the whole table.

import { TopicPicker } from '../filing/TopicPicker.tsx'
import { useTranslation } from '../i18n/index.ts'
import { Popover, PopoverContent } from '../ui/index.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'

/** The sources whose topic is being chosen: one row, or the whole selection. */
export interface Picking {
  bookIds: readonly string[]
  /** The current topic, when a single row is concerned. */
  currentRel: string | undefined
  /** The id of the button that opened the popover. */
  buttonId: string
}

export interface TopicPopoverProps {
  open: boolean
  onClose: () => void
  /** Still set while the popover fades out. */
  picking: Picking | null
  topics: readonly WikiPageEntry[]
  onMove: (picking: Picking, targetRel: string | null) => void
  onCreate: (picking: Picking, title: string) => void
}

export const BULK_TOPIC_BUTTON = 'topic-of-selection'

export function topicButtonId(bookId: string): string {
  return `topic-of-${bookId}`
}

export function TopicPopover({ open, onClose, picking, topics, onMove, onCreate }: TopicPopoverProps) {
  const { t } = useTranslation('materials')
  if (!picking) return null
  const { buttonId, currentRel } = picking
  const isBulk = buttonId === BULK_TOPIC_BUTTON
  const button = () => document.getElementById(buttonId)

  function choose(act: () => void): void {
    onClose()
    act()
  }

  return (
    <Popover
      open={open}
      onOpenChange={(next, { event }) => {
        // A click on the button is handled by the button itself.
        if (!next && !button()?.contains(event.target as Node)) onClose()
      }}
    >
      <PopoverContent
        key={buttonId}
        anchor={button}
        // The button may be gone by now: the bar of the selection vanishes with it.
        finalFocus={() => button() ?? document.querySelector<HTMLElement>('tr[tabindex="0"]')}
        side={isBulk ? 'top' : 'bottom'}
        sideOffset={isBulk ? 10 : 4}
        aria-label={t('actions.assignTopic')}
        className="w-75 overflow-hidden p-0"
      >
        <TopicPicker
          topics={topics}
          currentRel={currentRel}
          placeholder={t('page.pickerPlaceholder')}
          onPick={(rel) => choose(() => rel !== currentRel && onMove(picking, rel))}
          onCreate={(title) => choose(() => onCreate(picking, title))}
          onDetach={isBulk || currentRel !== undefined ? () => choose(() => onMove(picking, null)) : undefined}
        />
      </PopoverContent>
    </Popover>
  )
}
