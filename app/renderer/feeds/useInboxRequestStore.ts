// Requests from other screens to show something in the feeds screen. Whoever carries one out clears it by its number,
// so that a newer request is never lost.

import { create } from 'zustand'

interface InboxRequestState {
  /** An item to open; in the background it does not take the focus. */
  request: { itemId: string; background: boolean; seq: number } | null
  /** A day's briefing to open, as YYYY-MM-DD. */
  digest: { date: string; seq: number } | null
  /** Grows with each request to show the list again. */
  listSeq: number
  open(itemId: string, options?: { background?: boolean }): void
  clear(seq: number): void
  openDigest(date: string): void
  clearDigest(seq: number): void
  showList(): void
}

let lastSeq = 0

export const useInboxRequestStore = create<InboxRequestState>()((set) => ({
  request: null,
  digest: null,
  listSeq: 0,
  open: (itemId, { background = false } = {}) => set({ request: { itemId, background, seq: ++lastSeq } }),
  clear: (seq) => set(({ request }) => (request?.seq === seq ? { request: null } : {})),
  openDigest: (date) => set({ digest: { date, seq: ++lastSeq } }),
  clearDigest: (seq) => set(({ digest }) => (digest?.seq === seq ? { digest: null } : {})),
  showList: () => set(({ listSeq }) => ({ listSeq: listSeq + 1 })),
}))

export function requestOpenFeedItem(itemId: string, background = false): void {
  useInboxRequestStore.getState().open(itemId, { background })
}
