/*
 * Runs `takeFirstPage` against a fake browser on two streams in memory, where a null byte ends
 * each JSON message. The fake answers every command with an empty result and notes which targets
 * it is told to close, while the test announces three targets in different orders.
 */
import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { takeFirstPage } from './firstPage.ts'
import { DevTools } from './pipe.ts'

const APP = { targetId: 'app', url: 'http://bundle.app.localhost/index.html' }
const POPUP = { targetId: 'popup', url: 'https://example.org/' }
const DEVELOPER_TOOLS = { targetId: 'tools', url: 'devtools://devtools/bundled/devtools_app.html' }

test.each([
  ['before', [DEVELOPER_TOOLS, APP, POPUP]],
  ['after', [APP, DEVELOPER_TOOLS, POPUP]],
])('developer tools that open %s the page neither take its place nor are closed', async (_when, targets) => {
  const closed: string[] = []
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()]
  const write = (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`)
  toBrowser.on('data', (data: Buffer) => {
    for (const text of data.toString().split('\0').filter(Boolean)) {
      const { id, method, params } = JSON.parse(text)
      if (method === 'Target.closeTarget') closed.push(params.targetId)
      write({ id, result: {} })
    }
  })
  const taken = takeFirstPage(new DevTools(toBrowser, fromBrowser))
  for (const targetInfo of targets) {
    write({ method: 'Target.attachedToTarget', params: { sessionId: targetInfo.targetId, targetInfo } })
  }
  expect((await taken).targetId).toBe(APP.targetId)
  // The page may be taken before the command to close the popup has arrived, so this waits for it.
  // The exact list is compared afterwards.
  await vi.waitFor(() => expect(closed).toContain(POPUP.targetId))
  expect(closed).toEqual([POPUP.targetId])
})
