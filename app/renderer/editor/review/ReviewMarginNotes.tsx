// The notes of a live review beside the page editor, each level with its block. A key that leaves the changes as they
// are draws none of this again.

import type { Editor } from '@tiptap/core'
import {
  memo,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import type { LiveReviewChange } from '../../wiki/review/assistantChanges.ts'
import { differenceOf, type ReviewChange } from '../../wiki/review/blockChanges.ts'
import { withSteadyLine } from '../steadyLine.ts'
import { getLiveReview, type LiveReview, type LiveReviewState, setLiveReviewConfig } from './liveReview.ts'
import { type LiveReviewActions, liveReviewActions } from './liveReviewActions.ts'
import { ReviewBar } from './ReviewBar.tsx'
import { ReviewCard, ReviewDot } from './ReviewCard.tsx'
import { noteTops, REVIEW_DOTS_WIDTH, REVIEW_NOTES_WIDTH, uniqueKeys } from './reviewLayout.ts'

const GAP_BELOW_BAR = 12

interface ReviewMarginNotesProps {
  editor: Editor
  /** The positioned element that holds the editor's content. */
  column: HTMLElement
  /** Cards beside the text; otherwise dots that open them. */
  side: boolean
  live: LiveReview
}

/** The editor reviews for as long as this is mounted. */
export function ReviewMarginNotes({ editor, column, side, live }: ReviewMarginNotesProps) {
  const { base, snapshot, busy } = live
  const latest = useLatest(live)
  const actions = useReviewActions(editor, latest)
  useLayoutEffect(
    () => withSteadyLine(editor.view, () => setLiveReviewConfig(editor, { base, snapshot })),
    [editor, base, snapshot],
  )
  useLayoutEffect(() => () => setLiveReviewConfig(editor, null), [editor])

  // Texts can differ that read the same. Changes that the user's edits settle reach the snapshot with the save.
  const finished = useLiveReview(editor, ({ config, stored }) => (stored.length === 0 ? config : null))
  useEffect(() => {
    if (finished) latest.current.onAccept(finished.snapshot, true)
  }, [finished, latest])

  const changes = useCardChanges(editor)
  const active = useLiveReview(editor, (state) => state.active)
  const [openId, setOpenId] = useState<string | null>(null)
  const [notes, setNotes] = useState<HTMLDivElement | null>(null)
  useNotePlacement({ editor, column, notes, side, changes })

  if (changes.length === 0) return null
  return (
    <div
      ref={setNotes}
      className="pointer-events-none absolute inset-y-0 right-0 *:pointer-events-auto"
      style={{ width: side ? REVIEW_NOTES_WIDTH : REVIEW_DOTS_WIDTH }}
    >
      {side && (
        <div data-review-bar>
          <LiveReviewBar editor={editor} live={live} bar={false} />
        </div>
      )}
      {changes.map(({ key, change }) => (
        <MarginNote
          key={key}
          change={change}
          side={side}
          busy={busy}
          actions={actions}
          setOpenId={setOpenId}
          active={change.id === active}
          open={change.id === openId}
        />
      ))}
    </div>
  )
}

/** The bar stands above the text where the column of notes has no room. With `bar` false it heads that column. */
export function LiveReviewBar({ editor, live, bar = true }: { editor: Editor; live: LiveReview; bar?: boolean }) {
  const hasChanges = useLiveReview(editor, ({ changes }) => changes.length > 0)
  const latest = useLatest(live)
  const actions = useReviewActions(editor, latest)
  const { busy } = live
  const [canAcceptAll, canCollapse] = [live.onAcceptAll !== undefined, live.onCollapse !== undefined]
  const shown = useMemo(
    () => (
      <ReviewBar
        bar={bar}
        busy={busy}
        onAcceptAll={canAcceptAll ? () => latest.current.onAcceptAll?.() : undefined}
        onRevertAll={actions.revertAll}
        onCollapse={canCollapse ? () => latest.current.onCollapse?.() : undefined}
      />
    ),
    [actions, bar, busy, canAcceptAll, canCollapse, latest],
  )
  return hasChanges ? shown : null
}

function useReviewActions(editor: Editor, latest: RefObject<LiveReview>): LiveReviewActions {
  return useMemo(() => {
    const now = liveReviewActions(editor, { onAccept: (blocks, done) => latest.current.onAccept(blocks, done) })
    // The save ends a review that has no changes left, which gives the text the room of the notes.
    const andSave = (reject: () => void) => {
      reject()
      void latest.current.save()
    }
    return {
      ...now,
      revert: (changeId) => andSave(() => now.revert(changeId)),
      revertAll: () => andSave(now.revertAll),
    }
  }, [editor, latest])
}

/** Returns a ref to the latest `live`, since the page view passes new handlers at every key. */
function useLatest(live: LiveReview): RefObject<LiveReview> {
  const latest = useRef(live)
  useLayoutEffect(() => {
    latest.current = live
  })
  return latest
}

/** Draws the component again when the selected value changes. */
export function useLiveReview<Value>(editor: Editor, select: (state: LiveReviewState) => Value): Value {
  const subscribe = useCallback(
    (onChange: () => void) => {
      editor.on('transaction', onChange)
      return () => void editor.off('transaction', onChange)
    },
    [editor],
  )
  return useSyncExternalStore(subscribe, () => select(getLiveReview(editor.state)))
}

interface MarginNoteProps {
  change: ReviewChange
  side: boolean
  busy: boolean
  active: boolean
  open: boolean
  actions: LiveReviewActions
  setOpenId(update: (id: string | null) => string | null): void
}

const MarginNote = memo(function MarginNote({ side, open, actions, setOpenId, ...shown }: MarginNoteProps) {
  const { t } = useTranslation('editor')
  const { id } = shown.change
  const setOpen = (isOpen: boolean) => setOpenId((openId) => (isOpen ? id : openId === id ? null : openId))
  const closeAnd = (action: (id: string) => void) => () => {
    setOpenId(() => null)
    action(id)
  }
  const card = {
    ...shown,
    onActivate: () => actions.activate(id),
    onAccept: closeAnd(actions.accept),
    onRevert: closeAnd(actions.revert),
  }
  return (
    <div data-review-note={id} className={cn('absolute inset-x-0', side && 'transition-[top] duration-150 ease-out')}>
      {side ? (
        <ReviewCard {...card} />
      ) : (
        <ReviewDot {...card} label={t('review.showNote')} open={open} onOpenChange={setOpen} />
      )}
    </div>
  )
})

/** Returns the changes in the form that the cards need. */
function useCardChanges(editor: Editor): Array<{ key: string; change: ReviewChange }> {
  const ids = useLiveReview(editor, ({ changes }) => changes.map(({ id }) => id).join())
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same ids mean the same changes
  return useMemo(() => {
    const keyOf = uniqueKeys()
    return getLiveReview(editor.state).changes.map((change) => ({
      key: keyOf(differenceOf(change.id)),
      change: liveReviewChangeToCard(change),
    }))
  }, [editor, ids])
}

function liveReviewChangeToCard({ id, kind, oldNode, newNode, curIndex, snapIndex }: LiveReviewChange): ReviewChange {
  return {
    id,
    kind,
    ...(oldNode && { oldText: JSON.stringify(oldNode) }),
    ...(newNode && { newText: JSON.stringify(newNode) }),
    anchorIndex: curIndex,
    snapshotIndex: snapIndex,
    isFrontmatter: false,
    isNode: true,
  }
}

interface NotePlacement extends Pick<ReviewMarginNotesProps, 'editor' | 'column' | 'side'> {
  notes: HTMLElement | null
  changes: unknown
}

/** Sets the notes' tops on their elements: before the next paint after an edit, and whenever the text flows anew. */
function useNotePlacement({ editor, column, notes, side, changes }: NotePlacement): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes mean other elements
  useLayoutEffect(() => {
    if (!notes) return
    const place = () => editor.isDestroyed || placeNotes(editor.view.dom, notes, side)
    let frame = 0
    function placeSoon(): void {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(place)
    }
    const observer = new ResizeObserver(placeSoon)
    observer.observe(column)
    editor.on('transaction', placeSoon)
    place()
    return () => {
      cancelAnimationFrame(frame)
      observer.disconnect()
      editor.off('transaction', placeSoon)
      column.style.minHeight = ''
    }
  }, [editor, column, notes, side, changes])

  function placeNotes(text: HTMLElement, within: HTMLElement, stacked: boolean): void {
    const blocks = new Map(
      [...text.querySelectorAll<HTMLElement>(':scope > [data-review-id]')].map((block) => [
        block.dataset.reviewId,
        block,
      ]),
    )
    const elements = [...within.querySelectorAll<HTMLElement>(':scope > [data-review-note]')]
    const columnTop = within.getBoundingClientRect().top
    const bar = within.querySelector<HTMLElement>('[data-review-bar]')
    const places = elements.map((note) => {
      const block = blocks.get(note.dataset.reviewNote)
      return { blockTop: block ? block.getBoundingClientRect().top - columnTop : null, height: note.offsetHeight }
    })
    const tops = noteTops(places, bar ? bar.offsetHeight + GAP_BELOW_BAR : 0, stacked)
    elements.forEach((note, index) => {
      note.style.top = `${tops[index]}px`
    })
    // Many cards beside a short page must not cover what follows it.
    column.style.minHeight = `${(tops.at(-1) ?? 0) + (places.at(-1)?.height ?? 0)}px`
  }
}
