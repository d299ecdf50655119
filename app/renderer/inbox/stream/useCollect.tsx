// Saves one item at a time, to Unsorted or on into a topic.

import { type ReactNode, useRef, useState } from 'react'
import type { SavedItemResult } from '../../feeds/store/inboxState.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { TopicAssignFlow } from '../../filing/TopicAssignFlow.tsx'
import { useBookStore } from '../../library/useBookStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { announceSaved, collectTargetLabels, savedToText, toastCollectFailure } from './collect.ts'

export interface Collecting {
  /** The item that is being saved. */
  busyId: string | null
  /** `collect` and `collectTo` never change, and do nothing while a save is running. */
  collect(itemId: string): Promise<void>
  collectTo(itemId: string): Promise<void>
  /** The dialog that chooses a topic, for the caller to draw. */
  dialog: ReactNode
  dialogOpen: boolean
}

export function useCollect(): Collecting {
  const [busyId, setBusyId] = useState<string | null>(null)
  const [filedBookIds, setFiledBookIds] = useState<string[] | null>(null)
  const isSaving = useRef(false)

  const [actions] = useState(() => {
    async function save(itemId: string): Promise<SavedItemResult | null> {
      if (isSaving.current) return null
      isSaving.current = true
      setBusyId(itemId)
      try {
        const saved = await useInboxStore.getState().saveWithOrigin(itemId)
        await useBookStore.getState().loadBooks()
        return saved
      } catch (error) {
        toastCollectFailure(error)
        return null
      } finally {
        isSaving.current = false
        setBusyId(null)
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
        if (saved) setFiledBookIds([saved.bookId])
      },
    }
  })

  const dialog = <TopicAssignFlow bookIds={filedBookIds} onOpenChange={(open) => open || setFiledBookIds(null)} />
  return { busyId, ...actions, dialog, dialogOpen: filedBookIds !== null }
}
