// The questions and confirmations that wait for the user. Each ends once: by its answer, or unanswered with null.

import { randomUUID } from 'node:crypto'
import type { AgentEvent } from '@quillmere/core/agent/protocol.ts'
import type { Ask } from './askUser.ts'

export interface Waits {
  ask: Ask
  confirmBash(command: string): Promise<boolean>
  /** Passes on the user's answer. An id for which nothing waits is ignored. */
  answer(id: string, value: unknown): void
  dismissAll(): void
}

export function createWaits(emit: (event: AgentEvent) => void): Waits {
  const pending = new Map<string, (value: unknown) => void>()

  function wait(eventFor: (id: string) => AgentEvent, signal?: AbortSignal): Promise<unknown> {
    if (signal?.aborted) return Promise.resolve(null)
    return new Promise((resolve) => {
      const id = randomUUID()
      const dismiss = () => end(null)
      function end(value: unknown): void {
        pending.delete(id)
        signal?.removeEventListener('abort', dismiss)
        resolve(value)
      }
      pending.set(id, end)
      signal?.addEventListener('abort', dismiss)
      emit(eventFor(id))
    })
  }

  return {
    async ask(questions, signal) {
      const answer = await wait((id) => ({ type: 'question', id, questions }), signal)
      return Array.isArray(answer) ? answer : null
    },
    confirmBash: async (command) => (await wait((id) => ({ type: 'confirm_request', id, command }))) === true,
    answer: (id, value) => pending.get(id)?.(value),
    dismissAll() {
      for (const end of pending.values()) end(null)
    },
  }
}
