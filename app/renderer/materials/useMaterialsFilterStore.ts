// The filters and the order of the table of sources. They outlive the page, so that the user comes back to the same
// list.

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
  /** Keeps the query and the order. */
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
