// The key for embeddings and reranking. Earlier releases kept it under another name, from which it is copied.

import { KEY_PROVIDER, LEGACY_KEY_PROVIDER, SETTINGS_KEY_SILICONFLOW } from '@quillmere/core/retrieval/constants.ts'
import { readApiKey, saveApiKey } from './apiKeys.ts'

/** Returns the stored key, or an empty text when there is none. Fails when the key ring cannot be read. */
export async function getSemanticSearchKey(): Promise<string> {
  let failure: unknown
  const key = await readApiKey(KEY_PROVIDER).catch((error: unknown) => {
    failure = error
    return ''
  })
  if (key) return key
  const olderKey = await readApiKey(LEGACY_KEY_PROVIDER, SETTINGS_KEY_SILICONFLOW)
  // After a failed read there may still be a newer key, which must not be overwritten.
  if (olderKey && !failure) await saveApiKey(KEY_PROVIDER, olderKey).catch(() => {})
  if (!olderKey && failure) throw failure
  return olderKey
}

/** An empty key deletes the stored one, the older copy included: it would come back at the next read. */
export async function saveSemanticSearchKey(key: string): Promise<void> {
  if (!key) await saveApiKey(LEGACY_KEY_PROVIDER, '')
  await saveApiKey(KEY_PROVIDER, key, SETTINGS_KEY_SILICONFLOW)
}
