// The interface's embedding and rerank client: its requests leave through the main process.

import { createEmbeddingClient } from '@quillmere/core/retrieval/embeddingClient.ts'
import { i18n } from '../../i18n/index.ts'
import { NoApiKeyError } from '../../library/apiKeys.ts'
import { getSemanticSearchKey } from '../../library/semanticSearchKey.ts'
import { platformFetch } from '../../platform/index.ts'
import { serviceAddress } from '../../platform/services.ts'

/**
 * Configures the core's embedding client for the interface by handing it a transport, a key reader
 * and the texts of its warnings. The address, the key and the translated provider name sit behind
 * functions, so none of them is read while this module loads.
 */
export const searchClient = createEmbeddingClient({
  send: platformFetch,
  baseUrl: () => serviceAddress('siliconflow'),
  readKey: getSemanticSearchKey,
  // Returns the error instead of throwing it, so the client decides what becomes of it. The
  // provider's name is translated at the moment of the call.
  missingKeyError() {
    console.warn('[search] No siliconflow key; skipping semantic search')
    return new NoApiKeyError(i18n.t('app:providers.siliconflow'))
  },
  warnings: {
    noKey: '[rerank] No siliconflow key; skipping rerank',
    network: '[rerank] Network error; falling back to cosine only:',
    status: (status, body) => `[rerank] HTTP ${status}; falling back to cosine only: ${body}`,
    partial: (expected, received) =>
      `[rerank] Partial response: expected ${expected}, got ${received}; falling back to cosine only`,
    unreadable: '[rerank] Failed to parse response; falling back to cosine only:',
  },
})
