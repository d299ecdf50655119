// The keys of the tabs: Escape and Cmd/Ctrl-W close one, Cmd/Ctrl-Shift-T brings it back, Cmd/Ctrl-1 to 9 choose one.

import { useEffect, useEffectEvent } from 'react'
import { isComposing, isEditableTarget, isFullMapOpen, isInPopup } from '../../widgets/keyEvents.ts'
import type { PageTabsAction } from '../../wiki/tabs/pageTabsReducer.ts'
import { findPane, focusedTab, type PageTabsState } from '../../wiki/tabs/tabsState.ts'

export function useTabKeys(enabled: boolean, state: PageTabsState, dispatch: (action: PageTabsAction) => void): void {
  function closeFocusedTab(): void {
    const tab = focusedTab(state)
    if (tab && !tab.pinned) dispatch({ type: 'close', tabId: tab.id })
  }

  function chooseTab(digit: number): void {
    const tab = findPane(state, state.focusedPane)?.tabs.at(digit === 9 ? -1 : digit - 1)
    if (tab) dispatch({ type: 'activate', pane: state.focusedPane, tabId: tab.id })
  }

  function commandOf(event: KeyboardEvent): (() => void) | null {
    if (!(event.metaKey || event.ctrlKey) || event.altKey) return null
    const key = event.key.toLowerCase()
    if (event.shiftKey) return key === 't' ? () => dispatch({ type: 'reopenClosed' }) : null
    if (key === 'w') return closeFocusedTab
    return /^[1-9]$/.test(key) ? () => chooseTab(Number(key)) : null
  }

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key === 'Escape' && isFreeEscape(event)) closeFocusedTab()
    const command = commandOf(event)
    if (!command) return
    // The key is also taken when the tabs are covered: left to the browser, Control-W would close the window.
    event.preventDefault()
    if (!isFullMapOpen()) command()
  })

  useEffect(() => {
    if (!enabled) return
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [enabled])
}

/** Returns whether an Escape may close a tab: not if it has done something else, or is only held down. */
function isFreeEscape(event: KeyboardEvent): boolean {
  return !(event.defaultPrevented || event.repeat || isComposing(event) || isEditableTarget(event) || isInPopup(event))
}
