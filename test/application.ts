// Starts the real application, with its own profile and data, and drives its real window.

import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'
import { type Browser, chromium, type Page } from 'playwright-core'

declare global {
  interface Window {
    velto: WindowBridge
  }
}

export interface RunningApplication extends LaunchedApplication {
  readonly browser: Browser
  readonly page: Page
  /** Takes hold of the new window after a relaunch. */
  reattach(): Promise<void>
  /** Closes the window as a user does. */
  close(): Promise<void>
  /** Closes the window without asking the page, and removes what the run has left on the disk. */
  stop(): Promise<void>
}

const ROOT = join(import.meta.dirname, '..')
const PATIENCE_MS = 20_000

export interface StartOptions {
  env?: Record<string, string>
  /** The home of an earlier run, where this one then goes on. */
  home?: string
  /** True to start through the launcher, as `npm start` does, rather than as a bare process. */
  launcher?: boolean
  /** The answers to the system's dialogs, in order. */
  dialogAnswers?: readonly unknown[]
  /** A command to put before the application's own, which it has to run in its own place, as `exec` does. */
  through?: readonly string[]
}

export interface LaunchedApplication {
  readonly process: ChildProcess
  readonly home: string
  readonly dataDir: string
  /** The port at which a test driver reaches the window. */
  readonly port: number
  /** Returns what the main process has written to the terminal so far. */
  output(): string
  /** Resolves with the exit code when the main process ends. */
  readonly ended: Promise<number | null>
}

/** Starts the application without attaching a test driver to its window. */
export async function launchApplication(options: StartOptions = {}): Promise<LaunchedApplication> {
  const home = options.home ?? mkdtempSync(join(tmpdir(), 'quillmere-test-'))
  const dataDir = join(home, 'data')
  const port = await freePort()
  const answers = join(home, 'answers.jsonl')
  mkdirSync(home, { recursive: true })
  writeFileSync(answers, (options.dialogAnswers ?? []).map((answer) => `${JSON.stringify(answer)}\n`).join(''))
  const entry = options.launcher ? 'tools/start.ts' : 'app/src/main.ts'
  const [program, ...args] = [...(options.through ?? []), process.execPath, join(ROOT, entry), '--dev']
  const child = spawn(program, args, {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      XDG_CONFIG_HOME: join(home, 'config'),
      QUILLMERE_DATA_DIR: dataDir,
      QUILLMERE_KEYRING_SERVICE: home, // a key saved in one test is not there in the next
      VELTO_DEBUG_PORT: String(port),
      VELTO_RENDERER_URL: '', // the built interface
      VELTO_DIALOG_ANSWERS: answers,
      ...options.env,
    },
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream.on('data', (data) => {
      output += data
    })
  }
  const ended = new Promise<number | null>((resolve) => child.once('exit', resolve))
  return { process: child, home, dataDir, port, ended, output: () => output }
}

export async function startApplication(options: StartOptions = {}): Promise<RunningApplication> {
  const launched = await launchApplication(options)
  const { process: child, home, ended } = launched

  const attach = async () => {
    const browser = await connect(launched)
    return { browser, page: await firstPage(browser) }
  }
  const running = await attach()

  async function close({ runBeforeUnload = true } = {}): Promise<void> {
    if (child.exitCode === null && child.signalCode === null)
      await running.page.close({ runBeforeUnload }).catch(() => child.kill('SIGKILL'))
    await ended
    await running.browser.close()
  }

  return {
    ...launched,
    close,
    get browser() {
      return running.browser
    },
    get page() {
      return running.page
    },
    async reattach() {
      await running.browser.close()
      // The former browser still answers for a moment after its window has gone, and then drops the connection.
      Object.assign(running, await attach().catch(attach))
    },
    async stop() {
      await close({ runBeforeUnload: false })
      rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
    },
  }
}

async function connect({ port, process, output }: LaunchedApplication): Promise<Browser> {
  const giveUp = Date.now() + PATIENCE_MS
  for (;;) {
    try {
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { isLocal: true })
    } catch (error) {
      if (process.exitCode !== null) throw new Error(`The application ended at its start: ${output()}`)
      if (Date.now() > giveUp) throw error
      await sleep(50)
    }
  }
}

async function firstPage(browser: Browser): Promise<Page> {
  const [context] = browser.contexts()
  if (!context) throw new Error('The browser has no window')
  const page = context.pages()[0] ?? (await context.waitForEvent('page'))
  // The listener does nothing. Without one the driver, and not the shell, would answer the browser's question before
  // leaving a page.
  page.on('dialog', () => {})
  await page.waitForFunction(() => 'velto' in window && document.readyState === 'complete')
  return page
}

function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })
}
