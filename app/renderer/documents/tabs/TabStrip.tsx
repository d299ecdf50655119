// The band of tabs at the top of a pane. It only reports what the user asks for; its owner changes the layout.

import { PanelRightClose } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { ContextMenuItem, ContextMenuSeparator, cn, IconButton } from '../../ui/index.ts'
import { copyTextWithToast } from '../../widgets/copyTextWithToast.ts'
import { linkableName } from '../../wiki/links.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { unpinnedTabsAfter } from '../../wiki/tabs/pageTabsReducer.ts'
import type { PageTab, TabPane } from '../../wiki/tabs/tabsState.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import { type AddMenuModel, AddSummaryMenu, STRIP_BUTTON_CLASS } from './AddSummaryMenu.tsx'
import { ShellTab, type TabLabel } from './ShellTab.tsx'
import { type TabDragState, tabShifts } from './tabDrop.ts'

export interface TabStripProps {
  pane: TabPane
  index: WikiIndex
  mainTitle: string
  /** False if the menu must not offer to open a tab's page on its own and to copy a link to it. */
  pageActions?: boolean
  /** Returns the label of a tab; null leaves it the default one. */
  labelOf?: ((tab: PageTab) => TabLabel | null) | undefined
  hideMain?: boolean
  drag: TabDragState | null
  /** True while there are two panes. */
  split: boolean
  onActivate(tabId: string): void
  onClose(tabId: string): void
  onCloseOthers(tabId: string): void
  onCloseRight(tabId: string): void
  onTogglePin(tabId: string): void
  onSplit(tabId: string): void
  onOpenPage(rel: string): void
  /** Returns whether a tab's menu offers to open its page on its own. When absent, every tab's menu does. */
  canOpenPage?: ((rel: string) => boolean) | undefined
  onDragStart(event: PointerEvent<HTMLElement>, tab: PageTab, paneId: string): void
  onClosePane?: (() => void) | undefined
  addMenu?: AddMenuModel | undefined
}

export function TabStrip(props: TabStripProps) {
  const { pane, index, mainTitle, labelOf, hideMain = false, drag, onClosePane, addMenu } = props
  const { t } = useTranslation('page')
  const list = useActiveTabInSight(pane.activeId, pane.tabs.length)
  const shifts = tabShifts(pane, drag, hideMain)
  const shown = pane.tabs.filter((tab) => !(hideMain && tab.main))
  const tabStop = shown.find(({ id }) => id === pane.activeId) ?? shown[0]

  function labelFor(tab: PageTab): TabLabel {
    const title = tab.main ? mainTitle : (index.byRel.get(tab.rel)?.title ?? tab.rel)
    return labelOf?.(tab) ?? { title, tooltip: tab.rel }
  }

  return (
    <div data-tab-strip={pane.id} className="flex h-9 min-w-0 items-end bg-hover pr-2 pl-[calc(var(--gutter)-10px)]">
      {/* The list owns its tabs but does not contain them: they stand beside buttons, which a list of tabs may not hold. */}
      <div role="tablist" aria-label={t('tabs.label')} aria-owns={shown.map(({ id }) => id).join(' ')} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its tabs */}
      <div
        ref={list}
        onKeyDown={moveAmongTabs}
        onScroll={({ currentTarget }) => currentTarget.toggleAttribute('data-scrolled', currentTarget.scrollLeft > 0)}
        // The longest titles give way first. A dragged tab has to be seen beyond the list's end, but a list that has
        // been scrolled would jump back to its beginning.
        className={cn(
          'grid min-w-0 auto-cols-[minmax(52px,max-content)] grid-flow-col gap-0.5 overflow-x-auto overflow-y-hidden [scrollbar-width:none]',
          drag && 'not-data-scrolled:overflow-visible',
        )}
      >
        {shown.map((tab) => (
          <ShellTab
            key={tab.id}
            tab={tab}
            label={labelFor(tab)}
            isActive={tab.id === pane.activeId}
            isTabStop={tab === tabStop}
            isDragged={tab.id === drag?.tabId}
            shift={drag && (shifts[pane.tabs.indexOf(tab)] ?? 0)}
            menuItems={<TabMenuItems strip={props} tab={tab} />}
            onActivate={() => props.onActivate(tab.id)}
            onClose={() => props.onClose(tab.id)}
            onDragStart={(event) => props.onDragStart(event, tab, pane.id)}
          />
        ))}
      </div>
      {addMenu && (
        <div className={cn('flex', shown.length > 0 && 'ml-1', drag && 'invisible')}>
          <AddSummaryMenu addMenu={addMenu} index={index} />
        </div>
      )}
      <div className="min-w-2 flex-1" />
      {onClosePane && (
        <IconButton label={t('tabs.closePane')} onClick={onClosePane} className={STRIP_BUTTON_CLASS}>
          <PanelRightClose />
        </IconButton>
      )}
    </div>
  )
}

/** Scrolls to the active tab, which can lie beyond the list's end with many tabs in a narrow pane. */
function useActiveTabInSight(activeId: string, tabCount: number) {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab that is opened or closed moves the active one
  useEffect(() => {
    if (!list.current) return
    const showActive = () =>
      list.current
        ?.querySelector('[aria-selected=true]')
        ?.parentElement?.scrollIntoView({ inline: 'nearest', block: 'nearest' })
    const observer = new ResizeObserver(showActive)
    observer.observe(list.current)
    return () => observer.disconnect()
  }, [activeId, tabCount])
  return list
}

function moveAmongTabs(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const place = tabs.indexOf(event.target as HTMLElement)
  const next = { ArrowLeft: place - 1, ArrowRight: (place + 1) % tabs.length, Home: 0, End: -1 }[event.key]
  if (place < 0 || next === undefined) return
  event.preventDefault()
  tabs.at(next)?.focus()
}

function TabMenuItems({ strip, tab }: { strip: TabStripProps; tab: PageTab }) {
  const { t } = useTranslation('page')
  const { pane, index, split, pageActions = true } = strip
  const isMain = tab.main === true
  const hasTabsToClose = unpinnedTabsAfter(pane, pane.tabs.indexOf(tab)).length > 0
  const link = `[[${linkableName(index.byRel.get(tab.rel)?.title ?? titleOfRel(tab.rel))}]]`
  return (
    <>
      <ContextMenuItem disabled={isMain} onClick={() => strip.onClose(tab.id)}>
        {t('tabs.close')}
      </ContextMenuItem>
      <ContextMenuItem disabled={pane.tabs.length < 2} onClick={() => strip.onCloseOthers(tab.id)}>
        {t('tabs.closeOthers')}
      </ContextMenuItem>
      <ContextMenuItem disabled={!hasTabsToClose} onClick={() => strip.onCloseRight(tab.id)}>
        {t('tabs.closeRight')}
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem disabled={isMain} onClick={() => strip.onTogglePin(tab.id)}>
        {t(tab.pinned ? 'tabs.unpin' : 'tabs.pin')}
      </ContextMenuItem>
      <ContextMenuItem disabled={isMain} onClick={() => strip.onSplit(tab.id)}>
        {t(split ? 'tabs.moveToOtherPane' : 'tabs.openSplit')}
      </ContextMenuItem>
      {pageActions && (
        <>
          <ContextMenuSeparator />
          {strip.canOpenPage?.(tab.rel) !== false && (
            <ContextMenuItem disabled={isMain} onClick={() => strip.onOpenPage(tab.rel)}>
              {t('tabs.openHere')}
            </ContextMenuItem>
          )}
          <ContextMenuItem onClick={() => copyTextWithToast(link, t('tabs.copied'), t('tabs.copyFailed'))}>
            {t('tabs.copyLink')}
          </ContextMenuItem>
        </>
      )}
    </>
  )
}
