// The state of the import dialog, and the topic that gets the new sources.

import { useEffect, useState } from 'react'
import { moveBooksToTopic } from '../wiki/topics/bookTopics.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'

/** The topic page that the new sources belong to. */
interface ImportTarget {
  root: string
  /** The page's path, which changes when the topic is renamed during the import. */
  rel: string
}

export type TopicImports = ReturnType<typeof useTopicImports>

export function useTopicImports() {
  const [dialog, setDialog] = useState<{ open: boolean; target: ImportTarget | null }>({ open: false, target: null })
  const { target } = dialog
  useEffect(() => (target ? followRenames(target) : undefined), [target])

  return {
    dialogOpen: dialog.open,
    setDialogOpen: (open: boolean) => setDialog({ open, target: open ? null : target }),
    importIntoTopic(rel: string) {
      const { root } = useWikiStore.getState()
      if (root !== null) setDialog({ open: true, target: { root, rel } })
    },
    /** Rejects when the topic cannot take the sources. */
    async onImported(ids: readonly string[]): Promise<void> {
      if (target) await moveBooksToTopic(target.root, ids, target.rel)
    },
  }
}

function followRenames(target: ImportTarget): () => void {
  return useWikiStore.subscribe(({ lastRelMoves }, before) => {
    if (lastRelMoves === before.lastRelMoves || lastRelMoves?.root !== target.root) return
    target.rel = lastRelMoves.moves.find(({ from }) => from === target.rel)?.to ?? target.rel
  })
}
