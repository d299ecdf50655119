// How the home arranges the topics. One record serves every wiki folder, and each change is stored at once.

import { isRecord } from '@quillmere/core/isRecord.ts'
import { useState } from 'react'
import { readStoredRecord, store } from '../../platform/pageStorage.ts'
import { TOPIC_STATUS_ORDER } from '../../wiki/topics/topicStatus.ts'
import type { TopicStatus } from '../../wiki/wikiIndex.ts'

const TOPICS_DISPLAY_KEY = 'velto.topicsDisplay'

export const TOPICS_LAYOUTS = ['folder', 'list', 'board'] as const
const TOPICS_GROUPINGS = ['status', 'none'] as const
const TOPICS_SORTS = ['recent', 'name'] as const

export interface TopicsDisplayPrefs {
  layout: (typeof TOPICS_LAYOUTS)[number]
  /** Applies to the layout "folder" only. */
  group: (typeof TOPICS_GROUPINGS)[number]
  sort: (typeof TOPICS_SORTS)[number]
  /** Applies to the bands of folders and the columns of the board. A status without an entry is expanded. */
  collapsed: Readonly<Partial<Record<TopicStatus, boolean>>>
}

export function defaultTopicsDisplay(): TopicsDisplayPrefs {
  return { layout: 'folder', group: 'status', sort: 'recent', collapsed: { 已回答: true } }
}

/** An invalid field gets its default; the other fields keep their stored values. */
export function readTopicsDisplay(): TopicsDisplayPrefs {
  const defaults = defaultTopicsDisplay()
  const { layout, group, sort, collapsed } = readStoredRecord(TOPICS_DISPLAY_KEY)
  const isFlag = ([key, value]: [string, unknown]) =>
    TOPIC_STATUS_ORDER.some((status) => status === key) && typeof value === 'boolean'
  return {
    layout: TOPICS_LAYOUTS.find((known) => known === layout) ?? defaults.layout,
    group: TOPICS_GROUPINGS.find((known) => known === group) ?? defaults.group,
    sort: TOPICS_SORTS.find((known) => known === sort) ?? defaults.sort,
    collapsed: isRecord(collapsed) ? Object.fromEntries(Object.entries(collapsed).filter(isFlag)) : defaults.collapsed,
  }
}

export function writeTopicsDisplay(prefs: TopicsDisplayPrefs): void {
  store(TOPICS_DISPLAY_KEY, JSON.stringify(prefs))
}

export interface TopicsDisplayActions {
  update(change: (prefs: TopicsDisplayPrefs) => Partial<TopicsDisplayPrefs>): void
  toggleCollapsed(status: TopicStatus): void
  expand(status: TopicStatus): void
  reset(): void
}

/** The actions stay the same for as long as the view is shown. */
export function useTopicsDisplay(): { prefs: TopicsDisplayPrefs; display: TopicsDisplayActions } {
  const [prefs, setPrefs] = useState(readTopicsDisplay)
  const [display] = useState((): TopicsDisplayActions => {
    let current = prefs
    const update: TopicsDisplayActions['update'] = (change) => {
      current = { ...current, ...change(current) }
      writeTopicsDisplay(current)
      setPrefs(current)
    }
    const collapse = (status: TopicStatus, isCollapsed: boolean) =>
      update(({ collapsed }) => ({ collapsed: { ...collapsed, [status]: isCollapsed } }))
    return {
      update,
      toggleCollapsed: (status) => collapse(status, !current.collapsed[status]),
      expand: (status) => current.collapsed[status] && collapse(status, false),
      reset: () => update(defaultTopicsDisplay),
    }
  })
  return { prefs, display }
}
