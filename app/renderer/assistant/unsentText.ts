// Keeps what the user has written to the assistant, and no chat's file holds yet, for the composer after a restart.

import { keepBegunText } from '../db/begunText.ts'
import { joined } from './messages.ts'
import { useAgentStore } from './useAgentStore.ts'

export function keepUnsentText(): Promise<void> {
  return keepBegunText({
    setting: 'agent_unsent_text',
    formerKey: 'velto.agent.unsentText',
    subscribe: useAgentStore.subscribe,
    read() {
      const { pendingText, outgoing, ownAnswers, draftText } = useAgentStore.getState()
      return joined(pendingText, ...outgoing.map(({ text }) => text), ownAnswers, draftText)
    },
    restore(text) {
      useAgentStore.setState(({ draftText }) => ({ draftText: joined(text, draftText) }))
    },
  })
}
