// A link that leaves the application shows its address under the pointer, and one click opens it in the browser.
// A markdown link to another file of the wiki opens that page.

import { useEffect } from 'react'
import { openUrl } from '../../platform/index.ts'
import { HoverHint, type LinkHint } from '../HoverHint.tsx'
import { useWikiNodeStore } from '../nodes/nodeContext.ts'
import { classifyWikiHref } from '../review/preview/wikiHrefs.ts'

const EXTERNAL = /^(?:https?|mailto):/i

export function LinkHoverTooltip({ container }: { container: HTMLElement }) {
  const nodeStore = useWikiNodeStore()
  useEffect(() => {
    function onClick(event: MouseEvent): void {
      const link = event.target instanceof Element && linkAt(event.target)
      if (!link) return
      event.preventDefault()
      // When the system has no program for the address, the page can do nothing about that.
      if (EXTERNAL.test(link.text)) return void openUrl(link.text).catch(() => {})
      const { names, fromType, onOpenPage } = nodeStore.getState()
      const target = classifyWikiHref(link.text, names, fromType)
      if (target.kind === 'page') onOpenPage(target.rel, { background: event.ctrlKey || event.metaKey })
    }
    container.addEventListener('click', onClick)
    return () => container.removeEventListener('click', onClick)
  }, [container, nodeStore])

  return <HoverHint container={container} hintAt={externalLinkAt} />
}

function externalLinkAt(target: Element): LinkHint | null {
  const link = linkAt(target)
  return link && EXTERNAL.test(link.text) ? link : null
}

function linkAt(target: Element): LinkHint | null {
  const anchor = target.closest('.ProseMirror a[href]')
  return anchor && { anchor, text: anchor.getAttribute('href') ?? '' }
}
