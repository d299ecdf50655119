// Moves a message from the composer into the chat and, when it cannot be sent, back into the composer.

import { type AgentAttachment, modelCanRead } from '@quillmere/core/agent/attachments.ts'
import { convertFileSrc } from '../platform/index.ts'
import { type BlockOf, withoutMessages } from './chatBlocks.ts'
import {
  type AgentState,
  type ChatMessage,
  type DraftAttachment,
  type OutgoingMessage,
  useAgentStore,
} from './useAgentStore.ts'

export const NOTHING_PENDING = { pendingText: null, pendingAttachments: [], pendingQuote: null } as const

export function areDraftsReady({ drafts, model }: Pick<AgentState, 'drafts' | 'model'>): boolean {
  return drafts.every(({ status, kind }) => status === 'done' && modelCanRead(model, kind))
}

/**
 * Returns the text with the composer's quote and files. Null while a file is not ready, or when there is nothing to
 * send.
 */
export function composedMessage(state: AgentState, typed: string): ChatMessage | null {
  const text = typed.trim()
  const attachments = state.drafts.flatMap(({ att }) => att ?? [])
  const isEmpty = text === '' && attachments.length === 0 && !state.quote
  return isEmpty || !areDraftsReady(state) ? null : { text, attachments, quote: state.quote }
}

export function pendingMessage({ pendingText, pendingAttachments, pendingQuote }: AgentState): ChatMessage | null {
  return pendingText === null ? null : { text: pendingText, attachments: pendingAttachments, quote: pendingQuote }
}

export function addOutgoing(message: ChatMessage): OutgoingMessage {
  const added = { ...message, block: userBlockOf(message) }
  useAgentStore.setState(({ outgoing }) => ({ outgoing: [...outgoing, added] }))
  return added
}

export function removeOutgoing(message: OutgoingMessage): void {
  useAgentStore.setState(({ outgoing }) => ({ outgoing: outgoing.filter((other) => other !== message) }))
}

/**
 * Moves messages that the model has never read from the transcript back to the composer, and with them what the user has
 * written into questions that can no longer be answered.
 */
export function takeBack(messages: readonly OutgoingMessage[]): void {
  const { ownAnswers } = useAgentStore.getState()
  useAgentStore.setState({ ownAnswers: '' })
  returnToComposer({ text: ownAnswers, attachments: [], quote: null })
  for (const message of messages.toReversed()) {
    useAgentStore.setState(({ blocks }) => ({ blocks: withoutMessages(blocks, [message.block]) }))
    removeOutgoing(message)
    returnToComposer(message)
  }
}

/** Puts messages after the blocks that arrived since they were sent, which is where a reopened chat shows them. */
export function moveToEnd(messages: readonly OutgoingMessage[]): void {
  const moved = messages.map(({ block }) => block)
  useAgentStore.setState(({ blocks }) => ({ blocks: [...withoutMessages(blocks, moved), ...moved] }))
}

function userBlockOf({ text, attachments, quote }: ChatMessage): BlockOf<'user'> {
  const images = attachments.filter(({ kind }) => kind === 'image').map(({ path }) => convertFileSrc(path))
  const files = attachments.filter(({ kind }) => kind !== 'image')
  return {
    kind: 'user',
    text,
    ...(images.length > 0 && { images }),
    ...(files.length > 0 && { files }),
    ...(quote && { quote }),
  }
}

export function titleOf({ text, quote, attachments }: ChatMessage): string | null {
  return text || quote?.text || attachments[0]?.name || null
}

/** Puts the message before anything that the user has typed there since. */
export function returnToComposer({ text, attachments, quote }: ChatMessage): void {
  useAgentStore.setState((state) => ({
    draftText: joined(text, state.draftText),
    drafts: [...attachments.map(draftOf), ...state.drafts],
    quote: state.quote ?? quote,
  }))
}

/** Returns the message that waits for a key to the composer: the chat is being left, or another message will wait. */
export function returnPendingMessage(): void {
  const pending = pendingMessage(useAgentStore.getState())
  useAgentStore.setState(NOTHING_PENDING)
  if (pending) returnToComposer(pending)
}

function draftOf(att: AgentAttachment): DraftAttachment {
  const preview = att.kind === 'image' ? convertFileSrc(att.path) : undefined
  return { key: att.id, name: att.name, kind: att.kind, status: 'done', att, preview }
}

export function joined(...texts: Array<string | null>): string {
  return texts.filter(Boolean).join('\n\n')
}
