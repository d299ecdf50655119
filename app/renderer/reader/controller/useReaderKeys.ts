// The reader's keys: Escape closes what lies over the book, then leaves focus mode; arrows, page keys and space turn
// pages.

import { useEffect, useEffectEvent } from 'react'
import { isFreeForText, isInPopup } from '../../widgets/keyEvents.ts'

export interface ReaderKeys {
  /** True for the one of several open readers to which the keys belong. */
  active: boolean
  /** True when the text has pages. When it scrolls, the browser then handles the keys. */
  isPaged: boolean
  goNext: () => void
  goPrev: () => void
  tocOpen: boolean
  setTocOpen: (open: boolean) => void
  bubble: { visible: boolean; showActionBar: boolean }
  closeBubble: () => void
  /** Leaves focus mode; undefined outside of it. */
  onExitFocus?: (() => void) | undefined
}

export function useReaderKeys(keys: ReaderKeys): void {
  const close = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !keys.active) return
    const closes = outermost(keys, event)
    if (!closes) return
    event.preventDefault()
    event.stopPropagation()
    closes()
  })
  const turn = useEffectEvent((event: KeyboardEvent) => {
    const direction = directionOf(event)
    if (!direction || !keys.active || !keys.isPaged || keys.tocOpen || !isFreeForText(event)) return
    event.preventDefault()
    if (direction === 'next') keys.goNext()
    else keys.goPrev()
  })

  useEffect(() => {
    const onEscape = (event: KeyboardEvent) => close(event)
    const onKeyDown = (event: KeyboardEvent) => turn(event)
    window.addEventListener('keydown', onEscape, { capture: true })
    window.addEventListener('keydown', onKeyDown)
    return () => {
      window.removeEventListener('keydown', onEscape, { capture: true })
      window.removeEventListener('keydown', onKeyDown)
    }
  }, [])
}

function outermost(keys: ReaderKeys, event: KeyboardEvent): (() => void) | undefined {
  if (keys.bubble.visible || keys.bubble.showActionBar) return keys.closeBubble
  // A dialog or menu over the reader closes itself.
  if (isInPopup(event)) return undefined
  return keys.tocOpen ? () => keys.setTocOpen(false) : keys.onExitFocus
}

const FORWARD = new Set(['ArrowRight', 'ArrowDown', 'PageDown'])
const BACKWARD = new Set(['ArrowLeft', 'ArrowUp', 'PageUp'])

function directionOf({ key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): 'next' | 'previous' | undefined {
  if (ctrlKey || metaKey || altKey) return undefined
  if (key === ' ') return shiftKey ? 'previous' : 'next'
  // With Shift, the arrows extend the selection.
  if (shiftKey && key.startsWith('Arrow')) return undefined
  return FORWARD.has(key) ? 'next' : BACKWARD.has(key) ? 'previous' : undefined
}
