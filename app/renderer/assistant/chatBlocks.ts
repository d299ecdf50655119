// A conversation as a flat list of blocks, and how the assistant's events and a stored chat become that list.

import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import type {
  AgentErrorKind,
  AgentEvent,
  ChatQuote,
  HistoryItem,
  PageChange,
  Question,
} from '@quillmere/core/agent/protocol.ts'

/**
 * The answer to a question: an option or the user's own words, a list for a multiple choice, null if it was skipped.
 */
export type Answer = string | string[] | null

export type ChatBlock =
  /** `images` are addresses: of the stored files in a live chat, data addresses in a reopened one. */
  | { kind: 'user'; text: string; images?: string[]; files?: AgentAttachment[]; quote?: ChatQuote }
  | { kind: 'text'; text: string }
  | { kind: 'thinking'; text: string }
  | {
      kind: 'tool'
      id: string
      tool: string
      args: Record<string, unknown>
      status: 'running' | 'ok' | 'error'
      error?: string
    }
  | { kind: 'page'; change: PageChange }
  | { kind: 'confirm'; id: string; command: string; answer?: boolean }
  /** `answers` is null when the questions were dismissed or the turn ended first. */
  | { kind: 'question'; id: string; questions: Question[]; answers?: Answer[] | null; done?: boolean }
  | { kind: 'compaction'; status: 'running' | 'done' | 'error' }
  | { kind: 'retry'; attempt: number; max: number }
  | { kind: 'needKey'; invalid: boolean }
  | { kind: 'error'; errorKind: AgentErrorKind; message: string }
  | { kind: 'stopped' }

export type BlockOf<Kind extends ChatBlock['kind']> = Extract<ChatBlock, { kind: Kind }>

/** The end of the last turn, for the pill of the closed panel. */
export type ChatOutcome =
  { kind: 'needKey' | 'error' | 'done' } | { kind: 'page'; action: 'create' | 'edit'; title: string }

/** The tool whose step the question card replaces. */
const ASK_USER_TOOL = 'ask_user'

/**
 * Returns the blocks after an event. Those that it does not change stay the same objects, so React does not redraw
 * them.
 */
export function reduceAgentEvent(blocks: readonly ChatBlock[], event: AgentEvent): readonly ChatBlock[] {
  switch (event.type) {
    case 'message_taken':
      return blocks
    case 'text':
    case 'thinking': {
      const last = blocks.at(-1)
      if (last?.kind === event.type) return blocks.with(-1, { ...last, text: last.text + event.delta })
      return [...withoutFailedTry(blocks), { kind: event.type, text: event.delta }]
    }
    case 'tool_start':
      if (event.tool === ASK_USER_TOOL) return blocks
      return [
        ...withoutFailedTry(blocks),
        { kind: 'tool', id: event.id, tool: event.tool, args: event.args, status: 'running' },
      ]
    case 'tool_end': {
      const at = blocks.findLastIndex((block) => block.kind === 'tool' && block.id === event.id)
      const call = blocks[at]
      if (call?.kind !== 'tool') return blocks
      return blocks.with(at, { ...call, status: event.ok ? 'ok' : 'error', error: event.error })
    }
    case 'page_change':
      return [...blocks, { kind: 'page', change: event.change }]
    case 'confirm_request':
      return [...blocks, { kind: 'confirm', id: event.id, command: event.command }]
    case 'question':
      return [...withoutFailedTry(blocks), { kind: 'question', id: event.id, questions: event.questions }]
    case 'compaction_start':
      return [...blocks, { kind: 'compaction', status: 'running' }]
    case 'compaction_end':
      return blocks.map((block) =>
        block.kind === 'compaction' && block.status === 'running'
          ? { ...block, status: event.ok ? 'done' : 'error' }
          : block,
      )
    case 'retry': {
      const notice: ChatBlock = { kind: 'retry', attempt: event.attempt, max: event.maxAttempts }
      const at = blocks.findLastIndex(({ kind }) => kind === 'retry')
      return at < 0 ? [...blocks, notice] : blocks.with(at, notice)
    }
    case 'error': {
      // The tries have ended, so what they brought stays when the turn goes on with another message.
      const settled = without(blocks, 'retry')
      if (isKeyError(event)) return [...settled, { kind: 'needKey', invalid: event.kind === 'invalid_key' }]
      return [...settled, { kind: 'error', errorKind: event.kind, message: event.message }]
    }
    case 'done': {
      const settled = without(blocks, 'retry').map(settle)
      return event.aborted ? [...settled, { kind: 'stopped' }] : settled
    }
  }
}

export function historyToBlocks(history: readonly HistoryItem[]): ChatBlock[] {
  return history.flatMap((item): ChatBlock[] => {
    switch (item.kind) {
      case 'user':
      case 'page':
      case 'error':
      case 'stopped':
        return [item]
      case 'assistant': {
        const parts = [
          { kind: 'thinking', text: item.thinking ?? '' },
          { kind: 'text', text: item.text },
        ] as const
        return parts.filter(({ text }) => text !== '')
      }
      case 'tool': {
        const { ok, ...call } = item
        return call.tool === ASK_USER_TOOL ? [] : [{ ...call, status: ok ? 'ok' : 'error' }]
      }
      default:
        return [{ kind: 'compaction', status: 'done' }]
    }
  })
}

export function chatOutcome(blocks: readonly ChatBlock[]): ChatOutcome {
  const turn = currentTurn(blocks)
  if (turn.some(({ kind }) => kind === 'needKey')) return { kind: 'needKey' }
  if (turn.some(({ kind }) => kind === 'error')) return { kind: 'error' }
  const change = pageChangesOf(turn).findLast(({ action }) => action !== 'delete')
  if (!change) return { kind: 'done' }
  return { kind: 'page', action: change.action === 'create' ? 'create' : 'edit', title: change.title }
}

/** Returns the blocks after the user's last message. */
export function currentTurn(blocks: readonly ChatBlock[]): readonly ChatBlock[] {
  return blocks.slice(blocks.findLastIndex(({ kind }) => kind === 'user') + 1)
}

export function pageChangesOf(blocks: readonly ChatBlock[]): PageChange[] {
  return blocks.flatMap((block) => (block.kind === 'page' ? [block.change] : []))
}

export function without(blocks: readonly ChatBlock[], kind: ChatBlock['kind']): ChatBlock[] {
  return blocks.filter((block) => block.kind !== kind)
}

/** Removes the blocks of a failed try, which stay before its notice until the next try brings a block. */
function withoutFailedTry(blocks: readonly ChatBlock[]): readonly ChatBlock[] {
  const notice = blocks.findLastIndex(({ kind }) => kind === 'retry')
  if (notice < 0) return blocks
  const before = blocks.slice(0, notice)
  const start = before.findLastIndex(({ kind }) => kind !== 'text' && kind !== 'thinking') + 1
  return [...before.slice(0, start), ...blocks.slice(notice + 1)]
}

/** Removes messages. One that was sent during an answer has split it into two blocks, which are joined again. */
export function withoutMessages(blocks: readonly ChatBlock[], messages: readonly ChatBlock[]): ChatBlock[] {
  const kept: ChatBlock[] = []
  let followsMessage = false
  for (const block of blocks) {
    const before = kept.at(-1)
    if (followsMessage && (block.kind === 'text' || block.kind === 'thinking') && before?.kind === block.kind)
      kept[kept.length - 1] = { ...block, text: before.text + block.text }
    else if (!messages.includes(block)) kept.push(block)
    followsMessage = messages.includes(block)
  }
  return kept
}

export function isKeyError(event: AgentEvent): boolean {
  return event.type === 'error' && (event.kind === 'missing_key' || event.kind === 'invalid_key')
}

export function isOpenConfirm(block: ChatBlock): block is BlockOf<'confirm'> & { answer?: undefined } {
  return block.kind === 'confirm' && block.answer === undefined
}

export function isOpenQuestion(block: ChatBlock): block is BlockOf<'question'> & { done?: false } {
  return block.kind === 'question' && !block.done
}

/** Returns the block as it is after its turn has ended: nothing in it is still running or waiting. */
function settle(block: ChatBlock): ChatBlock {
  const canRun = block.kind === 'tool' || block.kind === 'compaction'
  if (canRun && block.status === 'running') return { ...block, status: 'error' }
  if (isOpenConfirm(block)) return { ...block, answer: false }
  if (isOpenQuestion(block)) return { ...block, done: true, answers: null }
  return block
}
