// The panes of a workspace: a strip above each, and below it the content of its active tab.
//
// All contents are children of one grid, in the order in which their tabs were made, and a pane is only a column of
// it. A tab that moves to the other pane therefore keeps its editor with its undo history, or its book's frame.

import { Fragment, type ReactNode, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import type { SplitSide } from '../../wiki/tabs/pageTabsReducer.ts'
import { isSourceTabRel, type PageTab, type TabPane } from '../../wiki/tabs/tabsState.ts'
import { focusTabPanel, TabPanel } from './TabPanel.tsx'
import { TabStrip, type TabStripProps } from './TabStrip.tsx'
import { TAB_EDGE_ZONE_FRACTION, tabDropAction } from './tabDrop.ts'
import type { PageTabs } from './usePageTabs.ts'
import { useTabDrag } from './useTabDrag.ts'

type StripOptions = Pick<
  TabStripProps,
  'index' | 'mainTitle' | 'pageActions' | 'labelOf' | 'hideMain' | 'onOpenPage' | 'canOpenPage' | 'addMenu'
>

export interface TabPanesProps {
  tabs: PageTabs
  strip: StripOptions
  /** The pane that fills the area alone, without its strip. */
  soloPaneId?: string | undefined
  contentOf(tab: PageTab, pane: TabPane): ReactNode
  /** Draws an overlay over the whole pane, which takes no input unless its parts ask for it. */
  overlayOf?(pane: TabPane): ReactNode
}

export function TabPanes({ tabs, strip, soloPaneId, contentOf, overlayOf }: TabPanesProps) {
  const { state, enabled, dispatch } = tabs
  const area = useRef<HTMLDivElement>(null)
  const { drag, startDrag } = useTabDrag((tabId, target) =>
    dispatch(tabDropAction(state, tabId, target, strip.hideMain === true)),
  )
  const columns = state.panes.filter(({ id }) => soloPaneId === undefined || id === soloPaneId)
  const split = state.panes.length > 1
  const panels = state.panes
    .flatMap((pane) => pane.tabs.map((tab) => ({ pane, tab })))
    .sort((one, other) => ageOf(one.tab) - ageOf(other.tab))

  function activate(pane: TabPane, tabId: string): void {
    flushSync(() => dispatch({ type: 'activate', pane: pane.id, tabId }))
    focusTabPanel(area.current?.querySelector(`[data-tab-panel="${tabId}"]`))
  }

  function moveAcross(pane: TabPane, tabId: string): void {
    const other = state.panes.find(({ id }) => id !== pane.id)
    dispatch(other ? { type: 'moveToPane', tabId, pane: other.id } : { type: 'split', tabId, side: 'right' })
  }

  return (
    <div
      ref={area}
      data-tab-dropzone=""
      className="relative isolate grid min-h-0 min-w-0 flex-1 auto-cols-[minmax(0,1fr)] grid-rows-[auto_minmax(0,1fr)] gap-x-px overflow-clip bg-line [reading-flow:grid-columns]"
    >
      {columns.map((pane, column) => (
        <Fragment key={pane.id}>
          {enabled && soloPaneId === undefined && (
            <div
              data-focused={pane.id === state.focusedPane}
              onMouseDownCapture={() => dispatch({ type: 'focusPane', pane: pane.id })}
              style={{ gridArea: `1 / ${column + 1}` }}
              className="data-[focused=false]:text-ink-3"
            >
              <TabStrip
                {...strip}
                pane={pane}
                drag={drag}
                split={split}
                onActivate={(tabId) => activate(pane, tabId)}
                onClose={(tabId) => dispatch({ type: 'close', tabId })}
                onCloseOthers={(tabId) => dispatch({ type: 'closeOthers', tabId })}
                onCloseRight={(tabId) => dispatch({ type: 'closeRight', tabId })}
                onTogglePin={(tabId) => dispatch({ type: 'togglePin', tabId })}
                onSplit={(tabId) => moveAcross(pane, tabId)}
                onDragStart={(event, tab) => startDrag(event, tab.id, pane.id, tab.pinned)}
                onClosePane={split ? () => dispatch({ type: 'closePane', pane: pane.id }) : undefined}
              />
            </div>
          )}
          <div style={{ gridArea: `1 / ${column + 1} / 3` }} className="pointer-events-none relative z-sticky">
            {overlayOf?.(pane)}
          </div>
        </Fragment>
      ))}
      {panels.map(({ pane, tab }) => (
        <TabPanel
          // The main tab gets a new id when a layout is restored or reset, but keeps its content.
          key={tab.main ? 'main' : tab.id}
          tabId={tab.id}
          column={columns.indexOf(pane) + 1 || null}
          isActive={tab.id === pane.activeId}
          isFocused={tab.id === pane.activeId && pane.id === state.focusedPane}
          keepsLayout={isSourceTabRel(tab.rel)}
          onFocusIn={() => dispatch({ type: 'focusPane', pane: pane.id })}
        >
          {contentOf(tab, pane)}
        </TabPanel>
      ))}
      {drag?.target?.kind === 'edge' && <SplitPreview side={drag.target.side} />}
    </div>
  )
}

function ageOf(tab: PageTab): number {
  return tab.main ? -1 : Number(tab.id.slice('tab-'.length))
}

function SplitPreview({ side }: { side: SplitSide }) {
  const { t } = useTranslation('page')
  return (
    <div
      style={{ width: `calc(${TAB_EDGE_ZONE_FRACTION * 100}% - 8px)` }}
      className={cn(
        'pointer-events-none absolute top-10 bottom-1 z-bar grid place-items-center rounded-menu border border-accent border-dashed bg-accent-soft/85 text-accent text-small',
        'after:absolute after:inset-y-0 after:w-0.75 after:rounded-full after:bg-accent',
        side === 'left' ? 'left-1 after:-right-1.5' : 'right-1 after:-left-1.5',
      )}
    >
      <span className="[writing-mode:vertical-rl]">{t('shell.splitOpen')}</span>
    </div>
  )
}
