// The geometry of a tab drag: where the pointer would drop the tab, and how the other tabs make room for it.

import type { PageTabsAction, SplitSide } from '../../wiki/tabs/pageTabsReducer.ts'
import { findPane, type PageTabsState, paneTabIndex, type TabPane, tabInsertIndex } from '../../wiki/tabs/tabsState.ts'

export const TAB_EDGE_ZONE_FRACTION = 0.15

/** The place at which a tab is dropped. `index` counts the tabs that the strip shows, without the dragged one. */
export type TabDropTarget = { kind: 'strip'; paneId: string; index: number } | { kind: 'edge'; side: SplitSide }

export interface TabDragState {
  tabId: string
  /** The pane in which the drag began. */
  paneId: string
  pinned: boolean
  width: number
  dx: number
  target: TabDropTarget | null
}

type Rect = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

export interface TabStripsSnapshot {
  strips: { paneId: string; rect: Rect; tabs: { id: string; middle: number }[] }[]
  dropArea: Rect | null
}

export function measureTabStrips(): TabStripsSnapshot {
  const strips = [...document.querySelectorAll<HTMLElement>('[data-tab-strip]')].map((strip) => ({
    paneId: strip.dataset.tabStrip ?? '',
    rect: strip.getBoundingClientRect(),
    tabs: [...strip.querySelectorAll<HTMLElement>('[data-tab-id]')].map((tab) => {
      const { left, width } = tab.getBoundingClientRect()
      return { id: tab.dataset.tabId ?? '', middle: left + width / 2 }
    }),
  }))
  return { strips, dropArea: document.querySelector('[data-tab-dropzone]')?.getBoundingClientRect() ?? null }
}

export function tabDropTarget(snapshot: TabStripsSnapshot, tabId: string, x: number, y: number): TabDropTarget | null {
  const strip = snapshot.strips.find(({ rect }) => pointInRect(rect, x, y))
  if (strip) {
    const index = strip.tabs.filter(({ id, middle }) => id !== tabId && x > middle).length
    return { kind: 'strip', paneId: strip.paneId, index }
  }
  const area = snapshot.dropArea
  if (!area || !pointInRect(area, x, y)) return null
  const edge = TAB_EDGE_ZONE_FRACTION * (area.right - area.left)
  if (x <= area.left + edge) return { kind: 'edge', side: 'left' }
  return x >= area.right - edge ? { kind: 'edge', side: 'right' } : null
}

function pointInRect({ left, right, top, bottom }: Rect, x: number, y: number): boolean {
  return x >= left && x <= right && y >= top && y <= bottom
}

export function tabDropAction(
  state: PageTabsState,
  tabId: string,
  target: TabDropTarget,
  hideMain: boolean,
): PageTabsAction {
  if (target.kind === 'edge') return { type: 'split', tabId, side: target.side }
  const pane = findPane(state, target.paneId)
  const index = pane ? paneTabIndex(pane, target.index, hideMain) : undefined
  return { type: 'moveToPane', tabId, pane: target.paneId, index }
}

/** Returns by how many pixels each of the pane's tabs is away from its place during a drag. */
export function tabShifts(pane: TabPane, drag: TabDragState | null, hideMain: boolean): number[] {
  if (!drag) return pane.tabs.map(() => 0)
  const { target, width, dx } = drag
  const others = pane.tabs.filter(({ id }) => id !== drag.tabId)
  const own = pane.tabs.findIndex(({ id }) => id === drag.tabId)
  // A tab from the other pane moves the others as if it came from the end.
  const from = own < 0 ? pane.tabs.length : own
  const isHere = target?.kind === 'strip' && target.paneId === pane.id
  const to = isHere ? tabInsertIndex(others, drag.pinned, paneTabIndex(pane, target.index, hideMain)) : from
  return pane.tabs.map((_tab, place) => {
    if (place === from) return dx
    if (from < place && place <= to) return -width
    return to <= place && place < from ? width : 0
  })
}
