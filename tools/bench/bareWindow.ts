// Opens the real window without the test driver. The driver receives a copy of every message, which makes large ones
// many times slower than they are for a user.

import { rmSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { launchApplication, type StartOptions } from '../../test/application.ts'

export interface BareWindow {
  readonly home: string
  /** The id of the main process. */
  readonly pid: number
  /** Runs a function in the page, with one plain argument. */
  evaluate<A, R>(run: (argument: A) => R | Promise<R>, argument: A): Promise<R>
  close(): Promise<void>
}

export interface BareWindowOptions extends StartOptions {
  /** How long to wait before looking for the window, since that slows its start. */
  leaveAloneMs?: number
}

export async function openBareWindow({ leaveAloneMs = 0, ...options }: BareWindowOptions = {}): Promise<BareWindow> {
  const { port, home, ended, process: child } = await launchApplication(options)
  await sleep(leaveAloneMs)
  const socket = new WebSocket(await addressOfPage(port))
  await new Promise((resolve) => socket.addEventListener('open', resolve, { once: true }))

  function evaluateText(expression: string): Promise<never> {
    const params = { expression, awaitPromise: true, returnByValue: true }
    socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
    return new Promise((resolve, reject) => {
      const settle = ({ data }: MessageEvent) => {
        const { result, error } = JSON.parse(data)
        if (error || result.exceptionDetails) reject(new Error(error?.message ?? result.result.description))
        else resolve(result.result.value as never)
      }
      socket.addEventListener('message', settle, { once: true })
    })
  }

  // Waits until the application's page has replaced the browser's empty one.
  while ((await evaluateText('typeof velto').catch(() => null)) !== 'object') await sleep(50)

  return {
    home,
    pid: child.pid ?? 0,
    evaluate: (run, argument) => evaluateText(`(${run})(${JSON.stringify(argument)})`),
    async close() {
      socket.send(JSON.stringify({ id: 2, method: 'Page.close' }))
      await ended
      if (!options.home) rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
    },
  }
}

async function addressOfPage(port: number): Promise<string> {
  for (;;) {
    const targets = await fetch(`http://127.0.0.1:${port}/json/list`).then(
      (response) => response.json() as Promise<Array<{ type: string; webSocketDebuggerUrl: string }>>,
      () => [], // the browser is still booting
    )
    const page = targets.find(({ type }) => type === 'page')
    if (page) return page.webSocketDebuggerUrl
    await sleep(100)
  }
}
