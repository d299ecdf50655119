// The entries of a contents panel. Only those in sight are drawn: some books have thousands.

import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { TocRow } from '../../library/toc.ts'
import { cn, focusRingInside, Truncate } from '../../ui/index.ts'
import { useRowWindow } from '../../widgets/useRowWindow.ts'

/**
 * In pixels. The scroll target, the height of the list, the top of each row and the height of its
 * button are all reckoned from this, so rows must not grow with their text.
 */
const ROW_HEIGHT = 34
const TOC_SCROLL_DELAY_MS = 120

export interface TocTreeProps {
  rows: readonly TocRow[]
  activeHref: string | null
  onSelect: (href: string) => void
  onClose: () => void
}

export function TocTree({ rows, activeHref, onSelect, onClose }: TocTreeProps) {
  const { scroller, onScroll, drawn, setCurrent, rowForKey } = useRowWindow(rows.length, rows, ROW_HEIGHT)

  // The first of several entries with the same address wins; -1 means that none is current.
  const activeIndex = activeHref === null ? -1 : rows.findIndex(({ entry }) => entry.href === activeHref)
  // Stays true until an active entry has first been shown, even if that entry turns up only in a
  // later render.
  const isOpening = useRef(true)
  useLayoutEffect(() => {
    if (activeIndex < 0) return
    const showActive = (behavior: ScrollBehavior) => {
      const height = scroller.current?.clientHeight ?? 0
      // Puts the middle of the row at the middle of the view: for row 10 in a view of 400, 10.5 *
      // 34 - 200 = 157.
      scroller.current?.scrollTo({ top: (activeIndex + 0.5) * ROW_HEIGHT - height / 2, behavior })
      setCurrent(activeIndex)
    }
    // The first jump is instant, before the browser paints, so the list does not appear at its top
    // and then glide down.
    if (isOpening.current) {
      isOpening.current = false
      showActive('instant')
      return
    }
    // When the active entry changes again within the delay, the cleanup drops the earlier timer,
    // so only the last entry is scrolled to. 'auto' follows the smooth scrolling set in the
    // scroller's class.
    const timer = setTimeout(() => showActive('auto'), TOC_SCROLL_DELAY_MS)
    return () => clearTimeout(timer)
  }, [activeIndex, scroller, setCurrent])

  function moveFocus(event: KeyboardEvent): void {
    const next = event.key.startsWith('Arrow') ? rowForKey(event.key) : undefined
    if (next === undefined) return
    // Keeps the arrow key from scrolling the list as well.
    event.preventDefault()
    // The next row may not be drawn yet. Rendering at once puts it into the DOM, so that the query
    // below can find its button and focus it.
    flushSync(() => setCurrent(next))
    scroller.current?.querySelector<HTMLElement>(`[data-row="${next}"] button`)?.focus()
  }

  return (
    <div ref={scroller} onScroll={onScroll} className="min-h-0 overflow-y-auto overscroll-contain scroll-smooth">
      <ol onKeyDown={moveFocus} style={{ height: rows.length * ROW_HEIGHT }} className="relative">
        {drawn.map((index) => {
          const row = rows[index]
          if (!row) return null
          const { entry, depth } = row
          // Several entries may lead to the same place: only one is marked as current.
          const isActive = index === activeIndex
          return (
            <li
              key={index}
              data-row={index}
              onFocus={() => setCurrent(index)}
              style={{ top: index * ROW_HEIGHT }}
              className="absolute inset-x-0"
            >
              <button
                type="button"
                data-toc-href={entry.href}
                aria-current={isActive ? 'location' : undefined}
                // A heading without a link; the arrow keys still pass over it.
                aria-disabled={!entry.href || undefined}
                onClick={() => {
                  // aria-disabled does not stop clicks, so a heading without a link has to be
                  // turned away here.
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
