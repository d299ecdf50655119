// Reads what a page's header says about it. A value of the wrong shape keeps its default and gives a warning, which is
// Chinese in every language of the interface, like all texts about the files.

import { headerList, legacyRelationsOf } from '@quillmere/core/wiki/legacyRelations.ts'
import type { HeaderData } from '@quillmere/core/wiki/yamlSubset.ts'
import type { TopicStatus } from '../wikiIndex.ts'

export const QUESTION_STATUSES: readonly TopicStatus[] = ['未解答', '部分回答', '已回答']

export interface PageMeta {
  status: TopicStatus
  /** The date as written, normally YYYY-MM-DD. */
  createdAt: string | null
  /** The names of the pages that were merged into this one. */
  mergedFrom: string[]
  /** The name of the page's topic, as written. */
  topic: string | null
  /** True if the header still has a `relations` key. */
  legacyRelations: boolean
  /** The source that an excerpt page belongs to. */
  bookId: string | null
  /** The sources that a topic holds. */
  bookIds: string[]
}

export function emptyMeta(): PageMeta {
  return {
    status: '未解答',
    createdAt: null,
    mergedFrom: [],
    topic: null,
    legacyRelations: false,
    bookId: null,
    bookIds: [],
  }
}

export function toWikiMeta(data: HeaderData): { meta: PageMeta; warnings: string[] } {
  const warnings: string[] = []

  function status(): TopicStatus {
    const value = data.status ?? ''
    if (typeof value !== 'string') warnings.push('status 不是标量，按未解答处理')
    else if (value.trim() !== '') {
      const known = QUESTION_STATUSES.find((candidate) => candidate === value.trim())
      if (known) return known
      warnings.push(`status 非法值「${value.trim()}」，按未解答处理`)
    }
    return '未解答'
  }

  function text(key: string): string | null {
    const value = data[key] ?? ''
    if (typeof value === 'string') return value.trim() || null
    warnings.push(`${key} 不是标量，已忽略`)
    return null
  }

  function names(key: string): string[] {
    const list = headerList(data[key])
    if (!list) warnings.push(`${key} 不是列表，已忽略`)
    return list ?? []
  }

  function ids(key: string): string[] {
    const value = data[key] ?? []
    if (Array.isArray(value)) return distinctIds(value)
    warnings.push(`${key} 不是字符串数组，已忽略`)
    return []
  }

  const relations = legacyRelationsOf(data)
  const meta: PageMeta = {
    status: status(),
    createdAt: text('created_at'),
    bookId: text('book_id'),
    topic: text('topic') ?? relations?.parent[0] ?? null,
    mergedFrom: names('merged_from'),
    bookIds: ids('book_ids'),
    legacyRelations: relations !== null,
  }
  return { meta, warnings }
}

/** Trims the ids, and leaves out empty ones and repetitions. */
export function distinctIds(ids: readonly string[]): string[] {
  return [...new Set(ids.map((id) => id.trim()).filter(Boolean))]
}
