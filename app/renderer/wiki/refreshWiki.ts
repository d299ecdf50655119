// Brings what the interface knows of the folder up to date, around an operation that changes it.

import { i18n } from '../i18n/index.ts'
import { refreshWikiPageNow, useWikiIndexStore } from './useWikiIndexStore.ts'
import { useWikiStore } from './useWikiStore.ts'
import type { WikiIndex } from './wikiIndex.ts'

/** The most pages for which updating the index page by page is quicker than one scan. */
const FEW_PAGES = 4

/** Reads the folder again. Call this after pages were created, moved or deleted. Never fails. */
export async function refreshWikiTreeAndIndex(): Promise<void> {
  await Promise.allSettled([useWikiStore.getState().refreshTree(), useWikiIndexStore.getState().refresh()])
}

/**
 * Reads these pages again. Call this after they were changed in place. The user need not wait for a large folder's
 * scan, which follows. Never fails.
 */
export async function refreshChangedPages(root: string, rels: readonly string[]): Promise<void> {
  const { refresh, refreshSoon } = useWikiIndexStore.getState()
  if (rels.length === 0 || rels.length > FEW_PAGES) return refresh()
  await refreshWikiPageNow(root, ...rels)
  refreshSoon()
}

/** Returns the index of the folder as it is now, for an operation that would do harm on an older one, or fails. */
export async function freshWikiIndex(root: string): Promise<WikiIndex> {
  await useWikiIndexStore.getState().refresh()
  const { index, indexedRoot, error, errorReason } = useWikiIndexStore.getState()
  if (error !== null || indexedRoot !== root) throw new Error(errorReason ?? i18n.t('map:index.readFailed'))
  return index
}
