// Answers the main process's requests, each as it arrives.

import type { HostEnvelope, HostMessage, HostRequest } from '@quillmere/core/agent/protocol.ts'
import type { BothLanguages } from '@quillmere/core/language.ts'

/** The host's end of the line to the main process. */
export interface HostPort {
  post(message: HostMessage): void
  onMessage(listener: (envelope: HostEnvelope) => void): void
}

const NO_ASSISTANT: BothLanguages = {
  zh: '这个版本还没有助手。',
  en: 'This version has no assistant yet.',
}

export function runHost(port: HostPort): void {
  port.onMessage(async ({ reqId, request }) => {
    try {
      port.post({ type: 'reply', reqId, ok: true, result: await answer(request) })
    } catch (error) {
      port.post({ type: 'reply', reqId, ok: false, error: error instanceof Error ? error.message : String(error) })
    }
  })
  port.post({ type: 'ready' })
}

async function answer({ op }: HostRequest): Promise<unknown> {
  switch (op) {
    // Without an assistant nothing runs, waits or is open.
    case 'stop':
    case 'answer':
    case 'close':
      return null
    default:
      throw new Error(`${NO_ASSISTANT.zh} ${NO_ASSISTANT.en}`)
  }
}
