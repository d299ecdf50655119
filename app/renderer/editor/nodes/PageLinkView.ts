// A link to a page or a source. It is a plain element, not a component: a page may hold thousands of them.

import { bookIdOfTarget, bookPositionOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import type { NodeViewRenderer } from '@tiptap/core'
import { i18n } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { resolveWikiLink } from '../../wiki/links.ts'
import { pageTypeStyle } from '../../wiki/pages/pageTypeStyles.ts'
import type { LinkHint } from '../HoverHint.tsx'
import { citedBook } from './citedBook.ts'
import { nodeStoreOf, type WikiNodeContext } from './nodeContext.ts'

interface Destination {
  hint(): string
  /** True if the link leads nowhere, and looks like it. */
  isDead?: boolean
  /** Opens the target; for a dead link, says why there is none. */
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
    const disabled = destination.isDead ? 'true' : null
    if (dom.ariaDisabled !== disabled) dom.ariaDisabled = disabled
  }
  resolve()
  hints.set(dom, () => destination.hint())
  dom.onmousedown = (event) => {
    if (!destination.isDead) event.preventDefault()
  }
  dom.onclick = (event) => destination.open?.(event.ctrlKey || event.metaKey)

  const stopFollowing = store.subscribe(resolve)
  // The library changes at every page that is turned in a source, so only the links that need it follow it.
  const stopFollowingLibrary = bookIdOfTarget(target) ? useBookStore.subscribe(resolve) : undefined
  function destroy(): void {
    stopFollowing()
    stopFollowingLibrary?.()
  }
  return { dom, ignoreMutation: ({ type }) => type !== 'selection', destroy }
}

/** Returns the tooltip of a link that this view has drawn. */
export function pageLinkHint(anchor: Element): LinkHint | null {
  const hint = hints.get(anchor)
  return hint ? { anchor, text: hint() } : null
}

function destinationOf(context: WikiNodeContext, target: string, shown: string): Destination {
  const bookId = bookIdOfTarget(target)
  if (bookId) {
    const { title, isGone, open } = citedBook(context.onOpenBook, bookId, bookPositionOfTarget(target))
    if (isGone || !open) return { open, isDead: true, hint: () => i18n.t('editor:bookCitation.unavailable') }
    return { open, hint: () => i18n.t('editor:link.hintSource', { title: title || shown }) }
  }
  const page = resolveWikiLink(context.names, target, context.fromType)
  if (!page) return { isDead: true, hint: () => i18n.t('editor:link.pageMissing') }
  return {
    open: (background) => context.onOpenPage(page.rel, background ? { background } : undefined),
    hint: () =>
      i18n.t('editor:link.hintPage', {
        type: pageTypeStyle(page.type).label,
        title: page.title,
      }),
  }
}
