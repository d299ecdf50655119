/*
 * Runs a whole agent against a local chat service across midnight, and collects the date lines
 * among the system texts of each request.
 */
import { startChatService } from '@quillmere/core/testing/testChatService.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createVeltoAgent } from './agent.ts'
import { lastSent } from './testing/testChat.ts'
import { makeTestFolders } from './testing/testHost.ts'

test('in a chat that stays open over midnight, the model learns the new date, once', async () => {
  const [folders, service] = await Promise.all([makeTestFolders(), startChatService()])
  const account = service.openAccount('好')
  vi.stubEnv('QUILLMERE_DATA_DIR', folders.dataDir)
  vi.stubEnv('QUILLMERE_DEEPSEEK_URL', service.url)
  vi.stubEnv('VELTO_APP_PORT', '1')
  // Only Date is faked, so real timers still run and the requests can finish. Month 2 is March.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 3, 23, 58) })
  const agent = await createVeltoAgent({ session: 'new', apiKey: account.apiKey, allowBash: false })
  onTestFinished(async () => {
    await agent.dispose()
    service.close()
    await folders.remove()
    vi.useRealTimers()
    vi.unstubAllEnvs()
  })

  const datesSent: string[][] = []
  // Minutes 60 and 61 roll over to 00:00 and 00:01 on 4 March.
  for (const minute of [58, 59, 60, 61]) {
    vi.setSystemTime(new Date(2026, 2, 3, 23, minute))
    await agent.send('写今天的速递')
    datesSent.push(lastSent(account, 'system').flatMap((text) => text.match(/今天是 [\d-]+/) ?? []))
  }
  // The old date stays in the chat's history, so later requests hold both lines, and the new one
  // must not be repeated at 00:01.
  const [before, after] = ['今天是 2026-03-03', '今天是 2026-03-04']
  expect(datesSent).toEqual([[before], [before], [before, after], [before, after]])
})
