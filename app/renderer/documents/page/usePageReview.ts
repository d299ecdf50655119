// The review of the assistant's changes on one open page: what is pending, and keeping or undoing it.
// The page's saves reach it through `recordUserSave` in reviewSnapshots.ts.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { withPagesHeld } from '../../wiki/pageWriteHolds.ts'
import { isReviewablePageType, type PageReviewMark } from '../../wiki/review/pageState.ts'
import {
  acceptReviewChange,
  type ReviewChange,
  revertAllReviewChanges,
  revertReviewChange,
} from '../../wiki/review/reviewModel.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { WikiPageType } from '../../wiki/wikiIndex.ts'
import {
  changesOf,
  collapseCleanSnapshot,
  loadSnapshot,
  onUserSave,
  type ReviewedText,
  storeSnapshot,
  writeReverted,
} from './reviewSnapshots.ts'

export interface PageReview {
  /** Null while the page is not reviewed, or its snapshot is not known yet. */
  state: PageReviewMark | null
  /** The page has just been opened, and whether it has changes is still being read. */
  isLoading: boolean
  changes: readonly ReviewChange[]
  snapshot: string | null
  busy: boolean
  accept(changeId: string): Promise<void>
  revert(changeId: string): Promise<void>
  acceptAll(): Promise<void>
  revertAll(): Promise<void>
  /** Stores the new snapshot that the live review has worked out in the editor. */
  acceptSnapshot(snapshot: string): Promise<void>
}

type Failure = 'keepFailed' | 'revertFailed' | 'markFailed'

const NO_CHANGES: readonly ReviewChange[] = []

/**
 * `key` stays the same while the page is renamed, and so does its review. `content` is the page as it was last loaded or
 * saved; null while it loads.
 */
export function usePageReview(
  { key, rel }: { key: number; rel: string },
  content: string | null,
  pageType: WikiPageType | null | undefined,
  onReverted: (text: string) => void,
  { always = false }: { always?: boolean | undefined } = {},
): PageReview {
  const root = useWikiStore((store) => store.root)
  const { known, isLoading, remember } = useKnownSnapshot(
    always || isReviewablePageType(pageType) ? root : null,
    key,
    rel,
    content,
  )
  const snapshot = known?.snapshot ?? null
  const changes = useMemo(() => (known ? changesOf(known, rel) : NO_CHANGES), [known, rel])
  const [busy, setBusy] = useState(false)
  const isRunning = useRef(false)

  async function runAlone(failure: Failure, operation: () => Promise<void>): Promise<void> {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    try {
      await operation()
    } catch (error) {
      report(error, failure)
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  async function keep(failure: Failure, newSnapshot: (snapshot: string, text: string) => string): Promise<void> {
    if (!root || content === null || snapshot === null) return
    await runAlone(failure, async () => {
      const kept = collapseCleanSnapshot(newSnapshot(snapshot, content), content, rel)
      remember(await storeSnapshot(root, rel, content, kept))
    })
  }

  async function undo(newText: (text: string, snapshot: string) => string): Promise<void> {
    if (!root || content === null || snapshot === null) return
    await runAlone('revertFailed', () =>
      withPagesHeld(root, [rel], async () => {
        const text = newText(content, snapshot)
        const left = collapseCleanSnapshot(snapshot, text, rel)
        await writeReverted(root, rel, content, text, left)
        if (remember({ text, snapshot: left })) onReverted(text)
      }),
    )
  }

  /** The view shows the new snapshot at once, so that the next click already builds on it. */
  async function storeShown(newSnapshot: string): Promise<void> {
    if (!root || content === null) return
    remember({ text: content, snapshot: newSnapshot })
    const stored = await storeSnapshot(root, rel, content, newSnapshot)
    if (stored.text !== content) remember(stored)
  }

  return {
    state: snapshot === null ? null : changes.length > 0 ? 'dirty' : 'clean',
    isLoading,
    changes,
    snapshot,
    busy,
    accept: (changeId) => keep('keepFailed', (snapshot, text) => acceptReviewChange(snapshot, text, changeId)),
    acceptAll: () => keep('markFailed', (_snapshot, text) => text),
    revert: (changeId) => undo((text, snapshot) => revertReviewChange(text, snapshot, changeId)),
    revertAll: () => undo(revertAllReviewChanges),
    acceptSnapshot: (newSnapshot) => storeShown(newSnapshot).catch((error) => report(error, 'keepFailed')),
  }
}

/**
 * Returns the snapshot that belongs to `content`, or none while that is being read. A snapshot beside another text
 * would show the user's own words as the assistant's. `root` is null while the review is off.
 */
function useKnownSnapshot(root: string | null, pageKey: number, rel: string, content: string | null) {
  const key = root && `${root}\0${pageKey}`
  // The newest text comes first. The one before it stays, since the view takes a saved text a moment after the save.
  const [recent, setRecent] = useState<Array<ReviewedText & { key: string }>>([])
  const shownKey = useRef<string | null>(null)

  /** Returns false when the view has gone on to another page. */
  function remember(page: ReviewedText): boolean {
    if (!key || shownKey.current !== key) return false
    setRecent((pages) => [{ ...page, key }, ...pages.filter(({ text }) => text !== page.text).slice(0, 1)])
    return true
  }
  const rememberLatest = useEffectEvent(remember)
  const isNewest = recent[0]?.key === key && recent[0]?.text === content
  const needsReading = useEffectEvent(() => !isNewest)

  useEffect(() => {
    shownKey.current = key
    return () => {
      shownKey.current = null
      setRecent([])
    }
  }, [key])
  useEffect(() => (root ? onUserSave(root, rel, (saved) => rememberLatest(saved)) : undefined), [root, rel])

  // The snapshot is read again after a change from elsewhere: a rename, for example, may have rewritten it too.
  useEffect(() => {
    if (!root || content === null || !needsReading()) return
    let isCurrent = true
    void loadSnapshot(root, rel)
      // The page is shown without a review; its changes stay pending.
      .catch(() => null)
      .then((snapshot) => isCurrent && rememberLatest({ text: content, snapshot }))
    return () => {
      isCurrent = false
    }
  }, [root, rel, content])

  const known = recent.find((page) => page.key === key && page.text === content)
  return { known, isLoading: key !== null && recent[0]?.key !== key, remember }
}

function report(error: unknown, failure: Failure): void {
  toast.error(errorMessageOr(error, i18n.t(`editor:review.${failure}`)))
}
