// The messages between the main process and the assistant's process, and the events that reach the interface.

import type { AgentAttachment } from './attachments.ts'

/** A passage that the user selected somewhere in the application and asks about. */
export interface ChatQuote {
  text: string
  /** Set if the selection was longer than the quote. */
  truncated?: boolean
  source:
    | { kind: 'page'; title: string; path: string }
    | { kind: 'book'; title: string; short_id: string }
    | { kind: 'feed_item'; title: string; short_id: string }
}

export interface PageChange {
  action: 'create' | 'edit' | 'delete'
  /** The page's path inside the wiki folder. */
  path: string
  title: string
  kind?: string
  /** A short text that tells where in the page an edit lies. */
  anchor?: string
}

export interface Question {
  question: string
  options?: string[]
  /** Set if several options may be chosen. */
  multiple?: boolean
}

export type AgentErrorKind =
  | 'missing_key'
  | 'invalid_key'
  | 'quota'
  | 'network'
  | 'other'
  /** The model ended its turn without any text. */
  | 'empty'
  /** The answer was cut off at the length limit of the service. */
  | 'cut'

export type AgentEvent =
  /** The oldest waiting message has been added to the chat's file, and the model reads it next. */
  | { type: 'message_taken' }
  | { type: 'text' | 'thinking'; delta: string }
  | { type: 'tool_start'; id: string; tool: string; args: Record<string, unknown> }
  /** `error` is also set when only a part of the call failed. */
  | { type: 'tool_end'; id: string; tool: string; ok: boolean; error?: string }
  | { type: 'page_change'; change: PageChange }
  | { type: 'compaction_start' }
  | { type: 'compaction_end'; ok: boolean; error?: string }
  | { type: 'retry'; attempt: number; maxAttempts: number; error: string }
  | { type: 'error'; kind: AgentErrorKind; message: string }
  /** The totals of the whole chat. */
  | { type: 'done'; aborted: boolean; tokens: number; cost: number }
  | { type: 'question'; id: string; questions: Question[] }
  | { type: 'confirm_request'; id: string; command: string }

/** One entry of a stored chat, as the interface shows it again. */
export type HistoryItem =
  | { kind: 'user'; text: string; images?: string[]; files?: AgentAttachment[]; quote?: ChatQuote }
  | { kind: 'assistant'; text: string; thinking?: string }
  | { kind: 'tool'; id: string; tool: string; args: Record<string, unknown>; ok: boolean; error?: string }
  | { kind: 'page'; change: PageChange }
  | { kind: 'compaction' }
  | { kind: 'error'; errorKind: AgentErrorKind; message: string }
  | { kind: 'stopped' }

export interface HostStartOptions {
  /** A new chat, or the session file of a stored one. */
  session: 'new' | { open: string }
  model?: string
  /** The chat model's key; absent if the user has given none. */
  apiKey?: string
  /** All API keys that the host may use, by provider. The host never reads the key ring. */
  keys: Record<string, string>
  allowBash: boolean
}

export interface AgentSession {
  sessionPath: string | null
  model: string
  history: HistoryItem[]
}

export interface SessionSummary {
  path: string
  title: string
  /** Milliseconds since the epoch. */
  modified: number
}

/** All requests that the host answers: the fields of each, and the result of a successful reply. */
export interface HostOperations {
  /** Loads the runtime, which the first start would otherwise wait for. */
  prepare: { fields: object; result: null }
  start: { fields: { options: HostStartOptions }; result: AgentSession }
  /** The reply comes as soon as the turn has begun. The turn itself arrives as events. */
  send: { fields: { text: string; attachments: readonly AgentAttachment[]; quote?: ChatQuote }; result: null }
  stop: { fields: object; result: null }
  answer: { fields: { id: string; value: unknown }; result: null }
  setModel: { fields: { model: string }; result: null }
  close: { fields: object; result: null }
  list: { fields: object; result: SessionSummary[] }
  rename: { fields: { path: string; name: string }; result: null }
  /** `sources` are the ids of the attachments that are sources of the library, and therefore stay. */
  delete: { fields: { path: string; sources: readonly string[] }; result: null }
}

export type HostOperation = keyof HostOperations

export type HostRequest = { [Op in HostOperation]: { op: Op } & HostOperations[Op]['fields'] }[HostOperation]

export interface HostEnvelope {
  reqId: number
  request: HostRequest
}

export type HostReply =
  | { type: 'reply'; reqId: number; ok: true; result: unknown }
  | { type: 'reply'; reqId: number; ok: false; error: string; code?: 'missing_key' }

export type HostMessage = { type: 'ready' } | { type: 'event'; event: AgentEvent } | HostReply
