// Brings a folder from an earlier version up to date in the background, whenever a scan has found older pages in it.

import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { hasPagesToMigrate, indexedFolder } from './candidates.ts'

/** Starts the migrations. Returns a function that stops this. */
export function startWikiMigrations(): () => void {
  function look(): void {
    const folder = indexedFolder()
    if (!folder || !hasPagesToMigrate(folder)) return
    import('./runMigrations.ts')
      .then(({ runMigrations }) => runMigrations())
      .catch((error) => console.error('[wiki] migration failed:', error))
  }
  // The migrations start only after a scan, and not at every change of the index, which typing changes too.
  const stopWatchingScans = useWikiIndexStore.subscribe((now, before) => before.loading && !now.loading && look())
  const stopWatchingTree = useWikiStore.subscribe((now, before) => now.tree !== before.tree && look())
  return () => {
    stopWatchingScans()
    stopWatchingTree()
  }
}
