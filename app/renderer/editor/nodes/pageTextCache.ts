// The texts of cited pages, kept for a moment: twenty excerpts of one page read it once.

import { pageWriteKey } from '../../wiki/changePage.ts'
import { readFile } from '../../wiki/wikiService.ts'

const PAGE_TEXT_CACHE_MS = 30_000

const cache = new Map<string, { rel: string; at: number; text: Promise<string> }>()
const pendingChanges = new Map<string, Promise<unknown>>()

export function readPageTextCached(root: string, rel: string): Promise<string> {
  const now = Date.now()
  for (const [key, { at }] of cache) if (now - at >= PAGE_TEXT_CACHE_MS) cache.delete(key)

  const key = pageWriteKey(root, rel)
  const cached = cache.get(key)
  if (cached) return cached.text
  const text = Promise.resolve(pendingChanges.get(key)).then(() => readFile(root, rel))
  cache.set(key, { rel, at: now, text })
  text.catch(() => cache.get(key)?.text === text && cache.delete(key))
  return text
}

/**
 * Lets the page's text be read again, but only when `change` has ended: until then it lacks the words that were just
 * cited.
 */
export function delayPageReads(root: string, rel: string, change: Promise<unknown>): void {
  const key = pageWriteKey(root, rel)
  const ended = Promise.allSettled([pendingChanges.get(key), change])
  pendingChanges.set(key, ended)
  cache.delete(key)
  void ended.then(() => pendingChanges.get(key) === ended && pendingChanges.delete(key))
}

export function forgetCachedPageText(rel: string): void {
  for (const [key, entry] of cache) if (entry.rel === rel) cache.delete(key)
}
