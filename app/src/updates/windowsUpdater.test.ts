// Runs the real update client with a server on loopback and a shell script as the installer.

import { chmodSync, globSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sha512, startTestFeed, type TestFeed } from './testing/testFeed.ts'
import { windowsUpdater } from './windowsUpdater.ts'

/** The client asks for the manifest of the system on which it runs. */
const MANIFESTS = ['latest.yml', 'latest-mac.yml', 'latest-linux.yml', 'latest-linux-arm64.yml']

let home: string
let feed: TestFeed
/**
 * Shared by the tests, so its calls are cleared after each one. Otherwise the count of calls would
 * depend on their order.
 */
const quit = vi.fn()

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'quillmere-installer-'))
  // Puts the client's cache inside the temporary folder, where the tests search for the installer
  // and the cleanup removes it.
  for (const name of ['HOME', 'XDG_CACHE_HOME']) vi.stubEnv(name, home)
  feed = await startTestFeed()
})
afterEach(() => {
  vi.unstubAllEnvs()
  quit.mockClear()
  feed.close()
  rmSync(home, { recursive: true })
})

/**
 * The default notes are blank. They are trimmed to nothing, and check then leaves the notes out of
 * its offer.
 */
function announce(version: string, installer: string, notes = '"  "'): void {
  feed.files['Setup.exe'] = installer
  const manifest = `version: ${version}\nreleaseNotes: ${notes}\nfiles: [{ url: Setup.exe, sha512: ${sha512(installer)} }]`
  for (const name of MANIFESTS) feed.files[name] = manifest
}

test('an installer is found, checked and started when the application ends', async () => {
  // This installer writes its arguments to a file, which is how the test sees that it ran and with
  // which options.
  const installer = `#!/bin/sh\necho "$@" >'${home}/arguments'\n`
  const updates = windowsUpdater({ feedUrl: feed.url, quit })
  announce('0.1.0', installer)
  expect(await updates.check()).toBeNull()
  // The entry without a note is dropped, and the other two are joined by an empty line.
  announce('99.0.0', installer, '[{ version: 99.0.0, note: Faster. }, { version: 98.0.0, note: }, { note: Calmer. }]')
  expect(await updates.check()).toEqual({ version: '99.0.0', notes: 'Faster.\n\nCalmer.' })
  // Finding an update is not enough: install refuses until a download has succeeded.
  expect(await updates.install()).toBe(false)

  const reports: number[][] = []
  await updates.download((...progress) => reports.push(progress))
  expect(reports.at(-1)).toEqual([installer.length, installer.length])
  // The downloaded script is not executable yet, and the client starts it as a program. This must
  // happen between the download and install.
  for (const file of globSync(`${home}/**/Setup.exe`)) chmodSync(file, 0o755)
  expect(await updates.install()).toBe(true)
  expect(quit).toHaveBeenCalledOnce()
  // The installer is a separate process that may still be running when install returns, so the
  // file is awaited. The missing silent flag and the "--force-run" come from install(false, true).
  await vi.waitFor(() => expect(readFileSync(join(home, 'arguments'), 'utf8')).toBe('--updated --force-run\n'))
})

test('an installer with the wrong digest is deleted', async () => {
  announce('99.0.0', 'as announced')
  // Replaces the content after the manifest has recorded the digest of the announced one, so the
  // two disagree.
  feed.files['Setup.exe'] = 'something else'
  const updates = windowsUpdater({ feedUrl: feed.url, quit })
  expect(await updates.check()).toEqual({ version: '99.0.0' })
  await expect(updates.download(() => {})).rejects.toThrow('安装包校验失败（sha512 不一致），请重试')
  // The failed download leaves the updater not ready, so install returns false, and no installer
  // remains in the cache.
  expect([await updates.install(), globSync(`${home}/**/*.exe`)]).toEqual([false, []])
})
