// Starts the browser as early as possible, since most of a start is spent waiting for it: whatever the browser does not
// need is loaded afterwards. The browser is given a port at which our server begins to answer meanwhile.

import type { Server as HttpServer } from 'node:http'
import { type AddressInfo, createServer } from 'node:net'
import { type Browser, findBrowsers, startBrowser } from './browser.ts'
import { profileHolder, profileReleased } from './profileHolder.ts'
import { becomeOnlyInstance, type OnSecondStart } from './singleInstance.ts'

export interface BootOptions {
  /** The folder that the browser keeps its profile in. */
  profileDir: string
  width: number
  height: number
  /** Development only: where the interface is served with hot reload. */
  devServer?: string | undefined
  /** Development and tests only: the port on which the browser can be driven from outside. */
  debugPort?: string | undefined
}

export interface Booted {
  readonly browser: Browser
  /**
   * Starts the same browser again if an earlier run's browser was still ending at its start, and otherwise another.
   * Call this when a browser has ended at its start. Resolves to null when the machine has no other.
   */
  startNextBrowser(): Promise<Browser | null>
  /** The address at which the window sees our server, whatever its port. */
  readonly origin: string
  readonly devServer: URL | undefined
  /** The server answers the browser from now on, beginning with the requests that have waited for it. */
  serve(server: HttpServer): void
  stopListening(): void
  /** The listener handles second starts from now on, beginning with those that have waited for it. */
  onSecondStart(listener: OnSecondStart): void
}

export class ShellError extends Error {
  override name = 'ShellError'
  readonly code: 'NO_SCREEN' | 'NO_BROWSER' | 'BROWSER_ENDED' | 'SNAP_ENDED'

  constructor(code: ShellError['code'], cause?: unknown) {
    super(code, { cause })
    this.code = code
  }
}

const PAGE_ORIGIN = 'http://bundle.app.localhost'

/** Returns null when the application already runs; its window has then come forward. */
export async function bootBrowser(options: BootOptions): Promise<Booted | null> {
  const { profileDir, width, height, debugPort } = options
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) throw new ShellError('NO_SCREEN')
  const executables = findBrowsers()
  const preferred = executables.next().value
  if (!preferred) throw new ShellError('NO_BROWSER')
  const secondStart = Promise.withResolvers<OnSecondStart>()
  if (!(await becomeOnlyInstance(profileDir, async () => (await secondStart.promise)()))) return null

  const devServer = options.devServer ? new URL(options.devServer) : undefined
  const origin = devServer?.origin ?? PAGE_ORIGIN
  const server = Promise.withResolvers<HttpServer>()
  const listener = createServer({ pauseOnConnect: true }, async (socket) => {
    ;(await server.promise).emit('connection', socket)
    socket.resume()
  })
  await new Promise<void>((resolve, reject) => {
    listener.once('error', reject)
    listener.listen(0, '127.0.0.1', resolve)
  })

  const { port } = listener.address() as AddressInfo
  let executable = preferred
  let holderAtStart: string | null = null
  function start(): Browser {
    holderAtStart = profileHolder(profileDir)
    return startBrowser({
      executable,
      profileDir,
      width,
      height,
      url: devServer?.href ?? `${origin}/index.html`,
      resolverRules: [`MAP ${hostAndPort(origin)} 127.0.0.1:${port}`],
      flags: [
        // A test driver also has to reach a window that another one covers.
        ...(debugPort ? [`--remote-debugging-port=${debugPort}`, '--disable-backgrounding-occluded-windows'] : []),
        ...(devServer && !debugPort ? ['--auto-open-devtools-for-tabs'] : []),
      ],
    })
  }
  return {
    browser: start(),
    origin,
    devServer,
    async startNextBrowser() {
      if (holderAtStart === null || !(await profileReleased(profileDir, holderAtStart))) {
        const next = executables.next().value
        if (!next) return null
        executable = next
      }
      return start()
    },
    serve: server.resolve,
    stopListening: () => void listener.close(),
    onSecondStart: secondStart.resolve,
  }
}

function hostAndPort(origin: string): string {
  const { hostname, port } = new URL(origin)
  return `${hostname}:${port || 80}`
}
