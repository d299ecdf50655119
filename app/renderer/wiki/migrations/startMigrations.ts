// Brings a folder from an earlier version up to date in the background, whenever a scan has found older pages in it.

import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { hasPagesToMigrate, indexedFolder } from './candidates.ts'

/** Returns a function that stops it. */
export function startWikiMigrations(): () => void {
  function look(): void {
    const folder = indexedFolder()
    if (!folder || !hasPagesToMigrate(folder)) return
    import('./runMigrations.ts')
      .then(({ runMigrations }) => runMigrations())
      .catch((error) => console.error('[wiki] migration failed:', error))
  }
  // Not at every change of the index: what is being typed changes that too.
  const stopWatchingScans = useWikiIndexStore.subscribe((now, before) => before.loading && !now.loading && look())
  const stopWatchingTree = useWikiStore.subscribe((now, before) => now.tree !== before.tree && look())
  return () => {
    stopWatchingScans()
    stopWatchingTree()
  }
}
