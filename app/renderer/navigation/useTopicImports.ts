// The state of the import dialog, and the new sources on their way to the topic that asked for them.

import { useState } from 'react'
import { useWikiStore } from '../wiki/useWikiStore.ts'

/** The topic page that the new sources belong to, and the folder on it, if any. */
interface ImportTarget {
  root: string
  rel: string
  folderId: string | null
}

/** Sources that were imported for a topic. Its page adds them to the topic and then consumes the event. */
export interface TopicImportEvent extends ImportTarget {
  id: number
  ids: readonly string[]
}

let lastEventId = 0

export type TopicImports = ReturnType<typeof useTopicImports>

export function useTopicImports() {
  const [dialog, setDialog] = useState<{ open: boolean; target: ImportTarget | null }>({ open: false, target: null })
  const [events, setEvents] = useState<readonly TopicImportEvent[]>([])
  const { target } = dialog

  return {
    dialogOpen: dialog.open,
    setDialogOpen: (open: boolean) => setDialog({ open, target: open ? null : target }),
    importIntoTopic(rel: string, folderId: string | null) {
      const { root } = useWikiStore.getState()
      if (root !== null) setDialog({ open: true, target: { root, rel, folderId } })
    },
    onImported(ids: readonly string[]) {
      if (target) setEvents((waiting) => [...waiting, { ...target, id: ++lastEventId, ids }])
    },
    eventFor: (rel: string) => {
      const { root } = useWikiStore.getState()
      return events.find((event) => event.root === root && event.rel === rel)
    },
    consume: (id: number) => setEvents((waiting) => waiting.filter((event) => event.id !== id)),
  }
}
