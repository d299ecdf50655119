// The client for embeddings and reranking in the assistant's process.

import type { DbReader } from '../db/connection.ts'
import { getApiKey } from '../keychain/keychain.ts'
import { KEY_PROVIDER, LEGACY_KEY_PROVIDER, SETTINGS_KEY_SILICONFLOW } from '../retrieval/constants.ts'
import { createEmbeddingClient, type EmbeddingClient, type RerankWarnings } from '../retrieval/embeddingClient.ts'
import { serviceAddresses } from '../services.ts'

const WARNINGS: RerankWarnings = {
  noKey: '[core/http] 无 siliconflow key，跳过精排',
  network: '[core/http] rerank 网络错误，降级回纯 cosine:',
  status: (status, body) => `[core/http] rerank HTTP ${status}，降级回纯 cosine: ${body}`,
  partial: (expected, received) =>
    `[core/http] rerank 部分返回：期望 ${expected} 个，得到 ${received} 个，降级回纯 cosine`,
  unreadable: '[core/http] rerank 响应解析失败，降级回纯 cosine:',
}

/** Reads the key again for every request. */
export function createNodeHttp(db?: DbReader): EmbeddingClient {
  return createEmbeddingClient({
    send: (url, request) => fetch(url, request),
    baseUrl: () => serviceAddresses(process.env).siliconflow,
    readKey: () => resolveApiKey(db),
    missingKeyError: () => new Error('未配置 硅基流动 API Key，请在设置中填写。'),
    warnings: WARNINGS,
  })
}

/** Returns the service's key, or an empty text if there is none. Never throws. */
export async function resolveApiKey(db?: DbReader): Promise<string> {
  try {
    const key = (await getApiKey(KEY_PROVIDER)) || (await getApiKey(LEGACY_KEY_PROVIDER))
    if (key) return key
  } catch (error) {
    console.warn('[core/http] 钥匙串读取失败（siliconflow），退到 settings 历史行:', error)
  }
  const rows = await db
    ?.select<{ value: string | null }>('SELECT value FROM settings WHERE key = ?', [SETTINGS_KEY_SILICONFLOW])
    .catch(() => []) // the caller says that there is no key
  return rows?.[0]?.value ?? ''
}
