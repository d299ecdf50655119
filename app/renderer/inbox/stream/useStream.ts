// The items that the stream lists under the store's scope and filters.

import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { effectiveFeedFilters } from '../../feeds/scope.ts'
import { streamItems, streamNavigationItems } from '../../feeds/streamItems.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { idsOf } from './itemActions.ts'

export type Stream = ReturnType<typeof useStream>

export function useStream() {
  const inbox = useInboxStore(
    useShallow(({ feeds, folders, items, scope, filters }) => ({ feeds, folders, items, scope, filters })),
  )
  return useMemo(() => {
    const { feeds, folders, items, scope } = inbox
    const filters = effectiveFeedFilters(feeds, folders, scope, { ...inbox.filters, folderIds: [] })
    const listed = streamItems(feeds, items, scope, filters, folders)
    const navigated = filters.status === 'all' ? listed : streamNavigationItems(feeds, items, scope, filters, folders)
    return {
      feeds,
      folders,
      items,
      scope,
      filters,
      listed,
      /** The ids that "previous" and "next" follow. */
      order: idsOf(navigated),
      /** Identifies this list, for its selection and its remembered scroll position. */
      listKey: JSON.stringify([scope, filters]),
    }
  }, [inbox])
}
