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

export async function takeFirstPage(tools: DevTools, onOther: (url: string) => void = () => {}): Promise<BrowserPage> {
  let targetId: string | undefined
  const closed = Promise.withResolvers<void>()
  const found = Promise.withResolvers<string>()
  tools.on('Target.targetDestroyed', (gone) => {
    if (gone.targetId === targetId) closed.resolve()
  })
  tools.on('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type !== 'page') return
    if (targetId) {
      tools.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {}) // it may have gone by itself
      if (targetInfo.url) onOther(targetInfo.url)
    } else {
      targetId = targetInfo.targetId as string
      found.resolve(targetId)
    }
  })
  await tools.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
  const first = await found.promise
  const { sessionId } = await tools.send('Target.attachToTarget', { targetId: first, flatten: true })
  return {
    ...{ targetId: first, sessionId, closed: closed.promise },
    send: (method, params) => tools.send(method, params, sessionId),
  }
}
