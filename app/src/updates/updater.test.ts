/*
 * Drives the update channels as a page would, from a request on a Channels object through
 * registerUpdater to a feed on loopback. The feed and the stubbed environment must exist before an
 * updater is registered, because registration reads the server's address once. The registered
 * updater is state of the module, so installDownloadedUpdate acts on the one from the latest
 * registration.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { Channels, type Page } from '@quillmere/shell/channels.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setUiLanguage } from '../language.ts'
import { sha512, startTestFeed, type TestFeed } from './testing/testFeed.ts'
import { installDownloadedUpdate, registerUpdater } from './updater.ts'

const CHECK = 'velto:update:check'
const DOWNLOAD = 'velto:update:download'
const UNSUPPORTED = 'Automatic updates are not supported on this system'
const INSTALLER = 'An installer in two halves.'

let home: string
let feed: TestFeed

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'quillmere-updater-'))
  feed = await startTestFeed()
  for (const name of ['HOME', 'XDG_CACHE_HOME']) vi.stubEnv(name, home)
  // Registration adds the closing slash itself, so it is cut off here. The spaces must be gone
  // before the address is used, or the download test could not reach the feed.
  vi.stubEnv('VELTO_UPDATE_URL', ` ${feed.url.slice(0, -1)} `)
  const manifest = `version: 99.0.0\nfiles:\n  - url: new.exe\n    sha512: ${sha512(INSTALLER)}\n  - url: new.zip\n    sha512: x`
  // The client picks the manifest by the machine on which the test runs, not by the platform given
  // to register.
  for (const name of ['latest-mac.yml', 'latest-linux.yml', 'latest-linux-arm64.yml']) feed.files[name] = manifest
})
afterEach(() => {
  vi.unstubAllEnvs()
  feed.close()
  rmSync(home, { recursive: true })
})

function register(platform: NodeJS.Platform, isDev = false): Channels {
  const channels = new Channels()
  registerUpdater({ channels, close: async () => {} }, { isDev, platform })
  return channels
}

// Both rows go through one comparison. On darwin the check passes the platform test and yields
// undefined, since a development build creates no updater. On linux it throws, and messageOf turns
// the error into its text.
test.each([
  ['a development build finds nothing', 'darwin', true, undefined, 'Updates are not available in development builds'],
  ['on a system without updates the check fails', 'linux', false, UNSUPPORTED, UNSUPPORTED],
] as const)('%s, and the download says why', async (_name, platform, isDev, found, reason) => {
  setUiLanguage('en')
  const channels = register(platform, isDev)
  const page: Page = { alive: true, send() {} }
  expect(await channels.request(page, CHECK, []).catch(messageOf)).toBe(found)
  await expect(channels.request(page, DOWNLOAD, [])).rejects.toThrow(reason)
  expect(await installDownloadedUpdate()).toBe(false)
  setUiLanguage('zh')
})

test('after a reload the page joins the running download, and the progress goes only to the new page', async () => {
  const channels = register('win32')
  const heard: unknown[] = []
  const pageNamed = (name: string): Page => ({ alive: true, send: (...message) => heard.push([name, ...message]) })
  const answers: ServerResponse[] = []
  // Sends 10 of the 27 characters and keeps the response open, so the download is still running
  // when the second page asks. Each request adds an entry to answers, which later shows how many
  // downloads were started.
  feed.files['new.exe'] = (response) => {
    response.writeHead(200, { 'Content-Length': INSTALLER.length }).write(INSTALLER.slice(0, 10))
    answers.push(response)
  }
  expect(await channels.request(pageNamed('old'), CHECK, [])).toEqual({ version: '99.0.0' })
  const first = channels.request(pageNamed('old'), DOWNLOAD, [])
  const progress = (page: string, downloaded: number) => [
    page,
    'velto:event',
    'update-progress',
    { downloaded, total: INSTALLER.length },
  ]
  // The old page must have its report before the new one asks, because the second request
  // redirects all later progress.
  await vi.waitFor(() => expect(heard).toEqual([progress('old', 10)]))
  const second = channels.request(pageNamed('new'), DOWNLOAD, [])
  answers[0]?.end(INSTALLER.slice(10))
  await Promise.all([first, second])
  // The last report says 27 of 27 and went to the new page. One answer proves that the second
  // request joined the first download.
  expect([heard.at(-1), answers.length]).toEqual([progress('new', INSTALLER.length), 1])
})
