// What the shell and the current view share: where the view puts its buttons, and whether it fills the window.

import { useSyncExternalStore } from 'react'
import { create } from 'zustand'

interface LayoutState {
  /** The part of the top bar into which the current view draws its buttons. */
  actionsSlot: HTMLElement | null
  /** The reader fills the window. */
  readerFocus: boolean
  setActionsSlot(slot: HTMLElement | null): void
  setReaderFocus(focus: boolean): void
}

export const useLayoutStore = create<LayoutState>()((set) => ({
  actionsSlot: null,
  readerFocus: false,
  setActionsSlot: (actionsSlot) => set({ actionsSlot }),
  setReaderFocus: (readerFocus) => set({ readerFocus }),
}))

export const WIDE_LAYOUT_QUERY = '(min-width: 1024px)'

export function isWideLayout(): boolean {
  return typeof window !== 'undefined' && Boolean(window.matchMedia?.(WIDE_LAYOUT_QUERY).matches)
}

/** Returns `isWideLayout`, and renders again when the user resizes the window past that width. */
export function useWideLayout(): boolean {
  return useSyncExternalStore(watchLayout, isWideLayout)
}

function watchLayout(onChange: () => void): () => void {
  const query = window.matchMedia?.(WIDE_LAYOUT_QUERY)
  query?.addEventListener('change', onChange)
  return () => query?.removeEventListener('change', onChange)
}
