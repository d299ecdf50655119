// The topics kept at hand in the sidebar, one list for each wiki folder, and which of its sections are open.
// Pins are view state: they never touch the folder itself.

import { create } from 'zustand'
import { readOpenFlag, readStoredRecord, store } from '../../platform/pageStorage.ts'
import type { WikiPageEntry } from '../wikiIndex.ts'

const PINS_KEY = 'velto.topicPins'
const TOPICS_OPEN_KEY = 'velto.sidebar.topicsOpen'
const PINNED_OPEN_KEY = 'velto.sidebar.pinnedOpen'
const PIN_SEED_COUNT = 3

/** The paths of the pinned topics, in their order, by wiki folder. */
export type TopicPins = Readonly<Record<string, readonly string[]>>

interface TopicPinsState {
  pins: TopicPins
  topicsOpen: boolean
  pinnedOpen: boolean
  setTopicsOpen(open: boolean): void
  setPinnedOpen(open: boolean): void
  pin(root: string, rel: string): void
  unpin(root: string, rel: string): void
  /** Moves a topic. An index beyond either end means that end. */
  move(root: string, rel: string, index: number): void
  setRels(root: string, rels: readonly string[]): void
  renameRel(root: string, from: string, to: string): void
  removeRel(root: string, rel: string): void
  /** Gives a folder that is seen for the first time the topics that were worked on last. */
  seedIfAbsent(root: string, topics: ReadonlyArray<Pick<WikiPageEntry, 'rel' | 'status' | 'mtimeMs'>>): void
}

export const useTopicPinsStore = create<TopicPinsState>()((set, get) => {
  /**
   * Changes a folder's pins. Nothing changes when `next` returns its argument, but a new folder is then stored, and
   * gets no first pins later.
   */
  function change(root: string, next: (rels: readonly string[]) => readonly string[]): void {
    const { pins } = get()
    const rels = next(pins[root] ?? [])
    if (rels === pins[root]) return
    const changed = { ...pins, [root]: rels }
    set({ pins: changed })
    store(PINS_KEY, JSON.stringify(changed))
  }
  const unpin = (root: string, rel: string) =>
    change(root, (rels) => (rels.includes(rel) ? rels.filter((other) => other !== rel) : rels))

  return {
    pins: readPins(),
    topicsOpen: readOpenFlag(TOPICS_OPEN_KEY),
    pinnedOpen: readOpenFlag(PINNED_OPEN_KEY),
    setTopicsOpen(topicsOpen) {
      set({ topicsOpen })
      store(TOPICS_OPEN_KEY, String(topicsOpen))
    },
    setPinnedOpen(pinnedOpen) {
      set({ pinnedOpen })
      store(PINNED_OPEN_KEY, String(pinnedOpen))
    },
    pin: (root, rel) => change(root, (rels) => (rels.includes(rel) ? rels : [...rels, rel])),
    unpin,
    move: (root, rel, index) =>
      change(root, (rels) => {
        if (!rels.includes(rel)) return rels
        const others = rels.filter((other) => other !== rel)
        const moved = others.toSpliced(Math.max(0, index), 0, rel)
        return moved.every((other, place) => other === rels[place]) ? rels : moved
      }),
    setRels: (root, rels) => change(root, () => [...rels]),
    renameRel: (root, from, to) =>
      change(root, (rels) => {
        if (!rels.includes(from) || from === to) return rels
        if (rels.includes(to)) return rels.filter((rel) => rel !== from)
        return rels.map((rel) => (rel === from ? to : rel))
      }),
    removeRel: unpin,
    seedIfAbsent(root, topics) {
      if (get().pins[root]) return
      const latest = topics
        .filter(({ status }) => status === '部分回答')
        .sort((a, b) => (b.mtimeMs ?? 0) - (a.mtimeMs ?? 0))
        .slice(0, PIN_SEED_COUNT)
      change(root, () => latest.map(({ rel }) => rel))
    },
  }
})

function readPins(): TopicPins {
  const lists = Object.entries(readStoredRecord(PINS_KEY)).flatMap(([root, rels]) =>
    Array.isArray(rels) ? [[root, rels.filter((rel) => typeof rel === 'string')]] : [],
  )
  return Object.fromEntries(lists)
}
