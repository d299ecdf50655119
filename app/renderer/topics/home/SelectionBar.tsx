// What can be done with all selected topics at once. While it shows, Escape clears the selection.

import { ChevronUp, CircleDot, Trash2 } from 'lucide-react'
import { useEffect } from 'react'
import { StatusInMenu } from '../../filing/TopicMenus.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../../ui/index.ts'
import { BulkActionBar, BulkButton } from '../../widgets/BulkActionBar.tsx'
import { isTextField } from '../../widgets/keyEvents.ts'
import { TOPIC_STATUS_ORDER } from '../../wiki/topics/topicStatus.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import type { TopicHandlers } from './topicHandlers.ts'

/**
 * Matches dialogs and menus that are open. Those already marked as closed, and the assistant's
 * panel, do not hold Escape back.
 */
const OPEN_POPUPS =
  ':is([role="dialog"], [role="alertdialog"], [role="menu"]):not([data-closed], [data-assistant-panel])'

export function SelectionBar({ pages, handlers }: { pages: readonly WikiPageEntry[]; handlers: TopicHandlers }) {
  const { t } = useTranslation('topics')
  useEffect(() => {
    // Runs before the popups handle the key: a popup that this Escape closes must still count as open.
    let isForPopup = false
    // Set anew on every key press, so an Escape that went to a popup has no effect on the next
    // one. With a menu open, the first Escape leaves the selection alone and the second clears it.
    function notePopups({ key }: KeyboardEvent): void {
      isForPopup = key === 'Escape' && document.querySelector(OPEN_POPUPS) !== null
    }
    function clear({ key, defaultPrevented, target }: KeyboardEvent): void {
      // A checkbox does not count as typing: it keeps the focus after a topic is ticked, and
      // Escape must still work from there.
      const isTyping = isTextField(target) && (target as HTMLInputElement).type !== 'checkbox'
      // This listener is in the bubbling phase on the window, so handlers further down have had
      // the key first and can claim it with `preventDefault`.
      if (key === 'Escape' && !defaultPrevented && !isForPopup && !isTyping) handlers.onClearSelection()
    }
    const listening = new AbortController()
    // The capture phase on the window comes before any handler on an element inside the page.
    // Without it, a popup could be gone before the check.
    window.addEventListener('keydown', notePopups, { signal: listening.signal, capture: true })
    window.addEventListener('keydown', clear, { signal: listening.signal })
    // One abort removes both listeners, which are useless without each other.
    return () => listening.abort()
  }, [handlers])

  return (
    <BulkActionBar
      label={t('selectionBar.label')}
      clearLabel={t('selectionBar.clear')}
      onClear={handlers.onClearSelection}
    >
      <DropdownMenu>
        <DropdownMenuTrigger render={<BulkButton />}>
          <CircleDot />
          {t('selectionBar.setStatus')}
          <ChevronUp className="size-3.5 text-ink-3" />
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" sideOffset={10}>
          {TOPIC_STATUS_ORDER.map((status) => (
            <DropdownMenuItem key={status} onClick={() => handlers.onSetStatusMany(pages, status)}>
              <StatusInMenu status={status} />
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <BulkButton variant="destructive-ghost" onClick={() => handlers.onDelete(pages)}>
        <Trash2 />
        {t('delete')}
      </BulkButton>
    </BulkActionBar>
  )
}
