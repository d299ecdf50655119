// The key for embeddings and reranking. Earlier releases kept it under another name, from where it is copied.

import { KEY_PROVIDER, LEGACY_KEY_PROVIDER, SETTINGS_KEY_SILICONFLOW } from '@quillmere/core/retrieval/constants.ts'
import { findApiKey, saveApiKey } from './apiKeys.ts'

/** The key, or an empty text where none is stored. Fails when that cannot be told. */
export async function findSemanticSearchKey(): Promise<string> {
  let failure: unknown
  const key = await findApiKey(KEY_PROVIDER).catch((error: unknown) => {
    failure = error
    return ''
  })
  if (key) return key
  const olderKey = await findApiKey(LEGACY_KEY_PROVIDER, SETTINGS_KEY_SILICONFLOW)
  // Behind a failed read there may be a newer key, which must not be overwritten.
  if (olderKey && !failure) await saveApiKey(KEY_PROVIDER, olderKey).catch(() => {})
  if (!olderKey && failure) throw failure
  return olderKey
}

/** The key, or an empty text where there is none to use, whatever the reason. */
export function getSemanticSearchKey(): Promise<string> {
  return findSemanticSearchKey().catch(() => '')
}

/** An empty key deletes the stored one, the older copy included: it would come back at the next read. */
export async function saveSemanticSearchKey(key: string): Promise<void> {
  if (!key) await saveApiKey(LEGACY_KEY_PROVIDER, '')
  await saveApiKey(KEY_PROVIDER, key, SETTINGS_KEY_SILICONFLOW)
}
