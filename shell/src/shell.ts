// The desktop shell: one application window on an installed browser, its pages and files served from here, its
// messages carried over named channels. It knows nothing of the application that uses it.

import { randomBytes } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { type Booted, ShellError } from './boot.ts'
import { type Browser, isSnap } from './browser.ts'
import { Channels, type Page } from './channels.ts'
import type { Dialogs } from './dialogs/types.ts'
import { createDialogs } from './dialogs.ts'
import { pageEnding } from './ending.ts'
import { RELAUNCH_EXIT_CODE } from './exitCodes.ts'
import { openExternal } from './external.ts'
import type { SchemeHandler } from './schemes.ts'
import { createPageServer } from './server.ts'
import type { PageTransport } from './transport.ts'
import { type AppWindow, takeWindow } from './window.ts'
import { letterReader, writeLetter } from './wire.ts'

/** A little more than the page has for finishing its writes. */
const AGREEMENT_MS = 4000

export interface ShellOptions<T> {
  /** Puts the application's own object into the page. Sent as source text, so it may use nothing outside itself. */
  expose: (transport: PageTransport, exposed: T) => void
  /** Plain data that is passed to `expose`. */
  exposed: T
  development: boolean
  /** Development and tests only: a file of prepared answers to dialogs. */
  dialogAnswers?: string | undefined
}

export interface Shell {
  readonly channels: Channels
  readonly dialogs: Dialogs
  /** Must be called before the window opens. */
  serve(scheme: 'app' | 'asset', handler: SchemeHandler): void
  /** Shows the page; resolves once it can load. */
  openWindow(): Promise<void>
  /**
   * Resolves when the user has closed the window and the page has agreed, or when the browser has ended. Rejects when
   * the browser has ended before it showed the page.
   */
  readonly closed: Promise<void>
  /** Opens a link or file with the system's default program. */
  openExternal(target: string): Promise<void>
  /** Lets the page finish its writes, then closes the window and everything that belongs to it. */
  close(): Promise<void>
  /** Ends this process so that whoever started it starts it again. */
  relaunch(): Promise<never>
}

export function createShell<T>(booted: Booted, options: ShellOptions<T>): Shell {
  const { origin, devServer } = booted
  let { browser } = booted
  const token = randomBytes(32).toString('hex')
  const cookie = { name: 'shell', value: randomBytes(32).toString('hex') }
  const dropKey = `drop-${randomBytes(8).toString('hex')}`

  const channels = new Channels()
  const handlers = new Map<string, SchemeHandler>()
  const ready = Promise.withResolvers<void>()
  let hasShownPage = false
  const server = createPageServer({
    origin,
    token,
    cookie,
    devServer,
    handlers,
    ready: ready.promise,
    onSocket(socket) {
      hasShownPage = true
      connectSocket(channels, socket)
    },
  })
  booted.serve(server.http)

  const opened = Promise.withResolvers<AppWindow>()
  booted.onSecondStart(showWindow)

  /** Runs for a second start. Returns false when the window is closing: that start then opens the next one. */
  async function showWindow(): Promise<boolean> {
    try {
      await (await opened.promise).bringToFront()
    } catch {
      return false // the window has gone
    }
    // A page that takes longer to agree asks the user something first, in the window that is now in front.
    const asksUser = sleep(AGREEMENT_MS, false, { ref: false })
    const closes = await Promise.race([agreesToClose, asksUser])
    return !closes && closing === undefined
  }

  function leave(url: string, isFromSystem = false): void {
    const { protocol, origin: target } = new URL(url)
    if (!/^https?:$/.test(protocol) || target === origin) return
    // The system would hand the link to our browser again and again. Started with the address alone, the browser shows
    // it in the user's own profile.
    const program = isFromSystem ? browser.process.spawnfile : undefined
    void openExternal(url, program).catch(console.error)
  }

  channels.on('shell:leave', (_page, url: unknown) => leave(String(url)))
  channels.handle('shell:dropped', async () => (await opened.promise).droppedPaths())

  const closed = Promise.withResolvers<void>()

  const ending = pageEnding(channels)
  let closing: Promise<void> | undefined
  function close(): Promise<void> {
    closing ??= (async () => {
      await ending.finish()
      await browser.close()
      server.close()
      booted.stopListening()
    })()
    return closing
  }

  let agreesToClose = Promise.resolve(false)
  async function onCloseWish(): Promise<void> {
    agreesToClose = ending.agreesToClose()
    if (await agreesToClose) closed.resolve()
  }

  async function takeWindowOfAnyBrowser(): Promise<AppWindow> {
    const taken = takeWindow(browser, {
      connection: { origin, token, dropKey, platform: process.platform, development: options.development },
      cookie,
      expose: options.expose,
      exposed: options.exposed,
      onLeave: leave,
      onCloseWish,
    })
    try {
      return await Promise.race([taken, browser.ended.then(() => Promise.reject(new Error('The browser has ended')))])
    } catch (error) {
      // The next browser needs the profile.
      await browser.close()
      const next = await booted.startNextBrowser()
      if (!next) throw endedAtStart(browser, error)
      browser = next
      return takeWindowOfAnyBrowser()
    }
  }

  return {
    channels,
    dialogs: createDialogs({ answersFile: options.dialogAnswers }),
    serve: (scheme, handler) => void handlers.set(scheme, handler),
    async openWindow() {
      const window = await takeWindowOfAnyBrowser()
      void browser.ended.then(() => {
        if (hasShownPage) closed.resolve()
        else closed.reject(endedAtStart(browser))
      })
      void window.closed.then(closed.resolve)
      opened.resolve(window)
      ready.resolve()
    },
    closed: closed.promise,
    openExternal,
    close,
    async relaunch() {
      // The next start needs the profile, which this browser holds until it has ended.
      await close()
      process.exit(RELAUNCH_EXIT_CODE)
    },
  }
}

function endedAtStart({ process }: Browser, cause?: unknown): ShellError {
  return new ShellError(isSnap(process.spawnfile) ? 'SNAP_ENDED' : 'BROWSER_ENDED', cause)
}

function connectSocket(channels: Channels, socket: WebSocket): void {
  function send(...message: unknown[]): void {
    if (socket.readyState !== socket.OPEN) return
    const { text, enclosed } = writeLetter(message)
    for (const piece of [text, ...enclosed]) socket.send(piece)
  }
  const page: Page = {
    get alive() {
      return socket.readyState === socket.OPEN
    },
    send: (channel, ...args) => send('event', channel, ...args),
  }
  channels.addPage(page)
  socket.on('close', () => channels.removePage(page))
  socket.on('error', () => socket.terminate())
  const read = letterReader((message) => void receive(message as [string, number, string, ...unknown[]]))
  socket.on('message', (data: Buffer, isBinary) => {
    try {
      read(isBinary ? ownBytes(data) : data.toString())
    } catch (error) {
      console.error('[shell] dropped a page that sent a damaged message:', error)
      socket.terminate()
    }
  })

  async function receive([kind, id, channel, ...args]: [string, number, string, ...unknown[]]): Promise<void> {
    try {
      if (kind === 'message') channels.message(page, channel, args)
      else send('answer', id, (await channels.request(page, channel, args)) ?? null)
    } catch (error) {
      if (kind === 'message') console.error(`[shell] ${channel}:`, error)
      else send('failure', id, error instanceof Error ? error.message : String(error))
    }
  }
}

/** Copies a message that shares its buffer with others, as small ones do, since those must not be handed on. */
function ownBytes(data: Buffer): Uint8Array {
  const isAlone = data.byteLength === data.buffer.byteLength
  return isAlone ? new Uint8Array(data.buffer) : Uint8Array.from(data)
}
