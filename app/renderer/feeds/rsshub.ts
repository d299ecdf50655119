// "rsshub://" routes. A feed keeps its route, which is expanded at every fetch: choosing another instance moves them all.

import { readStored, store } from '../platform/pageStorage.ts'
import { serviceAddress } from '../platform/services.ts'

export const RSSHUB_SCHEME = 'rsshub://'
export const RSSHUB_INSTANCE_KEY = 'inbox.rsshubInstance'
export const DEFAULT_RSSHUB_INSTANCE = serviceAddress('rsshub')

export function isRsshubUrl(text: string): boolean {
  return text.trim().toLowerCase().startsWith(RSSHUB_SCHEME)
}

/** Returns the address to request for the stored address of a feed. They differ only for routes. */
export function resolveFeedUrl(url: string): string {
  if (!isRsshubUrl(url)) return url
  const route = url.trim().slice(RSSHUB_SCHEME.length).replace(/^\/+/, '')
  return `${normalizeInstance(readRsshubInstance())}/${route}`
}

export function readRsshubInstance(): string {
  return readStored(RSSHUB_INSTANCE_KEY) || DEFAULT_RSSHUB_INSTANCE
}

/** Returns the address as it was stored; an empty text stands for the default. */
export function saveRsshubInstance(text: string): string {
  const instance = normalizeInstance(text)
  store(RSSHUB_INSTANCE_KEY, instance)
  return instance
}

function normalizeInstance(text: string): string {
  const address = text.trim() || DEFAULT_RSSHUB_INSTANCE
  return (/^https?:\/\//i.test(address) ? address : `https://${address}`).replace(/\/+$/, '')
}
