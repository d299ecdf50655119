// Everything that the assistant's panel shows, open or closed. What talks to the assistant is in `conversation.ts`,
// what stores the files of the next message in `attachments`.

import type { AgentAttachment, AgentModelId, AttachmentKind } from '@quillmere/core/agent/attachments.ts'
import type { ChatQuote, SessionSummary } from '@quillmere/core/agent/protocol.ts'
import { create } from 'zustand'
import { DEFAULT_AGENT_MODEL } from './agentModels.ts'
import type { BlockOf, ChatBlock, ChatOutcome } from './chatBlocks.ts'

/** A file of the message that is being written. */
export interface DraftAttachment {
  key: string
  name: string
  kind: AttachmentKind
  /** The file is `processing` while its text is taken out, which happens only to a PDF or an EPUB. */
  status: 'uploading' | 'processing' | 'done'
  /** The stored file; absent until the main process has stored it. */
  att?: AgentAttachment
  /** The address of a stored image. */
  preview?: string
}

/** A file that could not be attached. */
export interface AttachmentReject {
  name: string
  kind: AttachmentKind
  reason: string
}

export interface ChatMessage {
  text: string
  attachments: readonly AgentAttachment[]
  quote: ChatQuote | null
}

/** A message that has left the composer but is not yet in the chat's file. */
export interface OutgoingMessage extends ChatMessage {
  block: BlockOf<'user'>
}

export interface ImagePreview {
  src: string
  name: string
}

export interface AgentState {
  panelOpen: boolean
  view: 'chat' | 'history'
  blocks: readonly ChatBlock[]
  /** True from the sending of a message until its turn ends. */
  busy: boolean
  /** The file of the chat; null while the chat has not started. */
  sessionPath: string | null
  /** The permission with which the host's session was started. Null makes the next message start it again. */
  sessionAllowBash: boolean | null
  /** True for a stored chat that was opened without a key: its messages appear when its session starts. */
  isHistoryDue: boolean
  title: string | null
  model: AgentModelId
  sessions: readonly SessionSummary[]
  /** True once the stored chats have been listed. Until then an empty list does not mean that there are none. */
  areSessionsListed: boolean
  /** The messages that wait for the session to start, or for the assistant to finish its step, oldest first. */
  outgoing: readonly OutgoingMessage[]
  /** The message that waits for a key. */
  pendingText: string | null
  pendingAttachments: readonly AgentAttachment[]
  pendingQuote: ChatQuote | null
  /** What the user has written into the open questions, in their own words and not yet sent. */
  ownAnswers: string
  /** The message that is being written: its text, quote and files. */
  draftText: string
  quote: ChatQuote | null
  drafts: readonly DraftAttachment[]
  rejects: readonly AttachmentReject[]
  /** The composer takes the focus whenever this changes. */
  focusSeq: number
  preview: ImagePreview | null
  /** The end of a turn that ended while the panel was closed, otherwise null. */
  outcome: ChatOutcome | null
}

export const useAgentStore = create<AgentState>(() => ({
  panelOpen: false,
  view: 'chat',
  blocks: [],
  busy: false,
  sessionPath: null,
  sessionAllowBash: null,
  isHistoryDue: false,
  title: null,
  model: DEFAULT_AGENT_MODEL,
  sessions: [],
  areSessionsListed: false,
  outgoing: [],
  pendingText: null,
  pendingAttachments: [],
  pendingQuote: null,
  ownAnswers: '',
  draftText: '',
  quote: null,
  drafts: [],
  rejects: [],
  focusSeq: 0,
  preview: null,
  outcome: null,
}))

const set = useAgentStore.setState

export function askAbout(quote: ChatQuote): void {
  set(({ focusSeq }) => ({ quote, panelOpen: true, outcome: null, view: 'chat', focusSeq: focusSeq + 1 }))
}

export const clearQuote = () => set({ quote: null })
export const setOwnAnswers = (ownAnswers: string) => set({ ownAnswers })
export const setDraftText = (draftText: string) => set({ draftText })
export const setPanelOpen = (panelOpen: boolean) =>
  set(panelOpen ? { panelOpen, outcome: null } : { panelOpen, preview: null })
export const setPreview = (preview: ImagePreview | null) => set({ preview })
export const focusComposer = () => set(({ focusSeq }) => ({ focusSeq: focusSeq + 1 }))
