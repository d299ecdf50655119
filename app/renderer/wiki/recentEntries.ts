// Keeps the pages and sources that were opened last, newest first, in one list for each wiki folder.

import { readStored, store } from '../platform/pageStorage.ts'

export interface RecentEntry {
  kind: 'wiki' | 'reader' | 'outputDoc'
  /** The path of a page, or the id of a source. */
  key: string
}

const RECENT_LIMIT = 20

export function readRecentEntries(root: string | null): RecentEntry[] {
  try {
    const stored: unknown = JSON.parse(readStored(storageKey(root)) ?? '[]')
    return Array.isArray(stored) ? distinct(stored.filter(isRecentEntry)) : []
  } catch {
    return []
  }
}

export function pushRecentEntry(root: string | null, entry: RecentEntry): RecentEntry[] {
  const entries = distinct([entry, ...readRecentEntries(root)])
  store(storageKey(root), JSON.stringify(entries))
  return entries
}

/** A renamed page keeps its position in the recent list. */
export function renameRecentEntry(root: string | null, oldRel: string, entry: RecentEntry): void {
  const entries = readRecentEntries(root)
  const moved = entries.map((other) => (other.kind !== 'reader' && other.key === oldRel ? entry : other))
  if (moved.includes(entry)) store(storageKey(root), JSON.stringify(distinct(moved)))
}

function storageKey(root: string | null): string {
  return `velto.recent:${root ?? ''}`
}

function distinct(entries: readonly RecentEntry[]): RecentEntry[] {
  const byKey = new Map<string, RecentEntry>()
  for (const { kind, key } of entries) {
    if (!byKey.has(`${kind}:${key}`)) byKey.set(`${kind}:${key}`, { kind, key })
  }
  return [...byKey.values()].slice(0, RECENT_LIMIT)
}

function isRecentEntry(value: unknown): value is RecentEntry {
  const { kind, key } = (value ?? {}) as Partial<RecentEntry>
  return (kind === 'wiki' || kind === 'reader' || kind === 'outputDoc') && typeof key === 'string' && key !== ''
}
