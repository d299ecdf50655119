// The chat's way to the assistant: one function for each command of the main process. It keeps no state.

import {
  AGENT_MODEL_READS,
  type AgentAttachment,
  type AgentModelId,
  extensionsOfKind,
} from '@quillmere/core/agent/attachments.ts'
import type { AgentEvent, ChatQuote } from '@quillmere/core/agent/protocol.ts'
import type { Unsubscribe } from '@quillmere/core/bridge/windowBridge.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { invoke, listen, openDialog } from '../platform/index.ts'

/** A local file, or the content of one that has no path, such as a pasted picture. */
export type AttachInput = { name: string; path: string } | { name: string; bytes: Uint8Array; mime?: string }

/** The error when the assistant cannot start, since the user has given no key for the chat model. */
export class MissingKeyError extends Error {
  override name = 'MissingKeyError'
}

const invokeAgent: typeof invoke = async (command, args) => {
  try {
    return await invoke(command, args)
  } catch (error) {
    // Only an error's message crosses the bridge, so the code is part of that message.
    const message = messageOf(error)
    if (message.includes('missing_key:')) throw new MissingKeyError(message)
    throw error instanceof Error ? error : new Error(message)
  }
}

export const prepareAgent = () => invokeAgent('agent_prepare', {})

/** Starts a session after closing the open one. `open` is the file of a stored chat; without it a new chat starts. */
export const startAgentSession = (options: { open?: string; model: AgentModelId; allowBash: boolean }) =>
  invokeAgent('agent_start', options)

/** Starts a turn or steers the running one. The answer arrives as events. */
export const sendAgentMessage = (text: string, attachments: readonly AgentAttachment[] = [], quote?: ChatQuote) =>
  invokeAgent('agent_send', { text, attachments, ...(quote && { quote }) })

export const stopAgent = () => invokeAgent('agent_stop', {})
export const answerAgent = (id: string, value: unknown) => invokeAgent('agent_answer', { id, value })
export const setAgentModel = (model: AgentModelId) => invokeAgent('agent_set_model', { model })
export const closeAgentSession = () => invokeAgent('agent_close', {})
export const listAgentSessions = () => invokeAgent('agent_list_sessions', {})
export const renameAgentSession = (path: string, name: string) => invokeAgent('agent_rename_session', { path, name })
export const deleteAgentSession = (path: string) => invokeAgent('agent_delete_session', { path })

export function onAgentEvent(handler: (event: AgentEvent) => void): Promise<Unsubscribe> {
  return listen('agent-event', ({ payload }) => handler(payload))
}

export const addAgentAttachment = (input: AttachInput) => invoke('agent_attach_add', input)
export const removeAgentAttachment = (id: string) => invoke('agent_attach_remove', { id })
/** Opens the file in the system's default program. */
export const openAgentAttachment = (path: string) => invoke('agent_attach_open', { path })

/** Returns a dropped or pasted file in the form in which it is attached. */
export async function toAttachmentInput(file: File): Promise<AttachInput> {
  const path = window.velto?.pathForFile(file)
  if (path) return { name: file.name, path }
  const bytes = new Uint8Array(await file.arrayBuffer())
  return { name: file.name || 'image.png', bytes, ...(file.type && { mime: file.type }) }
}

/**
 * Lets the user choose files, of which the dialog offers only those that the model can read. Returns an empty list when
 * the user cancels.
 */
export async function pickAttachmentFiles(model: AgentModelId, filterLabel: string): Promise<string[]> {
  const extensions = AGENT_MODEL_READS[model].flatMap((kind) => extensionsOfKind(kind))
  const chosen = await openDialog({ multiple: true, filters: [{ name: filterLabel, extensions }] })
  return [chosen ?? []].flat()
}
