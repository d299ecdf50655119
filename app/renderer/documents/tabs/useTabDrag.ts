// Follows the pointer from a press on a tab until the tab is dropped, or the drag is given up.

import { type PointerEvent as ReactPointerEvent, useCallback, useEffect, useEffectEvent, useState } from 'react'
import { measureTabStrips, type TabDragState, type TabDropTarget, tabDropTarget } from './tabDrop.ts'

/**
 * Counts sideways movement in either direction: 3 px leaves the press a plain click, -4 px starts
 * the drag. Once it has begun, a return to 1 px is still followed.
 */
export const TAB_DRAG_THRESHOLD_PX = 4

export interface TabDrag {
  drag: TabDragState | null
  startDrag(event: ReactPointerEvent<HTMLElement>, tabId: string, paneId: string, pinned: boolean): void
}

export function useTabDrag(onDrop: (tabId: string, target: TabDropTarget) => void): TabDrag {
  const [drag, setDrag] = useState<TabDragState | null>(null)
  const [press, setPress] = useState<Press | null>(null)
  const drop = useEffectEvent(onDrop)

  useEffect(() => {
    if (!press) return
    const { x, snapshot, ...tab } = press
    const { style } = document.body
    const selectionBefore = style.userSelect
    // Kept beside the state so that `release` reads the newest target without waiting for a
    // render. It stays null for a plain click, which therefore drops nothing.
    let last: TabDragState | null = null

    function move({ clientX, clientY }: PointerEvent): void {
      const dx = clientX - x
      if (!last && Math.abs(dx) < TAB_DRAG_THRESHOLD_PX) return
      style.userSelect = 'none'
      last = { ...tab, dx, target: tabDropTarget(snapshot, tab.tabId, clientX, clientY) }
      setDrag(last)
    }
    function end(): void {
      listening.abort()
      style.userSelect = selectionBefore
      setDrag(null)
    }
    function release(): void {
      end()
      if (last?.target) drop(last.tabId, last.target)
    }
    function giveUp(event: KeyboardEvent): void {
      if (event.key !== 'Escape') return
      // This press has ended the drag: it must not go on to close the tab.
      event.preventDefault()
      event.stopPropagation()
      end()
    }

    // One abort removes all four listeners, whichever way the drag ends.
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', release, { signal })
    window.addEventListener('pointercancel', end, { signal })
    // The capture phase comes before the tabs' own key listener on the window, so stopping the
    // event here keeps Escape from it.
    window.addEventListener('keydown', giveUp, { signal, capture: true })
    // A new press or an unmount in mid-drag also restores the text selection and clears the drag.
    // Running `end` a second time changes nothing more.
    return end
  }, [press])

  const startDrag = useCallback<TabDrag['startDrag']>((event, tabId, paneId, pinned) => {
    if (event.button !== 0) return
    // Without the capture, a book's frame would swallow the moves that pass over it.
    event.currentTarget.setPointerCapture?.(event.pointerId)
    const { width } = event.currentTarget.getBoundingClientRect()
    // The strips are measured once, at the press, so tabs that shift aside during the drag do not
    // move the places being aimed at.
    setPress({ tabId, paneId, pinned, width, x: event.clientX, snapshot: measureTabStrips() })
  }, [])

  return { drag, startDrag }
}

interface Press extends Pick<TabDragState, 'tabId' | 'paneId' | 'pinned' | 'width'> {
  x: number
  snapshot: ReturnType<typeof measureTabStrips>
}
