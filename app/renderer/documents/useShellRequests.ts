// Carries out what the rest of the program asks of an open shell: show this page, show this source, follow these
// renames.

import { useEffect, useEffectEvent, useRef } from 'react'
import { usePeekRequestStore } from '../navigation/usePeekRequestStore.ts'
import { bookTabRel } from '../wiki/tabs/tabsState.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import type { DocumentShellProps } from './shellProps.ts'
import type { PageTabs } from './tabs/usePageTabs.ts'

export function useShellRequests(tabs: PageTabs, shell: DocumentShellProps): void {
  const { enabled, restored, openPeek, dispatch } = tabs
  const { page, index, openBookRequest } = shell
  const isReady = enabled && restored

  // A request meant for another topic is left in the store, untouched.
  const peek = usePeekRequestStore(({ request }) => (request?.topicRel === page.rel ? request : null))
  useEffect(() => {
    if (!peek || !isReady) return
    // Cleared before the index is asked, so a request for an unknown page is dropped and does not
    // wait for the page to appear.
    usePeekRequestStore.getState().clear()
    if (index.byRel.has(peek.rel)) openPeek(peek.rel)
  }, [peek, isReady, index, openPeek])

  // The number tells a new request from one already handled, which the effect may meet again when
  // `isReady` changes. The same book under a new number opens again.
  const handledSeq = useRef<number | null>(null)
  const reportHandled = useEffectEvent(() => shell.onOpenBookHandled?.())
  useEffect(() => {
    if (!openBookRequest || !isReady || openBookRequest.seq === handledSeq.current) return
    handledSeq.current = openBookRequest.seq
    openPeek(bookTabRel(openBookRequest.bookId), { position: openBookRequest.position })
    reportHandled()
  }, [openBookRequest, isReady, openPeek])

  useEffect(() => {
    if (!enabled) return
    return useWikiStore.subscribe(({ root, lastRelMoves }, before) => {
      if (lastRelMoves === before.lastRelMoves || lastRelMoves?.root !== root) return
      // A rename takes no page off the screen, so each `dispatch` applies at once and the moves
      // take effect in their order.
      for (const move of lastRelMoves.moves) dispatch({ ...move, type: 'renameRel' })
    })
  }, [enabled, dispatch])
}
