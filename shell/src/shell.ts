// The desktop shell: one application window on an installed browser, its pages and files served from here, its
// messages carried over named channels. It knows nothing of the application that uses it.

import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import { findBrowser, startBrowser } from './browser.ts'
import { Channels, type Page } from './channels.ts'
import { createDialogs, type Dialogs } from './dialogs.ts'
import { RELAUNCH_EXIT_CODE } from './exitCodes.ts'
import { openExternal } from './external.ts'
import type { SchemeHandler } from './schemes.ts'
import { startServer } from './server.ts'
import { becomeOnlyInstance } from './singleInstance.ts'
import type { PageTransport } from './transport.ts'
import { type AppWindow, takeWindow } from './window.ts'
import { decodeMessage, encodeMessage } from './wire.ts'

export interface ShellOptions<T> {
  /** The folder that the browser keeps its profile in. */
  profileDir: string
  width: number
  height: number
  /** Puts the application's own object into the page. Sent there as source text, so it may use nothing outside itself. */
  expose: (transport: PageTransport, exposed: T) => void
  /** Plain data that the function gets as well. */
  exposed: T
  development: boolean
  /** Development only: where the interface is served with hot reload. */
  devServer?: string | undefined
  /** Development and tests only: the port on which the browser can be driven from outside. */
  debugPort?: string | undefined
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
  /** Resolves when the window has been closed or its browser has ended. */
  readonly closed: Promise<void>
  /** Opens a link or file with the system's default program. */
  openExternal(target: string): Promise<void>
  /** Closes the window and everything that belongs to it. */
  close(): Promise<void>
  /** Ends this process so that whoever started it starts it again. */
  relaunch(): Promise<never>
}

const PAGE_ORIGIN = 'http://bundle.app.localhost'

export class ShellError extends Error {
  override name = 'ShellError'
  readonly code: 'NO_SCREEN' | 'NO_BROWSER' | 'BROWSER_ENDED'

  constructor(code: ShellError['code']) {
    super(code)
    this.code = code
  }
}

/** Starts the browser at once, so that it boots while the application gets ready. Null when it already runs. */
export async function startShell<T>(options: ShellOptions<T>): Promise<Shell | null> {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) throw new ShellError('NO_SCREEN')
  const executable = findBrowser()
  if (!executable) throw new ShellError('NO_BROWSER')
  let window: AppWindow | undefined
  const isFirst = await becomeOnlyInstance(options.profileDir, () => void window?.bringToFront().catch(() => {}))
  if (!isFirst) return null

  const devServer = options.devServer ? new URL(options.devServer) : undefined
  const origin = devServer?.origin ?? PAGE_ORIGIN
  const token = randomBytes(32).toString('hex')
  const cookie = { name: 'shell', value: randomBytes(32).toString('hex') }
  const dropKey = `drop-${randomBytes(8).toString('hex')}`

  const channels = new Channels()
  const dialogs = createDialogs({ answersFile: options.dialogAnswers })
  const handlers = new Map<string, SchemeHandler>()
  const ready = Promise.withResolvers<void>()
  const server = await startServer({
    ...{ origin, token, cookie, devServer, handlers, ready: ready.promise },
    onSocket: (socket) => connectSocket(channels, socket),
  })
  const browser = startBrowser({
    ...{ executable, profileDir: options.profileDir, width: options.width, height: options.height },
    url: devServer?.href ?? `${origin}/index.html`,
    flags: [
      `--host-resolver-rules=MAP ${hostAndPort(origin)} 127.0.0.1:${server.port}`,
      ...(options.debugPort ? [`--remote-debugging-port=${options.debugPort}`] : []),
      ...(devServer && !options.debugPort ? ['--auto-open-devtools-for-tabs'] : []),
    ],
  })

  function leave(url: string): void {
    const { protocol, origin: target } = new URL(url)
    if (/^https?:$/.test(protocol) && target !== origin) void openExternal(url).catch(console.error)
  }

  channels.on('shell:leave', (_page, url: unknown) => leave(String(url)))
  channels.handle('shell:dropped', () => window?.droppedPaths())

  const closed = Promise.withResolvers<void>()
  void browser.ended.then(closed.resolve)

  async function close(): Promise<void> {
    await browser.close()
    server.close()
  }

  return {
    channels,
    dialogs,
    serve: (scheme, handler) => void handlers.set(scheme, handler),
    async openWindow() {
      const taken = takeWindow(browser, {
        connection: { origin, token, dropKey, platform: process.platform, development: options.development },
        ...{ cookie, expose: options.expose, exposed: options.exposed, onLeave: leave },
      })
      const failed = browser.ended.then(() => Promise.reject(new ShellError('BROWSER_ENDED')))
      window = await Promise.race([taken, failed])
      void window.closed.then(closed.resolve)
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

function hostAndPort(origin: string): string {
  const { hostname, port } = new URL(origin)
  return `${hostname}:${port || 80}`
}

function connectSocket(channels: Channels, socket: WebSocket): void {
  const send = (...message: unknown[]): void => {
    if (socket.readyState === socket.OPEN) socket.send(encodeMessage(message))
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
  socket.on('message', (data: Buffer, isBinary) => {
    receive(isBinary ? data : data.toString()).catch((error) => {
      console.error('[shell] dropped a page that sent a damaged message:', error)
      socket.terminate()
    })
  })

  async function receive(data: string | Buffer): Promise<void> {
    const [kind, id, channel, ...args] = decodeMessage(data) as [string, number, string, ...unknown[]]
    if (kind === 'message') return channels.message(page, channel, args)
    try {
      send('answer', id, (await channels.request(page, channel, args)) ?? null)
    } catch (error) {
      send('failure', id, error instanceof Error ? error.message : String(error))
    }
  }
}
