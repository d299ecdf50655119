// The review of a page that is not being edited: one row for each block, and beside each changed one its note.

import {
  type ClipboardEventHandler,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { cn } from '../../ui/index.ts'
import { useElementWidth } from '../../widgets/useElementWidth.ts'
import { blockNumberOf, findBlockNode } from '../../wiki/format/blockIds.ts'
import { differenceOf, type ReviewChange } from '../../wiki/review/blockChanges.ts'
import type { BlockKind, PageBlock } from '../../wiki/review/pageBlocks.ts'
import type { WikiEditorProps } from '../editorProps.ts'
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

/** Rows are drawn this many at a time: each is a renderer or an editor of its own. */
const STRETCH_ROWS = 20

type Locating = Pick<WikiEditorProps, 'locate' | 'onLocated'>

interface ReviewBodyProps extends Locating {
  blocks: readonly PageBlock[]
  changes: readonly ReviewChange[]
  busy: boolean
  onAccept(changeId: string): void
  onRevert(changeId: string): void
  onAcceptAll?: (() => void) | undefined
  onRevertAll?: (() => void) | undefined
  onCollapse?: (() => void) | undefined
  onCopy?: ClipboardEventHandler
  /** The view scrolls near the cited row. What is drawn in it does the rest of `locate`, and calls `onLocated`. */
  renderBlock(text: string, kind: BlockKind, mark: ReviewMark | undefined, isCited: boolean): ReactNode
  showNoteLabel: string
}

interface Row {
  key: string
  text: string
  kind: BlockKind
  change?: ReviewChange | undefined
}

export function ReviewBody(props: ReviewBodyProps) {
  const { blocks, changes, busy, onAcceptAll, onRevertAll, onCollapse, onCopy, renderBlock } = props
  const [body, setBody] = useState<HTMLDivElement | null>(null)
  const side = hasRoomForNotes(useElementWidth(body))
  const [activeId, setActiveId] = useState<string | null>(null)
  const [openId, setOpenId] = useState<string | null>(null)
  const rows = useMemo(() => reviewRows(blocks, changes), [blocks, changes])
  const drawn = useDrawnStretches(body, rows)
  const cited = useCitedRow(body, rows, props)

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

  const bar = (
    <ReviewBar bar={!side} busy={busy} onAcceptAll={onAcceptAll} onRevertAll={onRevertAll} onCollapse={onCollapse} />
  )
  const columns = side
    ? { gridTemplateColumns: `minmax(0, 1fr) ${REVIEW_NOTES_WIDTH}px`, columnGap: REVIEW_COLUMN_GAP }
    : { gridTemplateColumns: `minmax(0, 1fr) ${REVIEW_DOTS_WIDTH}px`, columnGap: REVIEW_DOTS_GAP }
  return (
    <div ref={setBody} data-review-body onCopy={onCopy}>
      <div className={cn(side && 'mb-3 ml-auto')} style={side ? { width: REVIEW_NOTES_WIDTH } : undefined}>
        {bar}
      </div>
      {rows.map(({ key, text, kind, change }, index) => {
        const stretch = Math.floor(index / STRETCH_ROWS)
        const row = { 'data-stretch': stretch, 'data-review-row': change?.id }
        // Rows near the cited one are drawn at once: if they got their heights later, they would push it out of view.
        const isNearCited = cited >= 0 && Math.abs(index - cited) <= STRETCH_ROWS
        if (!drawn.has(stretch) && !isNearCited) {
          // A row not drawn yet holds its markdown, never laid out, so that a copy of the whole page includes it.
          return (
            <div key={key} {...row} className="mt-3 h-14 whitespace-pre opacity-0 [content-visibility:auto]">
              {kind !== 'node' && text}
            </div>
          )
        }
        return (
          <div
            key={key}
            {...row}
            data-review-active={(change && change.id === activeId) || undefined}
            className="review-row grid items-start"
            style={columns}
          >
            <div className={cn(change?.kind === 'removed' && 'review-del')}>
              {renderBlock(text, kind, change && markOf(change), index === cited)}
            </div>
            {change && noteOf(change)}
          </div>
        )
      })}
    </div>
  )
}

/** Returns the first stretch of rows, and every one that has been near the screen. */
function useDrawnStretches(body: HTMLElement | null, rows: readonly Row[]): ReadonlySet<number> {
  const [drawn, setDrawn] = useState<ReadonlySet<number>>(new Set([0]))
  useEffect(() => {
    if (!body || rows.length <= STRETCH_ROWS) return
    function draw(entries: IntersectionObserverEntry[]): void {
      const near = entries.filter(({ isIntersecting }) => isIntersecting)
      const stretches = near.map(({ target }) => Number(target.getAttribute('data-stretch')))
      setDrawn((known) => (stretches.every((each) => known.has(each)) ? known : new Set([...known, ...stretches])))
    }
    const observer = new IntersectionObserver(draw, { rootMargin: '600px', scrollMargin: '600px' })
    for (const row of body.querySelectorAll(':scope > [data-stretch]')) observer.observe(row)
    return () => observer.disconnect()
  }, [body, rows])
  return drawn
}

/** Returns the index of the row whose block was asked for last, or -1. The view jumps to it at each request. */
function useCitedRow(body: HTMLElement | null, rows: readonly Row[], { locate, onLocated }: Locating): number {
  // The id outlasts the request, or the row would be drawn anew in the middle of its flash.
  const [blockId, setBlockId] = useState(locate?.blockId)
  if (locate && locate.blockId !== blockId) setBlockId(locate.blockId)
  const index = useMemo(() => (blockId ? rows.findIndex((row) => holdsBlock(row, blockId)) : -1), [rows, blockId])

  const jump = useEffectEvent(() => {
    const row = body?.querySelectorAll(':scope > [data-stretch]')[index]
    if (row) row.scrollIntoView({ block: 'center' })
    else onLocated?.()
  })
  const seq = locate?.seq
  useLayoutEffect(() => {
    if (body && seq !== undefined) jump()
  }, [body, seq])
  return index
}

function holdsBlock({ text, kind, change }: Row, blockId: string): boolean {
  if (change?.kind === 'removed' || !text.includes(blockId)) return false
  return (kind === 'node' ? findBlockNode(JSON.parse(text), blockId) : blockNumberOf(text, blockId)) !== null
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
      }),
    )

  const rows = blocks.flatMap(({ text, kind }, index): Row[] => {
    if (kind === 'frontmatter') return removedRows(index)
    const change = changedAt.get(index)
    const key = keyOf(change ? differenceOf(change.id) : text)
    return [...removedRows(index), { key, text, kind, change }]
  })
  return [...rows, ...removedRows(blocks.length)]
}

const marks = new WeakMap<ReviewChange, ReviewMark>()

/** Reading the old side is costly, so it waits until the row is drawn and happens once. */
function markOf(change: ReviewChange): ReviewMark {
  const mark = marks.get(change) ?? readMark(change)
  marks.set(change, mark)
  return mark
}

function readMark({ kind, oldText, isNode = false }: ReviewChange): ReviewMark {
  if (kind === 'removed') return { mode: 'delete' }
  try {
    return oldText === undefined ? { mode: 'insert' } : { mode: 'rewrite', old: documentOfSide(oldText, isNode) }
  } catch {
    // Without a readable old side, all of the block is new.
    return { mode: 'insert' }
  }
}
