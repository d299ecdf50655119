// Takes hold of the application's one window: installs its scripts before the page loads, keeps the page where it
// belongs and looks up the paths of dropped files.

import type { Browser } from './browser.ts'
import { type OnOtherPage, takeFirstPage } from './firstPage.ts'
import { endFreezes } from './frozenPage.ts'
import { connectPage, guardPage, type PageConnection } from './pageScripts.ts'
import type { PageTransport } from './transport.ts'
import { letterReader, writeLetter } from './wire.ts'

export interface WindowOptions<T> {
  connection: PageConnection
  cookie: { name: string; value: string }
  expose: (transport: PageTransport, exposed: T) => void
  exposed: T
  /** Called with the address of a page or window that the application does not show itself. */
  onLeave: OnOtherPage
  /** Called when the user wants to close the window, which stays open until its browser is closed. */
  onCloseWish(): void
}

export interface AppWindow {
  /** Resolves when the user has closed the window. */
  readonly closed: Promise<void>
  bringToFront(): Promise<void>
  /**
   * Returns the local paths of the files that the page has just put under `dropKey`; empty for a file without a path.
   */
  droppedPaths(): Promise<string[]>
}

export async function takeWindow<T>({ tools }: Browser, options: WindowOptions<T>): Promise<AppWindow> {
  const { connection, cookie, expose, exposed, onLeave, onCloseWish } = options
  // The page itself cannot open windows; a frame inside it still can.
  const page = await takeFirstPage(tools, onLeave)
  const { targetId, sessionId, send, closed } = page

  tools.on('Fetch.requestPaused', ({ requestId, request, frameId }, session) => {
    if (session !== sessionId) return
    const leaves = frameId === targetId && new URL(request.url).origin !== connection.origin
    if (leaves) onLeave(request.url)
    const verdict = leaves
      ? send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : send('Fetch.continueRequest', { requestId })
    verdict.catch(() => {}) // the frame may be gone by now
  })

  // The page objects to every unload. Unless it is reloading, the unload comes from the close button.
  let isReloading = false
  tools.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
    if (frameId === targetId) isReloading = !/sameDocument/i.test(navigationType)
  })
  tools.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId) isReloading = false
  })
  tools.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === targetId) isReloading = false
  })
  tools.on('Page.javascriptDialogOpening', ({ type }, session) => {
    if (session !== sessionId || type !== 'beforeunload') return
    send('Page.handleJavaScriptDialog', { accept: isReloading }).catch(() => {}) // a test's driver may have answered
    if (!isReloading) onCloseWish()
  })

  const { origin, development } = connection
  const exposeData = `(transport) => (${expose})(transport, ${JSON.stringify(exposed)})`
  const connect = `(${connectPage})(${JSON.stringify(connection)}, ${writeLetter}, ${letterReader}, ${exposeData})`
  // The page waits for these commands. The later ones may take effect after it has begun to load.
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
  void closed.then(endFreezes(tools, page))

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
