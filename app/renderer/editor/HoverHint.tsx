// One tooltip for all the links of a page, which are plain elements and too many to have one each.

import { useEffect, useEffectEvent, useState } from 'react'
import { Tooltip, TooltipContent } from '../ui/index.ts'
import { LINK_HINT_DELAY_MS } from './nodes/useHoverPopover.ts'

export interface LinkHint {
  anchor: Element
  text: string
}

interface HoverHintProps {
  container: HTMLElement
  /** Returns the hint for the element under the pointer, if it has one. */
  hintAt(target: Element): LinkHint | null
}

export function HoverHint({ container, hintAt }: HoverHintProps) {
  const [hint, setHint] = useState<LinkHint | null>(null)
  const findHint = useEffectEvent(hintAt)

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    function hide(): void {
      clearTimeout(timer)
      setHint(null)
    }
    function onMouseOver({ target, buttons }: MouseEvent): void {
      hide()
      const found = target instanceof Element && buttons === 0 && findHint(target)
      if (found) timer = setTimeout(setHint, LINK_HINT_DELAY_MS, found)
    }
    const listeners = new AbortController()
    const options = { signal: listeners.signal }
    container.addEventListener('mouseover', onMouseOver, options)
    for (const type of ['mouseleave', 'mousedown', 'keydown']) container.addEventListener(type, hide, options)
    return () => {
      clearTimeout(timer)
      listeners.abort()
    }
  }, [container])

  if (!hint?.anchor.isConnected) return null
  return (
    <Tooltip open>
      <TooltipContent anchor={hint.anchor} role="tooltip" className="wrap-anywhere">
        {hint.text}
      </TooltipContent>
    </Tooltip>
  )
}
