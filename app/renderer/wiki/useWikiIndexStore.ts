// The index of the chosen folder's pages, who edited each, and which have changes to review. The store decides when
// the folder is read again and when one page is enough. The reading needs the editor library, so it is loaded on
// first use: the sidebar imports this file at start.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { useEffect } from 'react'
import { create } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { i18n } from '../i18n/index.ts'
import { onReturnToWindow } from '../platform/windowFocus.ts'
import type { PageReviewMark } from './review/pageState.ts'
import type { EditMarks } from './scan/editMarks.ts'
import type { FolderIndexer } from './scan/folderIndexer.ts'
import { useWikiStore } from './useWikiStore.ts'
import { emptyWikiIndex, type WikiIndex } from './wikiIndex.ts'

export const INDEX_DEBOUNCE_MS = 1500
const FOCUS_REFRESH_GAP_MS = 2000

interface WikiIndexState extends EditMarks {
  index: WikiIndex
  /** The folder that the index was built for; null until that has succeeded. */
  indexedRoot: string | null
  /** True while a full refresh is running. */
  loading: boolean
  /** The reason why the last full refresh failed; the index is then the one before. */
  error: string | null
  /** The reason for that failure, such as that the folder is no longer there. */
  errorReason: string | null
  warnings: readonly string[]
  /**
   * Reads the folder. Settles when the index holds all that was written before the call; the marks follow later. Never
   * fails.
   */
  refresh(): Promise<void>
  refreshSoon(): void
  updatePageSoon(rel: string): void
  /** Lays an open editor's unsaved text over the index. */
  applyDraft(rel: string, text: string): void
  setReviewState(rel: string, state: PageReviewMark): void
}

/** The work on one folder. Whatever is still running for a folder that the user has left shows nothing. */
interface FolderWork {
  root: string
  /** Readings take turns, so a later one is never overwritten by an earlier one. */
  inTurn: ReturnType<typeof serialQueue>
  indexer: FolderIndexer | null
  /** A full refresh that has not begun to read: whoever asks for one meanwhile joins it. */
  waitingScan: Promise<void> | null
  /** The time at which the last successful scan began, by `performance.now`. */
  scannedAt: number
}

let currentWork: FolderWork | null = null
let scheduled: { root: string | null; work: 'all' | Set<string> } | null = null
let debounceTimer: ReturnType<typeof setTimeout> | undefined

export const useWikiIndexStore = create<WikiIndexState>()((set, get) => ({
  ...nothingIndexed(),
  async refresh() {
    const { root } = useWikiStore.getState()
    if (root === null) {
      currentWork = null
      set(nothingIndexed())
      return
    }
    if (currentWork?.root !== root) {
      currentWork = {
        root,
        inTurn: serialQueue(),
        indexer: null,
        waitingScan: null,
        scannedAt: Number.NEGATIVE_INFINITY,
      }
      if (get().indexedRoot !== root) set(nothingIndexed())
    }
    const work = currentWork
    work.waitingScan ??= work.inTurn(() => scan(work))
    set({ loading: true, error: null })
    await work.waitingScan
  },
  refreshSoon: () => schedule('all'),
  updatePageSoon: (rel) => schedule(new Set([rel])),
  applyDraft(rel, text) {
    const work = indexedWork()
    if (work?.indexer && !get().loading) showIndex(work.indexer.withDraft(rel, text))
  },
  setReviewState(rel, state) {
    const { reviewStates } = get()
    if (reviewStates.get(rel) !== state) set({ reviewStates: new Map(reviewStates).set(rel, state) })
  },
}))

/**
 * Reads a few pages again, or the whole folder when one of them cannot be read or there is no index yet. Never fails.
 */
export async function refreshWikiPageNow(root: string, ...rels: string[]): Promise<void> {
  if (root !== useWikiStore.getState().root) return
  const work = indexedWork()
  if (!work?.indexer) return useWikiIndexStore.getState().refresh()
  const { indexer } = work
  try {
    await work.inTurn(async () => {
      const index = await indexer.readPages(rels)
      if (isWanted(work)) showIndex(index)
    })
  } catch {
    // The page was most likely deleted or moved, which only a listing shows.
    await useWikiIndexStore.getState().refresh()
  }
}

/** Returns whether the index shows the folder as it was at some moment of the last `ageMs`. */
export function isIndexYoungerThan(ageMs: number): boolean {
  const work = indexedWork()
  return work !== null && performance.now() - work.scannedAt < ageMs
}

/**
 * Loads and indexes the chosen folder, now and whenever the user chooses another. Returns the function that stops this.
 */
export function followWikiRoot(): () => void {
  const stop = useWikiStore.subscribe(({ root }, before) => {
    if (root !== before.root) void useWikiIndexStore.getState().refresh()
  })
  void useWikiStore.getState().loadRoot()
  return stop
}

/**
 * Returns the index for a view that shows pages. It is refreshed when the view appears and when the user comes back to
 * the window.
 */
export function useWikiIndex() {
  const root = useWikiStore((state) => state.root)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `refresh` takes the root from the store
  useEffect(keepFresh, [root])
  return useWikiIndexStore(useShallow(({ indexedRoot: _root, error: _error, setReviewState: _set, ...shown }) => shown))
}

let lastReturn: Event | null = null

function keepFresh(): () => void {
  const { refresh } = useWikiIndexStore.getState()
  let refreshedAt = Date.now()
  void refresh()
  return onReturnToWindow((event) => {
    if (Date.now() - refreshedAt < FOCUS_REFRESH_GAP_MS) return
    refreshedAt = Date.now()
    // Every mounted view hears the same event, and one scan serves them all.
    if (event !== lastReturn) void refresh()
    lastReturn = event
  })
}

async function scan(work: FolderWork): Promise<void> {
  let errorReason: string | null = null
  let startedAt = 0
  const index = await indexerOf(work)
    .finally(() => {
      work.waitingScan = null
      startedAt = performance.now()
    })
    .then((indexer) => indexer.scan())
    .catch((error) => {
      console.warn('[wiki] failed to read the folder:', error)
      errorReason = messageOf(error)
    })
  if (index) work.scannedAt = startedAt
  if (work !== currentWork) return
  const loading = work.waitingScan !== null
  // The user has left the folder, and no scan of the next one has begun that would end `loading` for those who wait.
  if (!isWanted(work)) return useWikiIndexStore.setState({ loading })
  useWikiIndexStore.setState(
    index
      ? { index, warnings: index.warnings, indexedRoot: work.root, loading, error: null }
      : { loading, error: i18n.t('map:index.readFailed'), errorReason },
  )
}

async function indexerOf(work: FolderWork): Promise<FolderIndexer> {
  work.indexer ??= (await import('./scan/folderIndexer.ts')).createFolderIndexer(work.root, {
    isWanted: () => isWanted(work),
    index: () => useWikiIndexStore.getState().index,
    marks: () => useWikiIndexStore.getState(),
    showMarks(marks) {
      const { attribution, reviewStates } = useWikiIndexStore.getState()
      if (marks.attribution !== attribution || marks.reviewStates !== reviewStates) useWikiIndexStore.setState(marks)
    },
  })
  return work.indexer
}

function schedule(work: 'all' | Set<string>): void {
  const { root } = useWikiStore.getState()
  const earlier = scheduled?.root === root ? scheduled.work : []
  scheduled = { root, work: work === 'all' || earlier === 'all' ? 'all' : new Set([...earlier, ...work]) }
  restartDebounce()
}

function restartDebounce(): void {
  clearTimeout(debounceTimer)
  debounceTimer = setTimeout(
    () => (useWikiIndexStore.getState().loading ? restartDebounce() : runScheduled()),
    INDEX_DEBOUNCE_MS,
  )
}

function runScheduled(): void {
  if (!scheduled) return
  const { root, work } = scheduled
  scheduled = null
  if (work === 'all' || root !== indexedWork()?.root) void useWikiIndexStore.getState().refresh()
  else for (const rel of work) void refreshWikiPageNow(root, rel)
}

function isWanted(work: FolderWork): boolean {
  return work === currentWork && work.root === useWikiStore.getState().root
}

/** Returns the work on the chosen folder, or null until that has an index. */
function indexedWork(): FolderWork | null {
  const isIndexed = currentWork?.root === useWikiIndexStore.getState().indexedRoot
  return currentWork && isIndexed && isWanted(currentWork) ? currentWork : null
}

function showIndex(index: WikiIndex): void {
  if (index !== useWikiIndexStore.getState().index) useWikiIndexStore.setState({ index, warnings: index.warnings })
}

function nothingIndexed() {
  return {
    index: emptyWikiIndex(),
    indexedRoot: null,
    loading: false,
    error: null,
    errorReason: null,
    warnings: [],
    attribution: new Map(),
    reviewStates: new Map(),
  }
}
