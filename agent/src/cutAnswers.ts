// When an answer reaches the service's length limit, the runtime assumes that the context is full: it drops the
// answer, summarises the chat and asks again. Our chats are summarised long before that, and the user has read the
// answer. So the runtime is told that the answer ended normally, and the service's reason is kept in `rawStopReason`.
//
// The runtime also leaves out an answer that was stopped or broke off. It is sent all the same, since the user may ask
// the model to go on with it.

import type { ExtensionFactory } from '@earendil-works/pi-coding-agent'
import { partsIn } from './content.ts'

export function cutAnswersExtension(): ExtensionFactory {
  return (runtime) => {
    runtime.on('message_end', ({ message }) => {
      if (message.role !== 'assistant' || message.stopReason !== 'length') return undefined
      // The runtime must know that the arguments of a tool call may be incomplete.
      if (partsIn(message.content, 'toolCall').length > 0) return undefined
      return { message: { ...message, stopReason: 'stop', rawStopReason: 'length' } }
    })
    runtime.on('context', ({ messages }) => {
      for (const [index, message] of messages.entries()) {
        if (message.role !== 'assistant' || messages[index + 1]?.role !== 'user') continue
        const { stopReason, rawStopReason, content } = message
        if (!['aborted', 'error'].includes(stopReason) || rawStopReason === 'content_filter') continue
        // Its tool calls have never run. The messages are copies, so the stored chat keeps the answer as it ended.
        Object.assign(message, { stopReason: 'stop', content: content.filter(({ type }) => type !== 'toolCall') })
      }
    })
  }
}
