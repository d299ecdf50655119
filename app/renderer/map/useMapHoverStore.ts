// The one node under the pointer, shared by a topic's small map and the rows listed below it.

import { create } from 'zustand'

interface MapHoverState {
  id: string | null
  set(id: string | null): void
}

export const useMapHoverStore = create<MapHoverState>()((set) => ({
  id: null,
  set: (id) => set((state) => (state.id === id ? state : { id })),
}))
