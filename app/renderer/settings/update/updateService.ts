// Looks for a newer version, downloads it and restarts the application with it.

import { finishWork, mayClose } from '../../platform/ending.ts'
import { checkUpdate, isDesktop, relaunch, type UpdateInfo } from '../../platform/index.ts'

/** The time from the start of the application to the first check. */
export const UPDATE_CHECK_DELAY_MS = 8000

export type UpdateCheck =
  { status: 'available'; update: UpdateInfo } | { status: 'latest' } | { status: 'error'; error: unknown }

/** Never rejects. */
export async function checkForUpdate(): Promise<UpdateCheck> {
  if (!isDesktop()) return { status: 'latest' }
  try {
    const update = await checkUpdate()
    return update ? { status: 'available', update } : { status: 'latest' }
  } catch (error) {
    console.error('[updater] Update check failed:', error)
    return { status: 'error', error }
  }
}

export async function findAvailableUpdate(): Promise<UpdateInfo | null> {
  const check = await checkForUpdate()
  return check.status === 'available' ? check.update : null
}

/** Reports the downloaded and the total number of bytes. */
export function downloadAndInstallUpdate(
  update: UpdateInfo,
  onProgress: (downloaded: number, total: number) => void,
): Promise<void> {
  return update.downloadAndInstall(onProgress)
}

/**
 * Restarts the application, in the new version if one was downloaded. Returns false when the user stays because of
 * unsaved text. Finishes all writes first, since an installer may end the application at once.
 */
export async function relaunchApp(): Promise<boolean> {
  await finishWork()
  if (!(await mayClose())) return false
  await relaunch()
  return true
}
