// The page's own storage, for how things are arranged on the screen. Without it the interface forgets, but works.

import { isRecord } from '@quillmere/core/isRecord.ts'

export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function store(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {
    // The arrangement holds until the page is left.
  }
}

/** For what can be folded: open unless it was folded. */
export function readOpenFlag(key: string): boolean {
  return readStored(key) !== 'false'
}

/** Empty for whatever is no JSON object. */
export function readStoredRecord(key: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readStored(key) ?? '{}')
    return isRecord(stored) ? stored : {}
  } catch {
    return {}
  }
}
