// Opens the feeds screen, at an item, a feed, a folder or one of its views.

import type { FeedView } from '../feeds/feed.ts'
import { ALL_FEEDS, type FeedScope, feedsInScope } from '../feeds/scope.ts'
import { useInboxRequestStore } from '../feeds/useInboxRequestStore.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { canLeavePage } from '../wiki/leavingPages.ts'
import { here, push, replace } from './navigation.ts'
import { useNavigationStack } from './navigationStack.ts'

export function openFeedItem(itemId: string): void {
  const go = here().page === 'feedItem' ? replace : push
  go({ page: 'feedItem', itemId })
}

export function openFeedManager(): void {
  if (here().page !== 'feedManager') push({ page: 'feedManager' })
}

/** Shows only the given feed, or all feeds for null. Without an argument the screen stays as it was. */
export function openInbox(feedId?: string | null): void {
  const { setScope, focusFeed } = useInboxStore.getState()
  if (feedId === null) setScope(ALL_FEEDS)
  else if (feedId !== undefined) focusFeed(feedId)
  useNavigationStack.getState().reset({ page: 'tab', tab: 'feeds' })
}

export async function openFeeds(scope: FeedScope, view?: FeedView): Promise<void> {
  if (!(await canLeavePage())) return
  const { feeds, folders, feedView, setScope, setFeedView } = useInboxStore.getState()
  const filed = scope.kind === 'folder' ? feedsInScope(feeds, folders, scope) : []
  if (filed.length > 0) {
    // Sets a filter rather than a scope, so that the user can add other feeds to it.
    setScope(ALL_FEEDS)
    setFeedView('stream', { feedIds: filed.map(({ id }) => id) })
  } else {
    setScope(scope)
    const wanted = scope.kind === 'folder' ? 'stream' : view
    if (wanted && wanted !== feedView) setFeedView(wanted)
  }
  useInboxRequestStore.getState().showList()
  openInbox()
}

/** Brings the feeds screen forward when something in it is asked for; the screen then takes the request itself. */
export function followInboxRequests(): () => void {
  return useInboxRequestStore.subscribe(({ request, digest, clear, clearDigest }, before) => {
    if (request && request !== before.request) void showFeedsFor(() => clear(request.seq))
    if (digest && digest !== before.digest) void showFeedsFor(() => clearDigest(digest.seq))
  })
}

async function showFeedsFor(giveUp: () => void): Promise<void> {
  const { scope, feedView, setScope, setFeedView } = useInboxStore.getState()
  if (scope.kind !== 'all') setScope(ALL_FEEDS)
  if (feedView !== 'digest') setFeedView('digest')
  const current = here()
  if (current.page === 'tab' && current.tab === 'feeds') return
  if (await canLeavePage()) useNavigationStack.getState().reset({ page: 'tab', tab: 'feeds' })
  else giveUp()
}
