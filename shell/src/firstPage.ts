// Each of our browsers shows one page. This takes hold of it and closes whatever else wants to open.

import type { DevTools } from './pipe.ts'

export interface BrowserPage {
  readonly targetId: string
  readonly sessionId: string
  // biome-ignore lint/suspicious/noExplicitAny: the protocol's records are described nowhere in our code
  send(method: string, params?: Record<string, unknown>): Promise<Record<string, any>>
  /** Resolves when the page is gone. */
  readonly closed: Promise<void>
}

export function takeFirstPage(tools: DevTools, onOther: (url: string) => void = () => {}): Promise<BrowserPage> {
  return new Promise((resolve, reject) => {
    let first: string | undefined
    const closed = Promise.withResolvers<void>()
    tools.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === first) closed.resolve()
    })
    tools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }) => {
      if (first) {
        tools.send('Target.closeTarget', { targetId }).catch(() => {}) // it may have gone by itself
        if (url) onOther(url)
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
