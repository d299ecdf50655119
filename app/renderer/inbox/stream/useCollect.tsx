// Saves items, to Unsorted or on into a topic. Each has its own sign of work, since a site may take a minute to answer.

import { type ReactNode, useState } from 'react'
import type { SavedItemResult } from '../../feeds/store/inboxState.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { TopicAssignFlow } from '../../filing/TopicAssignFlow.tsx'
import { useBookStore } from '../../library/useBookStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { announceSaved, collectTargetLabels, savedToText, toastCollectFailure } from './collect.ts'

export interface Collecting {
  /** The items that are being saved. */
  busyIds: ReadonlySet<string>
  /** `collect` and `collectTo` never change, and do nothing for an item that is being saved. */
  collect(itemId: string): Promise<void>
  collectTo(itemId: string): Promise<void>
  /** The dialog that chooses a topic, for one source after the other. The caller draws it. */
  dialog: ReactNode
  dialogOpen: boolean
}

export function useCollect(): Collecting {
  const [busyIds, setBusyIds] = useState<ReadonlySet<string>>(new Set())
  const [unfiledBookIds, setUnfiledBookIds] = useState<readonly string[]>([])

  const [actions] = useState(() => {
    const saving = new Set<string>()
    async function save(itemId: string): Promise<SavedItemResult | null> {
      if (saving.has(itemId)) return null
      setBusyIds(new Set(saving.add(itemId)))
      try {
        const saved = await useInboxStore.getState().saveWithOrigin(itemId)
        await useBookStore.getState().loadBooks()
        return saved
      } catch (error) {
        toastCollectFailure(error)
        return null
      } finally {
        saving.delete(itemId)
        setBusyIds(new Set(saving))
      }
    }
    return {
      async collect(itemId: string) {
        const saved = await save(itemId)
        if (!saved) return
        const labelOf = collectTargetLabels(useWikiIndexStore.getState().index)
        announceSaved(savedToText(labelOf(saved.bookId)), new Map([[itemId, saved]]))
      },
      async collectTo(itemId: string) {
        const saved = await save(itemId)
        if (saved) setUnfiledBookIds((waiting) => [...waiting, saved.bookId])
      },
    }
  })

  const [bookId] = unfiledBookIds
  const closeDialog = () => setUnfiledBookIds((waiting) => waiting.filter((id) => id !== bookId))
  const dialog = bookId !== undefined && <TopicAssignFlow key={bookId} bookIds={[bookId]} onOpenChange={closeDialog} />
  return { busyIds, ...actions, dialog, dialogOpen: bookId !== undefined }
}
