// The key for embeddings and reranking. Earlier releases kept it under another name, from where it is copied.

import { findApiKey, saveApiKey } from './apiKeys.ts'

const ACCOUNT = 'siliconflow'
const OLDER_ACCOUNT = 'siliconflow-proxy'
const LEGACY_SETTING = 'siliconflow_proxy_token'

/** The key, or an empty text where none is stored. Fails when that cannot be told. */
export async function findSemanticSearchKey(): Promise<string> {
  let failure: unknown
  const key = await findApiKey(ACCOUNT).catch((error: unknown) => {
    failure = error
    return ''
  })
  if (key) return key
  const olderKey = await findApiKey(OLDER_ACCOUNT, LEGACY_SETTING)
  // Behind a failed read there may be a newer key, which must not be overwritten.
  if (olderKey && !failure) await saveApiKey(ACCOUNT, olderKey).catch(() => {})
  if (!olderKey && failure) throw failure
  return olderKey
}

/** The key, or an empty text where there is none to use, whatever the reason. */
export function getSemanticSearchKey(): Promise<string> {
  return findSemanticSearchKey().catch(() => '')
}

/** An empty key deletes the stored one, the older copy included: it would come back at the next read. */
export async function saveSemanticSearchKey(key: string): Promise<void> {
  if (!key) await saveApiKey(OLDER_ACCOUNT, '')
  await saveApiKey(ACCOUNT, key, LEGACY_SETTING)
}
