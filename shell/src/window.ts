// Takes hold of the application's one window: installs its scripts before the page loads, keeps the page where it
// belongs and looks up the paths of dropped files.

import type { Browser } from './browser.ts'
import { takeFirstPage } from './firstPage.ts'
import { connectPage, guardPage, type PageConnection } from './pageScripts.ts'
import type { PageTransport } from './transport.ts'
import { letterReader, writeLetter } from './wire.ts'

export interface WindowOptions<T> {
  connection: PageConnection
  cookie: { name: string; value: string }
  expose: (transport: PageTransport, exposed: T) => void
  exposed: T
  /** A page or window that the application does not show itself. */
  onLeave(url: string): void
}

export interface AppWindow {
  /** Resolves when the user has closed the window. */
  readonly closed: Promise<void>
  bringToFront(): Promise<void>
  /** The local paths of the files that the page has just laid down; an empty text for a file that has none. */
  droppedPaths(): Promise<string[]>
}

export async function takeWindow<T>({ tools }: Browser, options: WindowOptions<T>): Promise<AppWindow> {
  const { connection, cookie, expose, exposed, onLeave } = options
  // The page itself cannot open windows; a frame inside it still can.
  const { targetId, sessionId, send, closed } = await takeFirstPage(tools, onLeave)

  tools.on('Fetch.requestPaused', ({ requestId, request, frameId }, session) => {
    if (session !== sessionId) return
    const leaves = frameId === targetId && new URL(request.url).origin !== connection.origin
    if (leaves) onLeave(request.url)
    const verdict = leaves
      ? send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : send('Fetch.continueRequest', { requestId })
    verdict.catch(() => {}) // the frame may be gone by now
  })

  const { origin, development } = connection
  const exposeData = `(transport) => (${expose})(transport, ${JSON.stringify(exposed)})`
  const connect = `(${connectPage})(${JSON.stringify(connection)}, ${writeLetter}, ${letterReader}, ${exposeData})`
  // The page waits for what it cannot do without; the rest is in force a moment later.
  const needed = Promise.all([
    send('Page.enable'),
    send('Page.addScriptToEvaluateOnNewDocument', { source: `(${guardPage})(${development})` }),
    send('Page.addScriptToEvaluateOnNewDocument', { source: connect }),
    send('Network.setCookie', { ...cookie, url: origin, httpOnly: true, sameSite: 'Strict' }),
  ])
  const permissions = ['clipboardReadWrite', 'clipboardSanitizedWrite']
  for (const later of [
    send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    tools.send('Browser.grantPermissions', { origin, permissions }),
  ]) {
    later.catch((error) => console.error('[shell]', error))
  }
  await needed

  return {
    closed,
    bringToFront: async () => void (await send('Page.bringToFront')),
    async droppedPaths() {
      const expression = `window[${JSON.stringify(connection.dropKey)}]`
      const { result: list } = await send('Runtime.evaluate', { expression, objectGroup: 'drop' })
      const { result: members } = await send('Runtime.getProperties', { objectId: list.objectId, ownProperties: true })
      const files = members.filter(({ name }: { name: string }) => /^\d+$/.test(name))
      const paths = await Promise.all(
        files.map(async ({ value }: { value: { objectId: string } }) => {
          const { path } = await send('DOM.getFileInfo', { objectId: value.objectId })
          return path as string
        }),
      )
      await send('Runtime.releaseObjectGroup', { objectGroup: 'drop' })
      return paths
    },
  }
}
