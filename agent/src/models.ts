// The chat models: their key, their address, and the length at which a chat with them is summarised.

import type { Api, Model } from '@earendil-works/pi-ai'
import type { ModelRuntime, SettingsManager } from '@earendil-works/pi-coding-agent'
import { AGENT_MODEL_IDS, type AgentModelId } from '@quillmere/core/agent/attachments.ts'
import { getApiKey } from '@quillmere/core/keychain/keychain.ts'
import { serviceAddresses } from '@quillmere/core/services.ts'
import type { AgentRuntime } from './runtime.ts'

export const PROVIDER = 'deepseek'
export const MODEL_IDS = AGENT_MODEL_IDS
export const DEFAULT_MODEL: AgentModelId = 'deepseek-flash'
export const KEY_VARIABLE = 'DEEPSEEK_API_KEY'

const COMPACT_AT_TOKENS = 100_000
const KEEP_RECENT_TOKENS = 20_000
const SMALLEST_RESERVE_TOKENS = 16_384
const ASSUMED_WINDOW_TOKENS = 1_000_000
const MAX_RETRIES = 3

export class MissingApiKeyError extends Error {
  override name = 'MissingApiKeyError'
  readonly code = 'missing_key'
  constructor() {
    super('还没有填 DeepSeek API Key：请在设置里填写（存在钥匙串里），或设置环境变量 DEEPSEEK_API_KEY。')
  }
}

export async function readDeepseekKey(): Promise<string | undefined> {
  return process.env[KEY_VARIABLE]?.trim() || (await getApiKey(PROVIDER)) || undefined
}

/** Keeps the key in memory only: the runtime writes it to no file. */
export async function createModelRegistry(runtime: AgentRuntime, apiKey: string): Promise<ModelRuntime> {
  const registry = await runtime.ModelRuntime.create({
    credentials: new runtime.InMemoryCredentialStore(),
    modelsPath: null,
    allowModelNetwork: false,
    refreshOnCreate: false,
  })
  await registry.setRuntimeApiKey(PROVIDER, apiKey)
  return registry
}

/** Returns the model with our service address in place of the one in the runtime's catalogue. */
export function findModel(registry: ModelRuntime, id: string): Model<Api> {
  const model = registry.getModel(PROVIDER, id)
  if (!model) throw new Error(`pi 的模型目录里没有 ${PROVIDER}/${id}`)
  return { ...model, baseUrl: serviceAddresses(process.env).deepseek }
}

export function createSettings(runtime: AgentRuntime, registry: ModelRuntime): SettingsManager {
  // The runtime compacts when less than the reserve is left of the model's window.
  const reserves = MODEL_IDS.map((id) => {
    const window = registry.getModel(PROVIDER, id)?.contextWindow ?? ASSUMED_WINDOW_TOKENS
    return [`${PROVIDER}/${id}`, { reserveTokens: Math.max(window - COMPACT_AT_TOKENS, SMALLEST_RESERVE_TOKENS) }]
  })
  return runtime.SettingsManager.inMemory(
    {
      compaction: { enabled: true, keepRecentTokens: KEEP_RECENT_TOKENS, modelOverrides: Object.fromEntries(reserves) },
      retry: { enabled: true, maxRetries: MAX_RETRIES },
      // The user pays for each request, so none is sent that the user did not cause.
      cacheWarming: 'off',
    },
    // The runtime would take prompts and settings from a trusted wiki's folder ".pi".
    { projectTrusted: false },
  )
}
