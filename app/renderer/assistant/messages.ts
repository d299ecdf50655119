// A message on its way: out of the composer, into the chat, and, when it cannot be sent, back again.

import { type AgentAttachment, modelCanRead } from '@quillmere/core/agent/attachments.ts'
import { convertFileSrc } from '../platform/index.ts'
import { readStored, store } from '../platform/pageStorage.ts'
import { type BlockOf, withoutMessages } from './chatBlocks.ts'
import {
  type AgentState,
  type ChatMessage,
  type DraftAttachment,
  type OutgoingMessage,
  useAgentStore,
} from './useAgentStore.ts'

const UNSENT_TEXT_KEY = 'velto.agent.unsentText'

export const NOTHING_HELD = { pendingText: null, pendingAttachments: [], pendingQuote: null } as const

export function areDraftsReady({ drafts, model }: Pick<AgentState, 'drafts' | 'model'>): boolean {
  return drafts.every(({ status, kind }) => status === 'done' && modelCanRead(model, kind))
}

/** The text with the composer's quote and files. Null while a file is not ready, and when there is nothing to send. */
export function composedMessage(state: AgentState, typed: string): ChatMessage | null {
  const text = typed.trim()
  const attachments = state.drafts.flatMap(({ att }) => att ?? [])
  const isEmpty = text === '' && attachments.length === 0 && !state.quote
  return isEmpty || !areDraftsReady(state) ? null : { text, attachments, quote: state.quote }
}

export function heldMessage({ pendingText, pendingAttachments, pendingQuote }: AgentState): ChatMessage | null {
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

/** The model has never read these, so they leave the transcript for the composer. */
export function takeBack(messages: readonly OutgoingMessage[]): void {
  for (const message of messages.toReversed()) {
    useAgentStore.setState(({ blocks }) => ({ blocks: withoutMessages(blocks, [message.block]) }))
    removeOutgoing(message)
    returnToComposer(message)
  }
}

/** What has arrived since these were sent belongs to the step before them, as a reopened chat shows it too. */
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

/** Before whatever has been written there since. */
export function returnToComposer({ text, attachments, quote }: ChatMessage): void {
  useAgentStore.setState((state) => ({
    draftText: joined(text, state.draftText),
    drafts: [...attachments.map(draftOf), ...state.drafts],
    quote: state.quote ?? quote,
  }))
}

/** A message that waits for a key cannot wait any longer when the chat is left, or another takes its place. */
export function releaseHeldMessage(): void {
  const held = heldMessage(useAgentStore.getState())
  useAgentStore.setState(NOTHING_HELD)
  if (held) returnToComposer(held)
}

/** What the user has typed and no chat has taken yet is in the composer again after a restart. */
export function keepUnsentText(): void {
  useAgentStore.setState({ draftText: readStored(UNSENT_TEXT_KEY) ?? '' })
  useAgentStore.subscribe(({ pendingText, outgoing, draftText }, before) => {
    if (pendingText !== before.pendingText || outgoing !== before.outgoing || draftText !== before.draftText)
      store(UNSENT_TEXT_KEY, joined(pendingText, ...outgoing.map(({ text }) => text), draftText))
  })
}

function draftOf(att: AgentAttachment): DraftAttachment {
  const preview = att.kind === 'image' ? convertFileSrc(att.path) : undefined
  return { key: att.id, name: att.name, kind: att.kind, status: 'done', att, preview }
}

function joined(...texts: Array<string | null>): string {
  return texts.filter(Boolean).join('\n\n')
}
