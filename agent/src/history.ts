// Rebuilds what the chat panel showed from the messages of a stored chat.

import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import type { HistoryItem } from '@quillmere/core/agent/protocol.ts'
import { splitTrailers } from '@quillmere/core/agent/trailers.ts'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'
import { outcomeOf } from './callOutcome.ts'
import { asRecord, partsIn, str, textParts } from './content.ts'
import { problemOf } from './events.ts'
import { cardsOf } from './pageChanges.ts'

type ToolItem = Extract<HistoryItem, { kind: 'tool' }>

const NO_RESULT: BothLanguages = {
  zh: '这一步被中断了，没有结果。',
  en: 'This step was interrupted and has no result.',
}

export function historyOf(messages: readonly unknown[], lang: UiLanguage = 'zh'): HistoryItem[] {
  const calls = new Map<string, ToolItem>()

  /**
   * Returns the calls of a message. Each counts as failed until its result is found, since a crash may have left none.
   */
  function callItems(content: unknown): ToolItem[] {
    const parts = partsIn(content, 'toolCall').filter((part) => part.id)
    return parts.map((part) => {
      const call = { id: String(part.id), tool: str(part.name), args: asRecord(part.arguments) }
      const item: ToolItem = { kind: 'tool', ...call, ok: false, error: NO_RESULT[lang] }
      calls.set(item.id, item)
      return item
    })
  }

  function settleCall({ toolCallId, isError, content, details }: Record<string, unknown>): void {
    const call = calls.get(String(toolCallId))
    if (!call) return
    delete call.error
    Object.assign(call, isError ? { error: textParts(content) } : outcomeOf(details))
  }

  return messages.map(asRecord).flatMap((message): HistoryItem[] => {
    switch (message.role) {
      case 'user':
        return userItems(message.content)
      case 'assistant': {
        const answer = [...answerItems(message.content), ...problemItems(message)]
        if (message.stopReason === 'aborted') return [...answer, { kind: 'stopped' }]
        // A call that was still being written when the request ended has never run.
        return message.stopReason === 'error' ? answer : [...answer, ...callItems(message.content)]
      }
      case 'toolResult':
        settleCall(message)
        return cardsOf(message.details).map((change) => ({ kind: 'page', change }))
      case 'compactionSummary':
        return [{ kind: 'compaction' }]
      default:
        return []
    }
  })
}

/**
 * Returns the problem of an answer, except for a missing or refused key: the panel asks for a new one, and the chat
 * does not keep that.
 */
function problemItems(message: Record<string, unknown>): HistoryItem[] {
  const problem = problemOf(message)
  if (!problem || problem.kind === 'missing_key' || problem.kind === 'invalid_key') return []
  return [{ kind: 'error', errorKind: problem.kind, message: problem.message }]
}

function userItems(content: unknown): HistoryItem[] {
  const { text, quote, attachments } = splitTrailers(textParts(content).trim())
  const images = partsIn(content, 'image')
    .filter((part) => part.data)
    .map((part) => `data:${part.mimeType || 'image/png'};base64,${part.data}`)
  const files = attachments.filter(
    (row): row is AgentAttachment => row.kind !== 'image' && typeof row.path === 'string',
  )
  const extras = { ...(images.length > 0 && { images }), ...(files.length > 0 && { files }), ...(quote && { quote }) }
  return text || Object.keys(extras).length > 0 ? [{ kind: 'user', text, ...extras }] : []
}

function answerItems(content: unknown): HistoryItem[] {
  const text = textParts(content).trim()
  const thoughts = partsIn(content, 'thinking').map((part) => str(part.thinking))
  const thinking = thoughts.join('').trim()
  return text || thinking ? [{ kind: 'assistant', text, ...(thinking && { thinking }) }] : []
}
