// The chosen wiki folder, and what its pages tell the rest of the interface.

import { create } from 'zustand'
import { readSetting } from '../db/settings.ts'

export interface RelMove {
  from: string
  to: string
}

interface WikiState {
  /** Null until one is chosen, or read. */
  root: string | null
  /** The open page has edits that could not be saved. */
  dirty: boolean
  lastRelMoves: { root: string; moves: readonly RelMove[]; at: number } | null
  loadRoot(): Promise<void>
  setDirty(dirty: boolean): void
  /** Tells open views that pages have new paths. */
  noteRelMoves(root: string, moves: readonly RelMove[]): void
}

export const useWikiStore = create<WikiState>()((set) => ({
  root: null,
  dirty: false,
  lastRelMoves: null,
  async loadRoot() {
    const root = await readSetting('wiki_root').catch(() => null)
    set({ root: root || null })
  },
  setDirty: (dirty) => set({ dirty }),
  noteRelMoves: (root, moves) => {
    if (moves.length > 0) set({ lastRelMoves: { root, moves, at: Date.now() } })
  },
}))
