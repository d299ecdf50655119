// The chat models as the interface shows them: their names, the stored choice, and why a model cannot read a file.

import { AGENT_MODEL_IDS, type AgentModelId, type AttachmentKind } from '@quillmere/core/agent/attachments.ts'
import { readSetting, saveSetting } from '../db/settings.ts'
import { i18n } from '../i18n/index.ts'

const SETTING = 'agent_model'

export const DEFAULT_AGENT_MODEL: AgentModelId = 'deepseek-flash'

export const AGENT_MODEL_LABELS: Record<AgentModelId, string> = {
  'deepseek-flash': 'V4.1 Flash',
  'deepseek-v4-pro': 'V4 Pro',
}

/**
 * Returns the model that the user chose, or the default one when the setting cannot be read or names a model that is no
 * longer offered.
 */
export async function readAgentModel(): Promise<AgentModelId> {
  const stored = await readSetting(SETTING).catch(() => null)
  return AGENT_MODEL_IDS.find((id) => id === stored) ?? DEFAULT_AGENT_MODEL
}

export function saveAgentModel(model: AgentModelId): Promise<void> {
  return saveSetting(SETTING, model)
}

export function unreadableReason(kind: AttachmentKind, modelLabel: string): string {
  if (kind === 'image') return i18n.t('agent:attach.noImage', { model: modelLabel })
  if (kind === 'video' || kind === 'audio') return i18n.t('agent:attach.noMedia')
  return i18n.t(kind === 'office' ? 'agent:attach.noOffice' : 'agent:attach.noType')
}
