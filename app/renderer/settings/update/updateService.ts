// Looking for a newer version, getting it and changing over to it.

import { finishWork, mayClose } from '../../platform/ending.ts'
import { checkUpdate, isDesktop, relaunch, type UpdateInfo } from '../../platform/index.ts'

/** After the start, when the window has settled. */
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

/** Starts the application again, in the new version when one was downloaded. */
/** False when the user stays for the sake of unsaved text. An installer may end us at once, so the page finishes first. */
export async function relaunchApp(): Promise<boolean> {
  await finishWork()
  if (!(await mayClose())) return false
  await relaunch()
  return true
}
