// What the table of sources is filtered and sorted by. It outlives the page, so that one comes back to the same list.

import { create } from 'zustand'
import type { MaterialSort } from './materialList.ts'

interface MaterialsFilterState {
  query: string
  formats: readonly string[]
  /** Paths of topic pages, or `UNCLASSIFIED_FILTER`. */
  topics: readonly string[]
  sort: MaterialSort
  setQuery(query: string): void
  setFormats(formats: readonly string[]): void
  setTopics(topics: readonly string[]): void
  setSort(sort: MaterialSort): void
  /** Leaves the query and the order. */
  clearFilters(): void
}

export const useMaterialsFilterStore = create<MaterialsFilterState>()((set) => ({
  query: '',
  formats: [],
  topics: [],
  sort: 'newest',
  setQuery: (query) => set({ query }),
  setFormats: (formats) => set({ formats }),
  setTopics: (topics) => set({ topics }),
  setSort: (sort) => set({ sort }),
  clearFilters: () => set({ formats: [], topics: [] }),
}))
