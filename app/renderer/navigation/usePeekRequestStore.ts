// Asks the page of a topic to show another page beside it. The request waits until that topic is shown.

import { create } from 'zustand'

interface PeekRequestState {
  request: { topicRel: string; rel: string } | null
  open(topicRel: string, rel: string): void
  clear(): void
}

export const usePeekRequestStore = create<PeekRequestState>()((set) => ({
  request: null,
  open: (topicRel, rel) => set({ request: { topicRel, rel } }),
  clear: () => set({ request: null }),
}))
