// The chosen wiki folder, and what its pages tell the rest of the interface.

import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { create } from 'zustand'
import { getWikiRoot, listTree, pickWikiRoot } from './wikiService.ts'

export interface RelMove {
  from: string
  to: string
}

export interface ExternalWrite {
  rel: string
  /** The time of the note, which no two notes share. */
  at: number
}

interface WikiState {
  /** The chosen folder; null until one is chosen, or read. */
  root: string | null
  /** False at the start, until the setting has been read. */
  isRootKnown: boolean
  /** The last listing of the root, unsorted. */
  tree: readonly WikiTreeEntry[]
  /** True while some open view has edits that could not be saved. */
  dirty: boolean
  /**
   * The last write by something other than an editor. A component that selects this sees only the last of several in a
   * row: use `onExternalWrite`.
   */
  lastExternalWrite: ExternalWrite | null
  lastRelMoves: { root: string; moves: readonly RelMove[]; at: number } | null
  loadRoot(): Promise<void>
  /** Asks the user for a folder. Fails when that folder cannot be seeded. */
  chooseRoot(): Promise<void>
  refreshTree(): Promise<void>
  /** Each view names itself as `owner`, by any value of its own; `dirty` stays set until the last has taken it back. */
  setDirty(dirty: boolean, owner?: unknown): void
  /** Tells open views that a page was written by something other than its editor. */
  noteExternalWrite(rel: string): void
  /** Tells open views that pages have new paths. */
  noteRelMoves(root: string, moves: readonly RelMove[]): void
}

const dirtyOwners = new Set<unknown>()
let listingsBegun = 0
let listingShown = 0
let lastNoteAt = 0

export const useWikiStore = create<WikiState>()((set, get) => {
  function showRoot(root: string | null): Promise<void> {
    if (root !== get().root || !get().isRootKnown) set({ root, isRootKnown: true, tree: [] })
    return get().refreshTree()
  }

  return {
    root: null,
    isRootKnown: false,
    tree: [],
    dirty: false,
    lastExternalWrite: null,
    lastRelMoves: null,
    loadRoot: async () => showRoot(await getWikiRoot().catch(() => null)),
    async chooseRoot() {
      const root = await pickWikiRoot()
      if (root !== null) await showRoot(root)
    },
    async refreshTree() {
      const { root } = get()
      const listing = ++listingsBegun
      const tree = root === null ? [] : await listTree(root).catch(() => [])
      if (listing < listingShown || root !== get().root) return
      listingShown = listing
      set({ tree })
    },
    setDirty(dirty, owner) {
      if (dirty) dirtyOwners.add(owner)
      else dirtyOwners.delete(owner)
      set({ dirty: dirtyOwners.size > 0 })
    },
    noteExternalWrite: (rel) => set({ lastExternalWrite: { rel, at: nextNoteTime() } }),
    noteRelMoves(root, moves) {
      if (moves.length > 0) set({ lastRelMoves: { root, moves, at: nextNoteTime() } })
    },
  }
})

/**
 * Calls `listener` once for every noted write, however quickly they follow each other. Returns the function that stops
 * this.
 */
export function onExternalWrite(listener: (write: ExternalWrite) => void): () => void {
  return useWikiStore.subscribe(({ lastExternalWrite }, before) => {
    if (lastExternalWrite && lastExternalWrite !== before.lastExternalWrite) listener(lastExternalWrite)
  })
}

function nextNoteTime(): number {
  lastNoteAt = Math.max(Date.now(), lastNoteAt + 1)
  return lastNoteAt
}
