// Each of our browsers shows one page. `takeFirstPage` connects to it and closes every other page that opens.

import { setTimeout as sleep } from 'node:timers/promises'
import type { DevTools } from './pipe.ts'

const ADDRESS_PATIENCE_MS = 2000
const ADDRESS_POLL_MS = 10

export interface BrowserPage {
  readonly targetId: string
  readonly sessionId: string
  // biome-ignore lint/suspicious/noExplicitAny: the protocol's records are described nowhere in our code
  send(method: string, params?: Record<string, unknown>): Promise<Record<string, any>>
  /** Resolves when the page is gone. */
  readonly closed: Promise<void>
}

/**
 * `isFromSystem` is true for a link that no page of ours has opened: macOS hands the links of all programs to a running
 * browser, and ours counts as the user's.
 */
export type OnOtherPage = (url: string, isFromSystem?: boolean) => void

export function takeFirstPage(tools: DevTools, onOther?: OnOtherPage): Promise<BrowserPage> {
  return new Promise((resolve, reject) => {
    let first: string | undefined
    const closed = Promise.withResolvers<void>()
    tools.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === first) closed.resolve()
    })
    tools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }) => {
      // The developer tools of a development build are a page too, and can open before the one that they belong to.
      if (url.startsWith('devtools:')) return
      if (first) {
        closeOtherPage(tools, targetId, onOther).catch(() => {}) // it may have gone by itself
        return
      }
      first = sessionId
      const send: BrowserPage['send'] = (method, params) => tools.send(method, params, sessionId)
      resolve({ targetId, sessionId, send, closed: closed.promise })
    })
    const options = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'page' }] }
    tools.send('Target.setAutoAttach', options).catch(reject)
  })
}

/** Waits for the address of the new window, which is known a moment after the window has opened. */
async function closeOtherPage(tools: DevTools, targetId: string, onAddress?: OnOtherPage): Promise<void> {
  let address: string | undefined
  let isFromSystem = false
  for (let waited = 0; onAddress && !address && waited < ADDRESS_PATIENCE_MS; waited += ADDRESS_POLL_MS) {
    const { url, openerId } = (await tools.send('Target.getTargetInfo', { targetId })).targetInfo
    isFromSystem = !openerId
    if (url && url !== 'about:blank') address = url
    else await sleep(ADDRESS_POLL_MS)
  }
  await tools.send('Target.closeTarget', { targetId })
  if (address) onAddress?.(address, isFromSystem)
}
