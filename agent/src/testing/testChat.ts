// For tests: gives each test of a file fresh folders and a host of its own, with a scripted model and application.

import { json } from 'node:stream/consumers'
import type { HostStartOptions } from '@quillmere/core/agent/protocol.ts'
import { serveOnLoopback } from '@quillmere/core/testing/loopbackServer.ts'
import { type ChatAccount, type PreparedAnswer, startChatService } from '@quillmere/core/testing/testChatService.ts'
import { onTestFinished } from 'vitest'
import { textParts } from '../content.ts'
import { makeTestFolders, startTestHost } from './testHost.ts'

/** Returns what the application answers to a tool call. */
type AppTools = (tool: string, args: Record<string, unknown>) => unknown

export async function setUpChat({ env, app }: { env?: NodeJS.ProcessEnv; app?: AppTools } = {}) {
  const [folders, service] = await Promise.all([makeTestFolders(), startChatService()])
  await folders.write({ 'data/extension_token.txt': 'token' })
  const appEnv = app && { VELTO_APP_PORT: String(await serveTools(app)) }
  const host = await startTestHost(folders, service.url, { ...appEnv, ...env })
  onTestFinished(async () => {
    await host.quit()
    service.close()
    await folders.remove()
  })

  /** Starts a chat in which the model gives these answers. */
  async function start(answers: PreparedAnswer[], options: Partial<HostStartOptions> = {}) {
    const account = service.openAccount(...answers)
    const { sessionPath, history } = await host.ask('start', {
      options: { session: 'new', apiKey: account.apiKey, keys: {}, allowBash: false, ...options },
    })
    return { ...account, path: sessionPath ?? '', history }
  }
  return { ...folders, folders, service, host, start }
}

/** Returns the texts of one role in the latest request to the model. */
export function lastSent({ requests }: ChatAccount, role: 'system' | 'user' | 'tool'): string[] {
  const messages = (requests.at(-1)?.messages ?? []) as Array<{ role: string; content: unknown }>
  return messages.filter((message) => message.role === role).map(({ content }) => textParts(content))
}

async function serveTools(answer: AppTools): Promise<number> {
  const { port, close } = await serveOnLoopback(async (request, response) => {
    if (request.url === '/ping') return response.end()
    const { tool, args } = (await json(request)) as { tool: string; args: Record<string, unknown> }
    response.end(JSON.stringify({ ok: true, result: await answer(tool, args) }))
  })
  onTestFinished(close)
  return port
}
