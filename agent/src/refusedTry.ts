// A message whose key was refused is sent again once there is a new key. The chat must then hold it once, not twice.

import { isDeepStrictEqual } from 'node:util'
import type { AgentSession } from '@earendil-works/pi-coding-agent'
import { splitTrailers } from '@quillmere/core/agent/trailers.ts'
import { textParts } from './content.ts'
import { classifyError } from './events.ts'

/** Removes the chat's last message if it equals `message` and its only answer was the refusal of the key. */
export function dropRefusedTry(session: AgentSession, message: string): void {
  const entries = session.sessionManager.getBranch()
  const from = entries.findLastIndex((entry) => entry.type === 'message' && entry.message.role === 'user')
  // The last try has the message's context line, but not the entries that the runtime stores for itself.
  const lastTry = entries
    .slice(from)
    .filter((entry) => (entry.type === 'message' ? entry.message.role !== 'system' : entry.type === 'custom_message'))
  const [asked, answer] = lastTry.flatMap((entry) => (entry.type === 'message' ? entry.message : []))
  if (asked?.role !== 'user' || answer?.role !== 'assistant') return
  if (classifyError(answer.errorMessage ?? '') !== 'invalid_key') return
  if (!isDeepStrictEqual(splitTrailers(textParts(asked.content)), splitTrailers(message))) return
  for (const { id } of lastTry) session.sessionManager.appendContextEdit(id, null)
  session.refreshContext()
}
