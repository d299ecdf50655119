// The column at the left of every screen. It does not navigate itself: its entries call the shell's functions.

import { Settings } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import { useLayoutStore } from '../../navigation/useLayoutStore.ts'
import { ApplicationMark, Sidebar as Column, cn, ScrollArea, SidebarEntry } from '../../ui/index.ts'
import { FeedsSidebarSection } from './FeedsSidebarSection.tsx'
import { LanguageSwitch } from './LanguageSwitch.tsx'
import type { SidebarProps } from './props.ts'
import { WorkspaceSection } from './WorkspaceSection.tsx'

/**
 * The width while the sidebar is open; the next one applies while it is folded to the rail.
 */
const SIDEBAR_WIDTH = '236px'
const SIDEBAR_WIDTH_ICON = '4.5rem'

/** Lines at the top and the bottom of the list, shown while more of it can be scrolled into view. */
const cutLines =
  'before:absolute before:inset-x-0 before:top-0 before:z-sticky before:h-px before:bg-line before:opacity-0 after:absolute after:inset-x-0 after:bottom-0 after:z-sticky after:h-px after:bg-line after:opacity-0 data-overflow-y-start:before:opacity-100 data-overflow-y-end:after:opacity-100'

/**
 * Stacks a header, a scrolling list and a footer. The header and the footer keep their height, and
 * the list takes the rest; it needs min-h-0, because a flex item would otherwise not shrink below
 * its content and could push the footer out of view. The application's name is hidden by style
 * instead of being removed, so that it can fade when the sidebar folds.
 */
export function Sidebar(props: SidebarProps) {
  // The shell owns the open state. Nothing here keeps a copy: the column reports a wish to change
  // through onOpenChange, and both sections get the same props.
  const { open, onOpenChange, onOpenSettings } = props
  const { t } = useTranslation(['sidebar', 'common'])
  // Hides the column without touching the open state, so the sidebar is as wide as before when the
  // focus mode ends.
  const readerFocus = useLayoutStore((state) => state.readerFocus)
  return (
    <Column
      hidden={readerFocus}
      open={open}
      onOpenChange={onOpenChange}
      width={SIDEBAR_WIDTH}
      railWidth={SIDEBAR_WIDTH_ICON}
      toggleLabel={t(open ? 'collapseSidebar' : 'expandSidebar')}
      toggleHint={t(open ? 'collapseSidebarShortcut' : 'expandSidebarShortcut')}
    >
      <header
        className={cn('mt-2 flex h-8 shrink-0 items-center gap-2.25 overflow-hidden', open ? 'pl-4.5' : 'pl-6.25')}
      >
        <ApplicationMark className="size-5.5" />
        <span
          className={cn(
            'font-semibold font-serif text-dialog text-ink transition-[opacity,visibility] duration-240 ease-out',
            !open && 'invisible opacity-0',
          )}
        >
          {t('common:app.name')}
        </span>
      </header>
      <ScrollArea className={cn('min-h-0 flex-1', cutLines)}>
        <nav className={cn('pb-3', open ? 'pt-4.5' : 'pt-7.5')}>
          <WorkspaceSection {...props} />
          <FeedsSidebarSection {...props} />
        </nav>
      </ScrollArea>
      <footer className={cn('shrink-0 pt-1', open ? 'pb-2.5' : 'pb-1.5')}>
        <LanguageSwitch />
        <SidebarEntry icon={<Settings />} label={t('settings')} onOpen={onOpenSettings} className={cn(open && 'h-8')} />
      </footer>
    </Column>
  )
}
