// The page's local storage, for the arrangement of the screen. When it fails, the arrangement is forgotten.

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
    // The arrangement is kept until the page is closed.
  }
}

/** Returns whether a part that can be folded is open: true unless the user has folded it. */
export function readOpenFlag(key: string): boolean {
  return readStored(key) !== 'false'
}

/** Returns an empty record when the stored text is not a JSON object. */
export function readStoredRecord(key: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readStored(key) ?? '{}')
    return isRecord(stored) ? stored : {}
  } catch {
    return {}
  }
}
