// Updates on Windows, through the client that belongs to the usual installers. It was made for another runtime, so this
// file supplies the paths and the downloads that it expects from there.

import { join } from 'node:path'
import type { NsisUpdater } from 'electron-updater'
import manifest from '../../package.json' with { type: 'json' }
import { downloadPackage, fetchText } from './download.ts'
import type { Updater, UpdaterOptions } from './systemUpdater.ts'

export function windowsUpdater({ feedUrl, quit }: UpdaterOptions): Updater {
  let created: Promise<NsisUpdater> | null = null
  let isReady = false
  const client = () => (created ??= createClient(feedUrl))

  return {
    async check() {
      const found = await (await client()).checkForUpdates()
      if (!found?.isUpdateAvailable) return null
      const { version, releaseNotes } = found.updateInfo
      const notes = readableNotes(releaseNotes)
      return { version, ...(notes && { notes }) }
    },

    async download(onProgress) {
      isReady = false
      const updater = await client()
      const forward = ({ transferred, total }: { transferred: number; total: number }) => onProgress(transferred, total)
      updater.on('download-progress', forward)
      try {
        await updater.downloadUpdate()
        isReady = true
      } finally {
        updater.off('download-progress', forward)
      }
    },

    async install() {
      if (!isReady || !(await client()).install(false, true)) return false
      quit()
      return true
    },
  }
}

/** Loads the client on first use, since no other system needs it. */
async function createClient(feedUrl: string): Promise<NsisUpdater> {
  const { NsisUpdater } = await import('electron-updater')
  const { getAppCacheDir } = await import('electron-updater/out/AppAdapter.js')
  const updater = new NsisUpdater(null, {
    name: 'Quillmere',
    version: manifest.version,
    isPackaged: true,
    appUpdateConfigPath: join(import.meta.dirname, 'windowsClient.yml'),
    baseCachePath: getAppCacheDir(),
    userDataPath: join(getAppCacheDir(), 'quillmere-updater'),
    whenReady: async () => {},
    // The client need not end the application, since our own code does.
    quit() {},
    relaunch() {},
    onQuit() {},
  })
  Object.assign(updater, { httpExecutor: network })
  updater.setFeedURL({ provider: 'generic', url: feedUrl })
  updater.autoDownload = false
  updater.autoInstallOnAppQuit = false
  // These two features need requests that our replacement for the network does not support.
  updater.disableDifferentialDownload = true
  updater.disableWebInstaller = true
  updater.logger = null
  return updater
}

interface RequestOptions {
  protocol: string
  hostname: string
  port?: string
  path: string
}

interface DownloadOptions {
  sha512?: string
  onProgress?(progress: { transferred: number; total: number }): void
}

/** Replaces the network that the client expects. Drops its headers, which would identify the installation. */
const network = {
  request: ({ protocol, hostname, port, path }: RequestOptions) =>
    fetchText(`${protocol}//${hostname}${port ? `:${port}` : ''}${path}`),
  download: (url: URL, file: string, { sha512 = '', onProgress }: DownloadOptions) =>
    downloadPackage({ url: url.href, sha512 }, file, (transferred, total) => onProgress?.({ transferred, total })),
}

function readableNotes(notes: string | ReadonlyArray<{ note: string | null }> | null | undefined): string {
  if (typeof notes === 'string') return notes.trim()
  return (notes ?? [])
    .map(({ note }) => note)
    .filter(Boolean)
    .join('\n\n')
}
