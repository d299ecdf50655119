// The keys and roles of a field with a list of choices. The field keeps the focus: the arrow keys mark a choice, and
// Enter takes it. While an input method composes text, these keys belong to it.

import { type KeyboardEvent, useId } from 'react'
import { flushSync } from 'react-dom'
import { isComposing } from './keyEvents.ts'

interface ComboboxOptions {
  count: number
  /** The choice that Enter takes; -1 for none. */
  marked: number
  /** Must draw the choice, so that it can be scrolled into view. */
  onMark(index: number): void
  onPick(index: number): void
  isOpen?: boolean
}

export function useCombobox({ count, marked, onMark, onPick, isOpen = true }: ComboboxOptions) {
  const id = useId()
  const idOf = (index: number) => `${id}${index}`

  function onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event)) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      const next = Math.min(Math.max(marked + step, 0), count - 1)
      flushSync(() => onMark(next))
      document.getElementById(idOf(next))?.scrollIntoView({ block: 'nearest' })
    } else if (event.key === 'Enter' && isOpen) {
      if (marked >= 0) onPick(marked)
    } else return
    event.preventDefault()
  }

  return {
    field: {
      role: 'combobox',
      'aria-expanded': isOpen,
      'aria-controls': id,
      'aria-activedescendant': isOpen && marked >= 0 ? idOf(marked) : undefined,
      onKeyDown,
    },
    listId: id,
    option: (index: number) => ({ id: idOf(index), 'aria-selected': index === marked }),
  } as const
}
