// A link that leaves the application shows its address under the pointer, and one click opens it in the browser.

import { useEffect } from 'react'
import { openUrl } from '../../platform/index.ts'
import { HoverHint, type LinkHint } from '../HoverHint.tsx'

export function LinkHoverTooltip({ container }: { container: HTMLElement }) {
  useEffect(() => {
    function onClick(event: MouseEvent): void {
      const link = event.target instanceof Element && externalLinkAt(event.target)
      if (!link) return
      event.preventDefault()
      openUrl(link.text).catch(() => {}) // the system has no program for it, and the page can do nothing about that
    }
    container.addEventListener('click', onClick)
    return () => container.removeEventListener('click', onClick)
  }, [container])

  return <HoverHint container={container} hintAt={externalLinkAt} />
}

function externalLinkAt(target: Element): LinkHint | null {
  const anchor = target.closest('.ProseMirror a[href]')
  const text = anchor?.getAttribute('href') ?? ''
  return anchor && /^(?:https?|mailto):/i.test(text) ? { anchor, text } : null
}
