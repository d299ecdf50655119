// The review of a page that is not being edited: one row for each block, and beside each changed one its note.

import { type ClipboardEventHandler, type ReactNode, useMemo, useState } from 'react'
import { cn } from '../../ui/index.ts'
import { useElementWidth } from '../../widgets/useElementWidth.ts'
import { differenceOf, type ReviewChange } from '../../wiki/review/blockChanges.ts'
import type { BlockKind, PageBlock } from '../../wiki/review/pageBlocks.ts'
import { documentOfSide } from './changeGist.ts'
import { ReviewBar } from './ReviewBar.tsx'
import { ReviewCard, ReviewDot } from './ReviewCard.tsx'
import type { ReviewMark } from './reviewDecorations.ts'
import {
  hasRoomForNotes,
  REVIEW_COLUMN_GAP,
  REVIEW_DOTS_GAP,
  REVIEW_DOTS_WIDTH,
  REVIEW_NOTES_WIDTH,
  uniqueKeys,
} from './reviewLayout.ts'

interface ReviewBodyProps {
  blocks: readonly PageBlock[]
  changes: readonly ReviewChange[]
  busy: boolean
  onAccept(changeId: string): void
  onRevert(changeId: string): void
  onAcceptAll?: (() => void) | undefined
  onRevertAll?: (() => void) | undefined
  onCollapse?: (() => void) | undefined
  onCopy?: ClipboardEventHandler
  renderBlock(text: string, kind: BlockKind, mark: ReviewMark | undefined, key: string): ReactNode
  showNoteLabel: string
}

interface Row {
  key: string
  text: string
  kind: BlockKind
  change?: ReviewChange
  mark?: ReviewMark
}

export function ReviewBody(props: ReviewBodyProps) {
  const { blocks, changes, busy, onAcceptAll, onRevertAll, onCollapse, onCopy, renderBlock } = props
  const [body, setBody] = useState<HTMLDivElement | null>(null)
  const side = hasRoomForNotes(useElementWidth(body))
  const [activeId, setActiveId] = useState<string | null>(null)
  const [openId, setOpenId] = useState<string | null>(null)
  const rows = useMemo(() => reviewRows(blocks, changes), [blocks, changes])

  function noteOf(change: ReviewChange): ReactNode {
    const { id } = change
    const closeAnd = (action: (id: string) => void) => () => {
      setOpenId(null)
      action(id)
    }
    const card = {
      change,
      busy,
      active: id === activeId,
      onActivate: () => setActiveId(id === activeId ? null : id),
      onAccept: closeAnd(props.onAccept),
      onRevert: closeAnd(props.onRevert),
    }
    if (side) return <ReviewCard {...card} />
    const setOpen = (isOpen: boolean) => setOpenId((open) => (isOpen ? id : open === id ? null : open))
    return <ReviewDot {...card} label={props.showNoteLabel} open={id === openId} onOpenChange={setOpen} />
  }

  const bar = <ReviewBar bar={!side} {...{ busy, onAcceptAll, onRevertAll, onCollapse }} />
  const columns = side
    ? { gridTemplateColumns: `minmax(0, 1fr) ${REVIEW_NOTES_WIDTH}px`, columnGap: REVIEW_COLUMN_GAP }
    : { gridTemplateColumns: `minmax(0, 1fr) ${REVIEW_DOTS_WIDTH}px`, columnGap: REVIEW_DOTS_GAP }
  return (
    <div ref={setBody} data-review-body onCopy={onCopy}>
      <div className={cn(side && 'mb-3 ml-auto')} style={side ? { width: REVIEW_NOTES_WIDTH } : undefined}>
        {bar}
      </div>
      {rows.map(({ key, text, kind, change, mark }) => (
        <div
          key={key}
          data-review-row={change?.id}
          data-review-active={(change && change.id === activeId) || undefined}
          className="review-row grid items-start"
          style={columns}
        >
          <div className={cn(mark?.mode === 'delete' && 'review-del')}>{renderBlock(text, kind, mark, key)}</div>
          {change && noteOf(change)}
        </div>
      ))}
    </div>
  )
}

/** A removed block stands where it would go back. */
function reviewRows(blocks: readonly PageBlock[], changes: readonly ReviewChange[]): Row[] {
  const removedAt = Map.groupBy(
    changes.filter(({ kind }) => kind === 'removed'),
    ({ anchorIndex }) => Math.min(Math.max(anchorIndex, 0), blocks.length),
  )
  const changedAt = new Map(
    changes.filter(({ kind }) => kind !== 'removed').map((change) => [change.anchorIndex, change]),
  )
  const keyOf = uniqueKeys()
  const removedRows = (index: number) =>
    (removedAt.get(index) ?? []).map(
      (change): Row => ({
        key: keyOf(differenceOf(change.id)),
        text: change.oldText ?? '',
        kind: change.isNode ? 'node' : 'paragraph',
        change,
        mark: { mode: 'delete' },
      }),
    )

  const rows = blocks.flatMap(({ text, kind }, index): Row[] => {
    if (kind === 'frontmatter') return removedRows(index)
    const change = changedAt.get(index)
    const key = keyOf(change ? differenceOf(change.id) : text)
    const row = { key, text, kind, ...(change && { change, mark: markOf(change) }) }
    return [...removedRows(index), row]
  })
  return [...rows, ...removedRows(blocks.length)]
}

function markOf({ oldText, isNode = false }: ReviewChange): ReviewMark {
  try {
    return oldText === undefined ? { mode: 'insert' } : { mode: 'rewrite', old: documentOfSide(oldText, isNode) }
  } catch {
    // Without a readable old side, all of the block is new.
    return { mode: 'insert' }
  }
}
