// The files of the message that is being written. Each is checked here, stored by the main process and, if it is a PDF
// or an EPUB, turned into text. The user may remove a draft at any of these steps, which also deletes its stored file.

import {
  AGENT_ATTACHMENTS_MAX,
  AGENT_FILE_MAX_BYTES,
  AGENT_IMAGE_MAX_BYTES,
  type AgentAttachment,
  type AgentModelId,
  type AttachmentKind,
  attachmentKind,
  modelCanRead,
} from '@quillmere/core/agent/attachments.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { i18n } from '../../i18n/index.ts'
import { convertFileSrc } from '../../platform/index.ts'
import { type AttachInput, addAgentAttachment, removeAgentAttachment } from '../agentClient.ts'
import { AGENT_MODEL_LABELS, unreadableReason } from '../agentModels.ts'
import { type AttachmentReject, type DraftAttachment, useAgentStore } from '../useAgentStore.ts'

const { getState: get, setState: set } = useAgentStore

let draftSeq = 0

const find = (key: string) => get().drafts.find((draft) => draft.key === key)

function update(key: string, change: Partial<DraftAttachment>): void {
  set({ drafts: get().drafts.map((draft) => (draft.key === key ? { ...draft, ...change } : draft)) })
}

export function removeDraft(key: string): void {
  const stored = find(key)?.att
  set({ drafts: get().drafts.filter((draft) => draft.key !== key) })
  if (stored) discard(stored)
}

function reject({ key, name, kind }: DraftAttachment, reason: string): void {
  if (!find(key)) return
  removeDraft(key)
  set({ rejects: [...get().rejects, { name, kind, reason }] })
}

async function store(draft: DraftAttachment, input: AttachInput): Promise<void> {
  const att = await addAgentAttachment(input)
  if (!find(draft.key)) {
    discard(att)
  } else if (att.kind === 'image') {
    update(draft.key, { att, status: 'done', preview: convertFileSrc(att.path) })
  } else if (att.kind === 'text') {
    update(draft.key, { att, status: 'done' })
  } else {
    update(draft.key, { att, status: 'processing' })
    const textPath = await textPathOf(att)
    if (textPath) update(draft.key, { att: { ...att, textPath }, status: 'done' })
    else reject(draft, i18n.t('agent:attach.noText'))
  }
}

/** Adds the drafts to the state at once. Their files are stored and turned into text in the background. */
export function addAttachments(inputs: readonly AttachInput[]): void {
  const { model } = get()
  const drafts = [...get().drafts]
  const rejects: AttachmentReject[] = []
  for (const input of inputs) {
    const { name } = input
    const kind = attachmentKind(name, 'bytes' in input ? input.mime : '')
    const reason = whyRefused(input, kind, model, drafts.length)
    if (reason) {
      rejects.push({ name, kind, reason })
      continue
    }
    const draft: DraftAttachment = { key: `d${++draftSeq}`, name, kind, status: 'uploading' }
    drafts.push(draft)
    store(draft, input).catch((error) => reject(draft, messageOf(error)))
  }
  set({ drafts, rejects })
}

export const clearRejects = () => set({ rejects: [] })

/**
 * Returns why the file cannot be attached, or null. Only the size of content without a path is checked here: the main
 * process checks the files on the disk.
 */
function whyRefused(input: AttachInput, kind: AttachmentKind, model: AgentModelId, draftCount: number): string | null {
  if (!modelCanRead(model, kind)) return unreadableReason(kind, AGENT_MODEL_LABELS[model])
  const maxBytes = kind === 'image' ? AGENT_IMAGE_MAX_BYTES : AGENT_FILE_MAX_BYTES
  if ('bytes' in input && input.bytes.byteLength > maxBytes) {
    return i18n.t('agent:attach.tooBig', { mb: Math.round(maxBytes / 2 ** 20) })
  }
  return draftCount >= AGENT_ATTACHMENTS_MAX ? i18n.t('agent:attach.tooMany', { n: AGENT_ATTACHMENTS_MAX }) : null
}

async function textPathOf(att: AgentAttachment): Promise<string | null> {
  try {
    const { extractAttachmentText } = await import('./extractText.ts')
    return await extractAttachmentText(att)
  } catch (error) {
    console.warn(`[agent] no text from ${att.name}:`, error)
    return null
  }
}

function discard({ id }: AgentAttachment): void {
  // If the removal fails, the main process deletes the file later, since no chat refers to it.
  removeAgentAttachment(id).catch(() => {})
}
