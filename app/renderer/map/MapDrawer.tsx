// The panel at the right of a topic's panes, with the topic's map and its listing. The panes can be used beside it.

import { Maximize2, X } from 'lucide-react'
import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { IconButton } from '../ui/index.ts'
import { isComposing } from '../widgets/keyEvents.ts'

export interface MapDrawerProps {
  open: boolean
  onClose(): void
  onExpand(): void
  graph: ReactNode
  children: ReactNode
}

/** The drawer lies at the right of the nearest positioned ancestor. */
export function MapDrawer({ open, ...props }: MapDrawerProps) {
  return open && <OpenDrawer {...props} />
}

function OpenDrawer({ onClose, onExpand, graph, children }: Omit<MapDrawerProps, 'open'>) {
  const { t } = useTranslation('map')
  const drawer = useRef<HTMLElement>(null)

  const closeOnEscape = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposing(event)) return
    event.stopPropagation()
    onClose()
  })
  // React's own handler would miss keys in the map, which is a portal, and get those of the rows' menus, which lie
  // elsewhere in the page.
  useLayoutEffect(() => {
    const [element, opener] = [drawer.current, document.activeElement]
    const listener = (event: KeyboardEvent) => closeOnEscape(event)
    element?.addEventListener('keydown', listener)
    return () => {
      element?.removeEventListener('keydown', listener)
      if (element?.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus()
    }
  }, [])

  return (
    <aside
      ref={drawer}
      data-map-drawer=""
      // The drawer can have the focus, so that after a click inside, Escape closes the drawer and not a tab.
      tabIndex={-1}
      aria-label={t('drawer.title')}
      className="absolute inset-y-3 right-3 z-bar flex w-90 max-w-[calc(100%-24px)] flex-col overflow-hidden rounded-dialog bg-paper shadow-menu outline-none transition-opacity duration-200 starting:opacity-0"
    >
      <header className="flex h-11 shrink-0 items-center gap-0.5 pr-2 pl-4">
        <h2 className="flex-1 font-semibold text-ui">{t('drawer.title')}</h2>
        <IconButton size="sm" label={t('drawer.expand')} onClick={() => onExpand()}>
          <Maximize2 />
        </IconButton>
        <IconButton size="sm" label={t('drawer.close')} onClick={() => onClose()}>
          <X />
        </IconButton>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto px-4 pb-24">
        {graph}
        <div className="mt-4">{children}</div>
      </div>
    </aside>
  )
}
