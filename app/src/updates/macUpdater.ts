// Updates on macOS: the application replaces its own bundle if the system allows that, else it offers a disk image.

import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { access, constants, mkdir, open, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import manifest from '../../package.json' with { type: 'json' }
import { tr } from '../language.ts'
import { compareVersions } from './compareVersions.ts'
import { downloadPackage, fetchText } from './download.ts'
import { macInstallScript } from './macInstallScript.ts'
import { type PackageFile, parseUpdateManifest } from './manifest.ts'
import type { Updater, UpdaterOptions } from './systemUpdater.ts'

interface MacSystem {
  /** The path of the running program. */
  executable?: string
  /** The path of the system's tool that unpacks archives and copies bundles. */
  ditto?: string
}

/**
 * The calls must come in order: `check` fills `pending`, `download` needs it and fills `ready`,
 * and `install` needs that. Out of order, `download` throws and `install` returns false.
 */
export function macUpdater(
  { feedUrl, quit }: UpdaterOptions,
  { executable = process.execPath, ditto = '/usr/bin/ditto' }: MacSystem = {},
): Updater {
  /** The update that the last check found, if the application can install it itself. */
  let pending: { zip: PackageFile; bundle: string } | null = null
  let ready: { newBundle: string; bundle: string } | null = null

  return {
    async check() {
      // The file name is simply appended, so `feedUrl` must end in a slash.
      const { version, files, releaseNotes } = parseUpdateManifest(await fetchText(`${feedUrl}latest-mac.yml`))
      // Cleared only after the manifest was read, so a failed request keeps the earlier offer,
      // while a check without an installable update withdraws it.
      pending = null
      if (compareVersions(version, manifest.version) <= 0) return null
      const zip = files.find(({ url }) => /\.zip(\?.*)?$/i.test(url))
      if (!zip) throw new Error(tr('更新清单里没有 Mac 安装包', 'No Mac package in the update manifest'))
      const offer = { version, ...(releaseNotes && { notes: releaseNotes }) }
      const bundle = await replaceableBundle(executable)
      if (!bundle) return { ...offer, manualDownloadUrl: `${feedUrl}Quillmere-macOS.dmg` }
      pending = { zip: { ...zip, url: new URL(zip.url, feedUrl).href }, bundle }
      return offer
    },

    async download(onProgress) {
      if (!pending) throw new Error(tr('请先检查更新', 'Check for updates first'))
      const { zip, bundle } = pending
      // An earlier `ready` points into the folder that is deleted next.
      ready = null
      const folder = join(tmpdir(), 'Quillmere-update')
      const archive = join(folder, 'update.zip')
      const unpacked = join(folder, 'app')
      await rm(folder, { recursive: true, force: true })
      // Without `recursive` this fails if the name is taken again, so the folder is new and open
      // to this user alone.
      await mkdir(folder, { mode: 0o700 })
      try {
        await downloadPackage(zip, archive, onProgress)
        await promisify(execFile)(ditto, ['-x', '-k', archive, unpacked])
        await rm(archive)
        const name = (await readdir(unpacked)).find((entry) => entry.endsWith('.app'))
        if (!name) throw new Error(tr('安装包里没有找到 app', 'No app found in the package'))
        ready = { newBundle: join(unpacked, name), bundle }
      } catch (error) {
        await rm(folder, { recursive: true, force: true })
        throw error
      }
    },

    async install() {
      // Checked again, because the bundle may have been moved or become read-only since the
      // download. False means that nothing was started.
      if (!ready || (await replaceableBundle(executable)) !== ready.bundle) return false
      const script = join(tmpdir(), 'Quillmere-update-install.sh')
      const logFile = join(tmpdir(), 'Quillmere-update-install.log')
      for (const file of [script, logFile]) await rm(file, { force: true })
      await writeFile(script, macInstallScript(ditto), { mode: 0o755, flag: 'wx' })
      const log = await open(logFile, 'wx')
      // Detached and writing to a file, so it can go on when this process and its output are gone.
      const installer = spawn('/bin/sh', [script, String(process.pid), ready.newBundle, ready.bundle], {
        detached: true,
        stdio: ['ignore', log.fd, log.fd],
      })
      // Rejects if the shell cannot be started, and then the application doesn't quit. The log is
      // closed either way, as the child has its own handle.
      await once(installer, 'spawn').finally(() => log.close())
      // The script waits for this process, so this process must not wait for the script.
      installer.unref()
      quit()
      return true
    },
  }
}

/** Returns the bundle that the program runs from, or null if it cannot be replaced there. */
async function replaceableBundle(executable: string): Promise<string | null> {
  // For `/Applications/Quillmere.app/Contents/MacOS/quillmere`, `bundle` is
  // `/Applications/Quillmere.app`; a path without that structure gives undefined.
  const [, bundle] = /^(.+?\.app)\/Contents\/MacOS\/[^/]+$/.exec(executable) ?? []
  // The system runs a quarantined application from a temporary copy.
  if (!bundle || bundle.includes('/AppTranslocation/')) return null
  // The folder around the bundle counts too, because the script puts the new copy there and
  // renames bundles in it.
  const checks = [bundle, dirname(bundle)].map((folder) => access(folder, constants.W_OK))
  return Promise.all(checks).then(
    () => bundle,
    () => null,
  )
}
