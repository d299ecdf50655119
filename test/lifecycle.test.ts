// Starting and ending: one instance, no process left behind whichever is killed, and one clear sentence when something
// is missing.

import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { findBrowser } from '@quillmere/shell/browser.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { launchApplication, type RunningApplication, startApplication } from './application.ts'
import { processesIn } from './processes.ts'

const MAIN = join(import.meta.dirname, '..', 'app/src/main.ts')
const PATIENCE = { timeout: 10_000 }

let app: RunningApplication | undefined
afterEach(async () => {
  await app?.stop()
  // Forgets the stopped application, so that a test that fails before its own start does not stop
  // this one again.
  app = undefined
})

/**
 * Processes end some time after the window or their parent, so the list is read repeatedly until
 * it is empty or ten seconds have passed.
 */
const nothingRuns = (home: string) => vi.waitFor(() => expect(processesIn(home)).toEqual([]), PATIENCE)

/**
 * Finds the browser by its command line, which Linux offers under `/proc`. Reading it as latin1
 * accepts whatever bytes the arguments hold. Without a match the result is NaN, and `process.kill`
 * throws on that.
 */
function browserOf({ home }: RunningApplication): number {
  const isBrowser = (pid: number) => readFileSync(`/proc/${pid}/cmdline`, 'latin1').includes('--remote-debugging-pipe')
  return Number(processesIn(home).find(isBrowser))
}

test.each(['window', 'main process', 'browser'])('no process is left when the %s ends first', async (first) => {
  app = await startApplication()
  // Starts the assistant's process as well.
  await app.page.evaluate(() => window.velto.invoke('agent_answer', { id: 'nobody asked' }))
  if (first === 'window') await app.page.close()
  else process.kill(first === 'browser' ? browserOf(app) : Number(app.process.pid), 'SIGKILL')
  await nothingRuns(app.home)
  // Node reports null as the exit code of a process that a signal ended. When the window or the
  // browser goes first, the main process ends by itself with 0.
  expect(await app.ended).toBe(first === 'main process' ? null : 0)
})

test('a relaunch opens the same library anew and leaves no process behind', async () => {
  app = await startApplication({ launcher: true })
  await app.page.evaluate(() => localStorage.setItem('mark', 'kept'))
  // The process that the test started is left out, because it stays alive over the relaunch. The
  // others must all have been replaced afterwards.
  const before = processesIn(app.home).filter((pid) => pid !== app?.process.pid)
  // Listens before the relaunch is asked for, or the window could close unnoticed and the wait
  // would not end.
  const old = app.page.waitForEvent('close')
  // `void` keeps the page from returning the promise, whose answer might not come from a page that
  // is closing.
  await app.page.evaluate(() => void window.velto.app.relaunch())
  await old
  await app.reattach()
  expect(await app.page.evaluate(() => localStorage.getItem('mark'))).toBe('kept')
  expect(processesIn(app.home).filter((pid) => before.includes(pid))).toEqual([])
  await app.close()
  await nothingRuns(app.home)
  expect(await app.ended).toBe(0)
})

test('a second start ends at once and leaves the first window open', async () => {
  app = await startApplication()
  // The same configuration folder is what makes this start meet the one that is already running.
  const second = spawn(process.execPath, [MAIN, '--dev'], {
    env: { ...process.env, XDG_CONFIG_HOME: join(app.home, 'config') },
  })
  expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0)
  // An answer from the first window shows that it is not only open but still served.
  expect(await app.page.evaluate(() => window.velto.app.version())).toMatch(/^\d+\.\d+\.\d+$/)
})

/** Blocks the page for 2.5 s after the event, so that the ending has to wait for its writes. */
function blockPage(event: string): void {
  // A busy loop holds the page's only thread, so nothing else runs there; a timer would leave it
  // free to answer. `evaluate` sends the function as source text, so it cannot use anything from
  // this module.
  const block = () => {
    for (const endMs = Date.now() + 2500; Date.now() < endMs; );
  }
  // The timeout lets the page's own handlers for the event run first and blocks only after them.
  addEventListener(event, () => setTimeout(block))
}

test.each<[string, string, (last: RunningApplication) => unknown]>([
  ['the user closes it', 'beforeunload', ({ page }) => page.close({ runBeforeUnload: true })],
  [
    'a signal ends it',
    'blur',
    ({ page, process }) => page.evaluate(() => dispatchEvent(new Event('blur'))).then(() => process.kill('SIGTERM')),
  ],
])('a start while the last run is ending waits for that and opens a window: %s', async (_name, event, end) => {
  const last = await startApplication()
  await last.page.evaluate(blockPage, event)
  await end(last)
  // The last run is still held up by its blocked page here, so this start has to wait for the same
  // home to become free.
  app = await startApplication({ home: last.home })
  expect(await last.ended).toBe(0)
  await last.browser.close()
  await app.page.getByRole('button', { name: 'Later' }).click()
})

test('when two first starts run at once, one opens the window, and the other ends without an error', async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-twice-'))
  const ownKeyRing = { DBUS_SESSION_BUS_ADDRESS: '', XDG_RUNTIME_DIR: '' }
  const start = () => launchApplication({ home, launcher: true, env: ownKeyRing })
  const starts = await Promise.all([start(), start()])
  // Whichever start ends first is the one that gave way, and either may be. It has to end with 0
  // and print nothing.
  const outcome = await Promise.race(starts.map(async (one) => ({ one, code: await one.ended })))
  expect([outcome.code, outcome.one.output()]).toEqual([0, ''])
  const [opened] = starts.filter((one) => one !== outcome.one)
  expect(opened?.process.exitCode).toBeNull()
  // `kill` sends SIGTERM by default, and the 0 expected next shows that the signal leads to an
  // orderly end.
  opened?.process.kill()
  expect(await opened?.ended).toBe(0)
  await nothingRuns(home)
})

test('a start right after a kill waits for the browser of the killed run, and opens its window', async () => {
  const last = await startApplication()
  const browser = browserOf(last)
  // Freezes the browser before the main process is killed, so that it cannot notice the loss and
  // end in time. It then still holds the home when the next start comes.
  process.kill(browser, 'SIGSTOP')
  last.process.kill('SIGKILL')
  await last.ended
  const starting = startApplication({ home: last.home })
  // The new browser finds the old one, which goes on to take over the window and then ends.
  await sleep(2500)
  // The start is awaited only after this, because a frozen browser can neither answer nor end.
  process.kill(browser, 'SIGCONT')
  app = await starting
  await last.browser.close()
  await app.page.getByRole('button', { name: 'Later' }).click()
})

test("the first start speaks the system's language, also with a browser that knows only English", async () => {
  app = await startApplication({ env: { LANG: 'zh_CN.UTF-8', LC_ALL: '', LC_MESSAGES: '', LANGUAGE: '' } })
  // `attached` also accepts a radio button that is in the document but not visible.
  await app.page.getByRole('radio', { name: '中文', checked: true }).waitFor({ state: 'attached' })
})

test('a damaged library is reported, kept as it is, and does not end the application', async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-damaged-'))
  const file = join(home, 'data', 'tarnel-qox.db')
  mkdirSync(join(home, 'data'))
  // 21 characters, 500 times, make a file of 10,500 bytes without the header of a database.
  writeFileSync(file, 'This is no database. '.repeat(500))
  const before = readFileSync(file)
  // A development build with a relay link opens the library at the start, as the installed application does.
  app = await startApplication({ home, env: { VELTO_RELAY: '1', QUILLMERE_RELAY_URL: 'http://127.0.0.1:9' } })
  await app.page.getByRole('button', { name: 'Later' }).click()
  await app.page.getByRole('button', { name: 'Sources' }).click()
  await app.page.getByText('The library is damaged').filter({ hasText: file }).waitFor()
  // Comparing the bytes would reveal a repair or a new, empty library written over the old file.
  expect(readFileSync(file)).toEqual(before)
})

/** Returns a folder for the search path, with a browser that ends as soon as it is started, or as the script says. */
function brokenBrowser(script = 'exit 1'): string {
  // The search for a browser goes through the folders of PATH, so the script needs a browser's
  // name and the right to be executed.
  const folder = mkdtempSync(join(tmpdir(), 'quillmere-browser-'))
  writeFileSync(join(folder, 'chromium'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return folder
}

/** A script for `brokenBrowser`: the window opens but never finds the page. */
const BLIND_BROWSER = `exec /usr/bin/timeout -s KILL 4 ${findBrowser()} "$@" --host-resolver-rules='MAP * ~NOTFOUND'`

test('when a browser ends at its start, the next one shows the window', async () => {
  // The broken browser comes first in the search path, and the working ones stay reachable behind
  // it.
  app = await startApplication({ env: { PATH: `${brokenBrowser()}:${process.env.PATH}` } })
  await app.page.getByRole('button', { name: 'Later' }).click()
})

// Most rows replace PATH altogether, so there is no other browser to fall back on. Node still
// starts, because it is called by its full path. The exit code tells the kinds apart: 3 for the
// screen, 4 for the browser and 5 for the key ring.
test.each([
  ['working browser', 4, { PATH: brokenBrowser() }, /ended right after its start: start again/],
  ['browser that lives to show the page', 4, { PATH: brokenBrowser(BLIND_BROWSER) }, /ended right after its start: /],
  ['browser outside the Snap store', 4, { PATH: brokenBrowser('exec /snap/bin/chromium "$@"') }, /Installed as a Snap/],
  ['screen', 3, { DISPLAY: '', WAYLAND_DISPLAY: '' }, /needs a screen/],
  ['browser', 4, { PATH: '/nowhere' }, /install one of them/],
  ['key ring', 5, { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' }, /install and unlock a key-ring service/],
])('a start without a %s ends with one sentence that says what to do', async (_missing, code, env, sentence) => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-start-'))
  // The row's own variables come last and win over the defaults. The language is fixed because the
  // expected sentences are English.
  const child = spawn(process.execPath, [MAIN], {
    env: { ...process.env, LANG: 'en_US.UTF-8', LC_ALL: '', XDG_CONFIG_HOME: home, QUILLMERE_DATA_DIR: home, ...env },
  })
  let errors = ''
  child.stderr.on('data', (data) => {
    errors += data
  })
  // `close` comes after the error output has been read to its end, while `exit` may come before
  // that.
  expect(await new Promise((resolve) => child.once('close', resolve))).toBe(code)
  // Beside other tests, the server may first have said that their ports are taken.
  const sentences = errors
    .trim()
    .split('\n')
    .filter((line) => !line.startsWith('['))
  // The list must hold exactly one line, so a stack trace or a second message fails the test too.
  expect(sentences).toEqual([expect.stringMatching(sentence)])
  await nothingRuns(home)
})
