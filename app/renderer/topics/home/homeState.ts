// What the home remembers during one visit, and the rules of its selection and its search.

import { createStore, type StoreApi } from 'zustand'
import { rowsBetween } from '../../widgets/rowsBetween.ts'
import type { TopicStatus, WikiPageEntry } from '../../wiki/wikiIndex.ts'
import type { TopicsDisplayPrefs } from './topicsDisplay.ts'

export interface TopicSelection {
  /** The paths of the topics, in the order in which they were selected. */
  selected: ReadonlySet<string>
  /** The topic clicked last: a range reaches from it. */
  anchor: string | null
}

export interface HomeState extends TopicSelection {
  query: string
  mapOn: boolean
  editingRel: string | null
  /** The status with which the new-topic dialog is open; null while it is closed. */
  newTopicStatus: TopicStatus | null
  /** The topics of the delete dialog, which is open while there are any. */
  deleteTargets: readonly WikiPageEntry[]
  deleting: boolean
}

export type HomeStore = StoreApi<HomeState>

export const NO_SELECTION: TopicSelection = { selected: new Set(), anchor: null }

export function createHomeStore(): HomeStore {
  return createStore<HomeState>(() => ({
    ...NO_SELECTION,
    query: '',
    mapOn: false,
    editingRel: null,
    newTopicStatus: null,
    deleteTargets: [],
    deleting: false,
  }))
}

/**
 * Toggles the topic. With `isRange`, selects the topics of `order` from the anchor to this one and deselects none;
 * without an anchor in `order`, selects this one.
 */
export function selectTopic(
  selection: TopicSelection,
  rel: string,
  isRange: boolean,
  order: readonly string[],
): TopicSelection {
  const range = isRange ? rowsBetween(order, selection.anchor, rel) : null
  return { ...selectTopics(selection, range ?? [rel], isRange || !selection.selected.has(rel)), anchor: rel }
}

export function selectTopics(selection: TopicSelection, rels: readonly string[], isOn: boolean): TopicSelection {
  const { selected, anchor } = selection
  return { selected: isOn ? selected.union(new Set(rels)) : selected.difference(new Set(rels)), anchor }
}

/** Filters and sorts `topics`, which come from the index sorted by name. */
export function shownTopics(
  topics: readonly WikiPageEntry[],
  query: string,
  sort: TopicsDisplayPrefs['sort'],
): WikiPageEntry[] {
  const wanted = query.trim().toLowerCase()
  const found = topics.filter(({ title }) => title.toLowerCase().includes(wanted))
  return sort === 'name' ? found : found.sort((a, b) => (b.mtimeMs ?? -1) - (a.mtimeMs ?? -1))
}
