// The entries of a contents panel. Only those in sight are drawn: some books have thousands.

import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import type { TocRow } from '../../library/toc.ts'
import { cn, focusRingInside, Truncate } from '../../ui/index.ts'

const ROW_HEIGHT = 34
/** Drawn above and below, so that the Tab key always finds the next entry. */
const SPARE_ROWS = 8
const TOC_SCROLL_DELAY_MS = 120

export interface TocTreeProps {
  rows: readonly TocRow[]
  activeHref: string | null
  onSelect: (href: string) => void
  onClose: () => void
}

export function TocTree({ rows, activeHref, onSelect, onClose }: TocTreeProps) {
  const list = useRef<HTMLDivElement>(null)
  const [scrollTop, setScrollTop] = useState(0)
  const first = Math.max(0, Math.floor(scrollTop / ROW_HEIGHT) - SPARE_ROWS)
  const last = Math.ceil((scrollTop + window.innerHeight) / ROW_HEIGHT) + SPARE_ROWS

  const activeIndex = activeHref === null ? -1 : rows.findIndex(({ entry }) => entry.href === activeHref)
  const isOpening = useRef(true)
  useLayoutEffect(() => {
    if (activeIndex < 0) return
    const showActive = (behavior: ScrollBehavior) => {
      const height = list.current?.clientHeight ?? 0
      list.current?.scrollTo({ top: (activeIndex + 0.5) * ROW_HEIGHT - height / 2, behavior })
    }
    if (isOpening.current) {
      isOpening.current = false
      showActive('instant')
      return
    }
    const timer = setTimeout(() => showActive('auto'), TOC_SCROLL_DELAY_MS)
    return () => clearTimeout(timer)
  }, [activeIndex])

  return (
    <div
      ref={list}
      onScroll={(event) => setScrollTop(event.currentTarget.scrollTop)}
      className="min-h-0 overflow-y-auto overscroll-contain scroll-smooth"
    >
      <ol
        onKeyDown={moveFocus}
        style={{ height: rows.length * ROW_HEIGHT, paddingTop: first * ROW_HEIGHT }}
        className="box-border"
      >
        {rows.slice(first, last).map(({ entry, depth, index }) => {
          // Several entries may lead to the same place: only one is where the reader is.
          const isActive = index === activeIndex
          return (
            <li key={index} className="relative">
              <button
                type="button"
                data-toc-href={entry.href}
                aria-current={isActive ? 'location' : undefined}
                // A heading without a link; the arrow keys still pass over it.
                aria-disabled={!entry.href || undefined}
                onClick={() => {
                  if (!entry.href) return
                  onSelect(entry.href)
                  onClose()
                }}
                style={{ height: ROW_HEIGHT, paddingLeft: 16 + 16 * depth }}
                className={cn(
                  'flex w-full cursor-default items-center pr-4 text-left font-serif text-ink-2 transition-colors duration-120',
                  entry.href ? 'hover:bg-hover hover:text-ink active:bg-press' : 'text-ink-3',
                  isActive &&
                    'font-semibold text-primary before:absolute before:left-0 before:h-5 before:w-0.75 before:rounded-r-[1px] before:bg-accent hover:text-primary',
                  focusRingInside,
                )}
              >
                <Truncate text={entry.label} className="min-w-0" />
              </button>
            </li>
          )
        })}
      </ol>
    </div>
  )
}

function moveFocus(event: KeyboardEvent<HTMLOListElement>): void {
  const row = (event.target as Element).closest('li')
  const next = { ArrowDown: row?.nextElementSibling, ArrowUp: row?.previousElementSibling }[event.key]
  if (!next) return
  event.preventDefault()
  next.querySelector('button')?.focus()
}
