// The retired `relations` block of a page's header. It is still read, but never written.

import type { HeaderData, HeaderValue } from './yamlSubset.ts'

export const LEGACY_RELATION_KEYS = ['parent', 'children', 'related', 'depends_on', 'conflicts_with'] as const

export type LegacyRelations = Record<(typeof LEGACY_RELATION_KEYS)[number], string[]>

/** Returns null when the header has no `relations` key. */
export function legacyRelationsOf({ relations }: HeaderData): LegacyRelations | null {
  if (relations === undefined) return null
  const nested = typeof relations === 'string' || Array.isArray(relations) ? {} : relations
  return Object.fromEntries(LEGACY_RELATION_KEYS.map((key) => [key, headerList(nested[key]) ?? []])) as LegacyRelations
}

/** Returns a single name as a list of one, and null for nested keys. */
export function headerList(value: HeaderValue = []): string[] | null {
  if (typeof value === 'string') return value.trim() === '' ? [] : [value.trim()]
  return Array.isArray(value) ? value : null
}
