// The paragraphs of a recording. The one that is being spoken is marked and kept in view.

import { type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import type { Book } from '../../library/book.ts'
import { findBlockAt, type TranscriptBlock } from '../../library/transcription/transcriptService.ts'
import { ScrollArea } from '../../ui/index.ts'
import { useDragInside } from '../keepDragInside.ts'
import { useScrollFocus } from '../useScrollFocus.ts'
import { keepInView } from './keepInView.ts'
import { TranscriptPart } from './TranscriptPart.tsx'
import { TranscriptSelection } from './TranscriptSelection.tsx'
import { useSteadyPlace } from './useSteadyPlace.ts'
import { isBubbleOpen, useTextSelection } from './useTextSelection.ts'

const PART_SENTENCES = 100

/** A click on a word may be the first of a double click, which only selects it. */
const SECOND_PRESS_MS = 250

export interface TranscriptTextProps {
  book: Book
  blocks: readonly TranscriptBlock[]
  /** The position of the playing; negative before it has begun. */
  nowMs: number
  onSeek: (positionMs: number) => void
}

export function TranscriptText({ book, blocks, nowMs, onSeek }: TranscriptTextProps) {
  const pane = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const { isTaken, close, startSelecting, selectByKey } = useTextSelection(book.id, scroller)
  const rememberPlace = useSteadyPlace(scroller, blocks)
  useScrollFocus(scroller)
  useDragInside(scroller)
  const parts = useMemo(() => inParts(blocks), [blocks])
  const spoken = blocks[findBlockAt(blocks, nowMs)]
  const current = spoken ?? blocks[0]
  const currentPart = parts.findIndex((part) => part.some((block) => block === current))

  const isSettled = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only time moves the text
  useLayoutEffect(() => {
    const block = scroller.current?.querySelector('[aria-current]')
    if (scroller.current && block && !isBubbleOpen() && !hasSelection(scroller.current))
      keepInView(scroller.current, block, isSettled.current ? 'smooth' : 'instant')
    isSettled.current = true
  }, [nowMs])

  const seeking = useRef<number>(undefined)
  useEffect(() => () => clearTimeout(seeking.current), [])
  function press(): void {
    clearTimeout(seeking.current)
    startSelecting()
  }
  function play({ target }: MouseEvent): void {
    const element = target as Element
    const block = element.closest<HTMLElement>('[data-start]')
    if (!block || isTaken()) return
    const seek = () => onSeek(Number(block.dataset.start))
    if (element.closest('button')) seek()
    else seeking.current = window.setTimeout(seek, SECOND_PRESS_MS)
  }

  /** Moves the focus by the arrow keys from one time button to another: the Tab key reaches only one of them. */
  function move(event: KeyboardEvent<HTMLElement>): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    const next = buttons[buttons.indexOf(event.target as HTMLButtonElement) + step]
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  const viewport = {
    ref: scroller,
    tabIndex: 0,
    className: 'outline-none',
    onMouseDown: press,
    onKeyDown: selectByKey,
    onScroll() {
      close()
      rememberPlace()
    },
  }
  return (
    <div ref={pane} className="relative min-h-0 flex-1 overflow-hidden">
      <ScrollArea viewport={viewport} className="h-full">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: for the keyboard each block has its button */}
        <div onClick={play} onKeyDown={move} className="mx-auto max-w-170 px-2 pt-4 pb-24">
          {parts.map((part, index) => (
            <TranscriptPart
              // biome-ignore lint/suspicious/noArrayIndexKey: a part is the same stretch of speech, however it is grouped
              key={index}
              blocks={part}
              speakerBefore={parts[index - 1]?.at(-1)?.speakerId}
              current={index === currentPart ? current : undefined}
              isSpoken={index === currentPart && spoken !== undefined}
              isNear={Math.abs(index - currentPart) <= 1}
            />
          ))}
        </div>
      </ScrollArea>
      <TranscriptSelection book={book} pane={pane} />
    </div>
  )
}

/** Returns whether words in the text are selected. The text must not move away under the pointer that selects them. */
function hasSelection(text: HTMLElement): boolean {
  const selection = getSelection()
  return selection?.isCollapsed === false && text.contains(selection.anchorNode)
}

function inParts(blocks: readonly TranscriptBlock[]): TranscriptBlock[][] {
  const parts = Map.groupBy(blocks, ({ segIdxStart }) => Math.floor(segIdxStart / PART_SENTENCES))
  return [...parts.values()]
}
