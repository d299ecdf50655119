// Rebuilds what the chat panel showed from the messages of a stored chat.

import type { ProjectedSessionEntry } from '@earendil-works/pi-coding-agent'
import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import type { HistoryItem } from '@quillmere/core/agent/protocol.ts'
import { splitTrailers } from '@quillmere/core/agent/trailers.ts'
import type { BothLanguages, UiLanguage } from '@quillmere/core/language.ts'
import { outcomeOf } from './callOutcome.ts'
import { asRecord, partsIn, str, textParts } from './content.ts'
import { isCutAtLimit } from './cutAnswers.ts'
import { problemOf } from './events.ts'
import { cardsOf } from './pageChanges.ts'

type ToolItem = Extract<HistoryItem, { kind: 'tool' }>

/** The events for which the runtime stores no message. We store them as entries of our own. */
const NOTICES = {
  velto_stopped: { kind: 'stopped' },
  velto_compaction_failed: { kind: 'compaction', failed: true },
} as const satisfies Record<string, HistoryItem>
export type StoredNotice = keyof typeof NOTICES
/** The type of our entries for calls that have ended after Stop. Their stored results say only that nobody waited. */
export const LATE_RESULT = 'velto_late_result'

const NO_RESULT: BothLanguages = {
  zh: '这一步被中断了，没有结果。',
  en: 'This step was interrupted and has no result.',
}

/**
 * Returns what the chat panel shows of a stored chat. `entries` are those from which the runtime builds the model's
 * context.
 */
export function historyOf(entries: readonly ProjectedSessionEntry[], lang: UiLanguage = 'zh'): HistoryItem[] {
  const calls = new Map<string, ToolItem>()
  let items: HistoryItem[] = []
  /** The answer of a failed try. As in the live chat, it shows until a later try answers something. */
  let failedTry: HistoryItem[] = []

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

  /**
   * Puts a call's cards before the next call of the same message, as in the live chat: that call may rename the page.
   */
  function addCards({ toolCallId, details }: Record<string, unknown>): void {
    const cards = cardsOf(details).map((change) => ({ kind: 'page', change }) as const)
    const call = calls.get(String(toolCallId))
    items.splice(call ? items.indexOf(call) + 1 : items.length, 0, ...cards)
  }

  function addResult(result: Record<string, unknown>): void {
    settleCall(result)
    addCards(result)
  }

  function replaceFailedTry(next: HistoryItem[]): void {
    items = [...items.filter((item) => !failedTry.includes(item)), ...next]
    failedTry = []
  }

  function addAnswer(message: Record<string, unknown>): void {
    // A call that was still being written when the request ended has never run.
    const isWhole = message.stopReason !== 'error' && message.stopReason !== 'aborted'
    const brought = [...answerItems(message.content), ...(isWhole ? callItems(message.content) : [])]
    if (brought.length > 0) replaceFailedTry(brought)
    // The tries have ended, so what they brought stays when the chat goes on.
    failedTry = []
    items.push(...problemItems(message))
    if (message.stopReason === 'aborted') addNotice(NOTICES.velto_stopped)
  }

  /** A stop may be stored twice: in the answer and as an entry of ours. It is shown once. */
  function addNotice(notice: HistoryItem): void {
    if (notice.kind === 'stopped') failedTry = []
    if (notice.kind !== 'stopped' || items.at(-1)?.kind !== 'stopped') items.push(notice)
  }

  function addMessage(message: Record<string, unknown>): void {
    switch (message.role) {
      case 'user':
        items.push(...userItems(message.content))
        break
      case 'assistant':
        addAnswer(message)
        break
      case 'toolResult':
        addResult(message)
        break
      case 'compactionSummary':
        items.push({ kind: 'compaction' })
    }
  }

  for (const { sourceEntry, messages } of entries) {
    const omitted = asRecord(messages.length === 0 && sourceEntry.type === 'message' && sourceEntry.message)
    if (sourceEntry.type === 'custom' && sourceEntry.customType in NOTICES)
      addNotice(NOTICES[sourceEntry.customType as StoredNotice])
    else if (sourceEntry.type === 'custom' && sourceEntry.customType === LATE_RESULT)
      addResult(asRecord(sourceEntry.data))
    else if (omitted.role === 'assistant') {
      const answer = answerItems(omitted.content)
      if (answer.length === 0) continue
      const tried = isCutAtLimit(omitted) ? [...answer, ...problemItems(omitted)] : answer
      replaceFailedTry(tried)
      failedTry = tried
    } else messages.map(asRecord).forEach(addMessage)
  }
  return items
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
