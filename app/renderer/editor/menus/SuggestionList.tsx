// The rows of a suggestion menu under the labels of their groups, with the active one kept in view.

import { Fragment, type ReactNode, useLayoutEffect, useRef } from 'react'
import { menuLabel, menuLine, menuRow } from '../../ui/classes.ts'
import { cn } from '../../ui/index.ts'
import type { SuggestionMenuProps } from './suggestionMenu.ts'

interface SuggestionListProps<Item> extends Omit<SuggestionMenuProps<Item>, 'query' | 'anchor'> {
  /**
   * Must be unique within the items, since it becomes the React key of the row.
   */
  keyOf(item: Item): string
  emptyText: string
  className: string
  rowClassName: string
  children(item: Item): ReactNode
}

/**
 * A group label is drawn wherever an item's group differs from that of the item before it, so
 * items of one group must be neighbours to share a label.
 */
export function SuggestionList<Item extends { group: string }>(props: SuggestionListProps<Item>) {
  const { items, active, onActive, onPick, keyOf, children } = props
  const list = useRef<HTMLDivElement>(null)
  // The index of the row that the pointer last made active, or undefined once another row has
  // taken over.
  const hovered = useRef<number>(undefined)

  useLayoutEffect(() => {
    // A row under the pointer is already in sight, and scrolling would pull it away from there. An
    // empty list has no active item and stops here too.
    if (!items[active] || active === hovered.current) return
    // Forgotten as soon as the keys move on, so that returning to the same row by key scrolls
    // again.
    hovered.current = undefined
    // The label above the first row is shown together with it.
    if (active === 0) list.current?.scrollTo({ top: 0 })
    else list.current?.querySelector('[data-reference-active]')?.scrollIntoView({ block: 'nearest' })
  }, [active, items])

  function hover(index: number): void {
    // Set before onActive, because the effect that follows the new active index reads it.
    hovered.current = index
    onActive(index)
  }

  return (
    <div ref={list} className={cn('min-h-0 scroll-py-1 overflow-y-auto overscroll-contain p-1', props.className)}>
      {items.length === 0 && <p className="px-2 py-2.5 text-ink-3 text-small">{props.emptyText}</p>}
      {items.map((item, index) => (
        <Fragment key={keyOf(item)}>
          {item.group !== items[index - 1]?.group && (
            <>
              {index > 0 && <div className={menuLine} />}
              <div className={menuLabel}>
                <span className="truncate">{item.group}</span>
              </div>
            </>
          )}
          <div
            role="menuitem"
            tabIndex={-1}
            data-reference-active={index === active || undefined}
            className={cn(menuRow, 'data-reference-active:bg-hover', props.rowClassName)}
            onMouseMove={() => hover(index)}
            onMouseDown={(event) => event.button === 0 && onPick(item)}
          >
            {children(item)}
          </div>
        </Fragment>
      ))}
    </div>
  )
}
