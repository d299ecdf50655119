// Checks for a newer version of the application, downloads it and installs it, on the systems that support this.

import type { Events } from '@quillmere/core/bridge/events.ts'
import { serviceAddresses } from '@quillmere/core/services.ts'
import type { Page } from '@quillmere/shell/channels.ts'
import type { Shell } from '@quillmere/shell/shell.ts'
import { tr } from '../language.ts'
import { macUpdater } from './macUpdater.ts'
import type { Updater, UpdaterOptions } from './systemUpdater.ts'
import { windowsUpdater } from './windowsUpdater.ts'

const UPDATERS: Partial<Record<NodeJS.Platform, (options: UpdaterOptions) => Updater>> = {
  darwin: macUpdater,
  win32: windowsUpdater,
}

let updater: Updater | undefined

export function registerUpdater(
  { channels, close }: Pick<Shell, 'channels' | 'close'>,
  { isDev, platform = process.platform }: { isDev: boolean; platform?: NodeJS.Platform },
): void {
  const feedUrl = `${serviceAddresses(process.env).updates}/`
  updater = isDev ? undefined : UPDATERS[platform]?.({ feedUrl, quit: () => void close() })
  let asking: Page
  let download: Promise<void> | null = null

  channels.handle('velto:update:check', () => {
    // Without an updater nobody is asked, so "no newer version" would be a guess.
    if (!UPDATERS[platform]) throw new Error(unsupported())
    return updater?.check()
  })
  channels.handle('velto:update:download', (page) => {
    if (isDev) throw new Error(tr('开发版不支持更新', 'Updates are not available in development builds'))
    if (!updater) throw new Error(unsupported())
    // After a reload the new page joins the download that the old one started.
    asking = page
    download ??= updater
      .download((downloaded, total) => {
        asking.send('velto:event', 'update-progress', { downloaded, total } satisfies Events['update-progress'])
      })
      .finally(() => {
        download = null
      })
    return download
  })
}

function unsupported(): string {
  return tr('这个系统不支持自动更新', 'Automatic updates are not supported on this system')
}

/** Returns true if the installation has begun. The application then ends, and the new version starts. */
export async function installDownloadedUpdate(): Promise<boolean> {
  return (await updater?.install()) ?? false
}
