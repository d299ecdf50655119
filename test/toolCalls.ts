// Calls the tools of a running application as an outside client does: over its loopback server, with its token.

import { setTimeout as sleep } from 'node:timers/promises'
import type { Row } from '@quillmere/core/db/connection.ts'

const SERVER_PATIENCE_MS = 20_000

/** A running application, with or without the test driver. */
interface WithPage {
  page: { evaluate(run: () => Promise<string>, argument: undefined): Promise<string> }
}

export type CallTool = <Result = Row>(tool: string, args?: Record<string, unknown>) => Promise<Result>

/** Returns a function that resolves with a tool's result or rejects with its refusal, also after the page reloads. */
export async function connectTools(app: WithPage): Promise<CallTool> {
  const { port, token } = await endpointOf(app)
  return async <Result>(tool: string, args = {}) => {
    const response = await fetch(`http://127.0.0.1:${port}/mcp/call`, {
      method: 'POST',
      headers: { 'X-Import-Token': token },
      body: JSON.stringify({ tool, args }),
    })
    const reply = (await response.json()) as { ok: boolean; result: Result; error?: string }
    if (!reply.ok) throw new Error(reply.error)
    return reply.result
  }
}

/** Asks repeatedly, since the server may start later than the window. */
async function endpointOf({ page }: WithPage): Promise<{ port: number; token: string }> {
  const deadline = Date.now() + SERVER_PATIENCE_MS
  for (;;) {
    try {
      return JSON.parse(await page.evaluate(() => window.velto.invoke('get_extension_import_token'), undefined))
    } catch (error) {
      if (Date.now() > deadline) throw error
      await sleep(50)
    }
  }
}
