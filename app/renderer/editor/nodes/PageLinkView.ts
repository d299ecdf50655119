// A link to a page or a source. It is a plain element, not a component: a page may hold thousands of them.

import { bookIdOfTarget, bookPositionOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import type { NodeViewRenderer } from '@tiptap/core'
import { i18n } from '../../i18n/index.ts'
import { resolveWikiLink } from '../../wiki/links.ts'
import { pageTypeStyle } from '../../wiki/pages/pageTypeStyles.ts'
import type { LinkHint } from '../HoverHint.tsx'
import { citedBook } from './citedBook.ts'
import { nodeStoreOf, type WikiNodeContext } from './nodeContext.ts'

interface Destination {
  hint(): string
  /** Absent when the link leads nowhere. */
  open?(background: boolean): void
}

const hints = new WeakMap<Element, () => string>()

export const PageLinkView: NodeViewRenderer = ({ node, editor }) => {
  const store = nodeStoreOf(editor)
  const { target, alias } = node.attrs
  const dom = document.createElement('span')
  dom.className = 'page-link'
  dom.role = 'link'
  dom.textContent = alias || target

  let destination: Destination
  function resolve(): void {
    destination = destinationOf(store.getState(), target, alias || target)
    const disabled = destination.open ? null : 'true'
    if (dom.ariaDisabled !== disabled) dom.ariaDisabled = disabled
  }
  resolve()
  hints.set(dom, () => destination.hint())
  dom.onmousedown = (event) => {
    if (destination.open) event.preventDefault()
  }
  dom.onclick = (event) => destination.open?.(event.ctrlKey || event.metaKey)

  return { dom, ignoreMutation: ({ type }) => type !== 'selection', destroy: store.subscribe(resolve) }
}

/** The tooltip of a link that this view has drawn. */
export function pageLinkHint(anchor: Element): LinkHint | null {
  const hint = hints.get(anchor)
  return hint ? { anchor, text: hint() } : null
}

function destinationOf(context: WikiNodeContext, target: string, shown: string): Destination {
  const bookId = bookIdOfTarget(target)
  if (bookId) {
    const { title, open } = citedBook(context, bookId, bookPositionOfTarget(target))
    if (!open) return { hint: () => i18n.t('editor:bookCitation.unavailable') }
    return { open, hint: () => i18n.t('editor:link.hintSource', { title: title || shown }) }
  }
  const page = resolveWikiLink(context.names, target, context.fromType)
  if (!page) return { hint: () => i18n.t('editor:link.pageMissing') }
  return {
    open: (background) => context.onOpenPage(page.rel, background ? { background } : undefined),
    hint: () =>
      i18n.t('editor:link.hintPage', {
        type: pageTypeStyle(page.type).label,
        title: page.title,
      }),
  }
}
