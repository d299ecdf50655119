// The user's API keys, in the operating system's key ring and nowhere else.

import { serialQueue } from '../serialQueue.ts'

/** One stored key. If there is none, reading returns nothing or throws "no entry" or "not found". */
export interface KeyEntry {
  getPassword(): Promise<string | null | undefined>
  setPassword(key: string): Promise<unknown>
  deletePassword(): Promise<unknown>
}

export type EntryFactory = (service: string, account: string) => KeyEntry | Promise<KeyEntry>

export const KEYRING_SERVICE = 'velto'
/** The service name under which earlier releases stored the keys. A key stays there until the user deletes it. */
export const LEGACY_KEYRING_SERVICE = 'tarnel-qox'

export const KEYRING_UNAVAILABLE = {
  zh: '这台电脑没有可用的密钥环，API 密钥无处存放：请安装并解锁 gnome-keyring 之类的密钥环服务，然后重试。',
  en: 'This computer has no key ring that could hold your API keys: install and unlock a key-ring service such as gnome-keyring, then try again.',
}

export class KeyringUnavailableError extends Error {
  override name = 'KeyringUnavailableError'
  readonly code = 'NO_KEY_RING'
  constructor(cause: unknown) {
    super(KEYRING_UNAVAILABLE.en, { cause })
  }
}

let entryFactory: EntryFactory = systemEntry
let handedKeys: ReadonlyMap<string, string> | null = null
/** A locked key ring asks the user once, not once for each key, and an old key never overwrites one just saved. */
const oneAtATime = serialQueue()
/**
 * The entries in use, by service and account. Each new one connects to the key ring again, and gnome-keyring can crash
 * when thousands connect and leave: the user's other programs would lose their keys too.
 */
const entries = new Map<string, KeyEntry>()

/** Returns an empty text if no key is stored. */
export function getApiKey(provider: string): Promise<string> {
  const handed = handedKeys
  if (handed) return Promise.resolve(handed.get(provider) ?? '')
  return oneAtATime(async () => {
    const service = activeService()
    const key = await readService(service, provider)
    if (key || service !== KEYRING_SERVICE) return key
    const legacyKey = await readService(LEGACY_KEYRING_SERVICE, provider)
    if (legacyKey) await copyForward(provider, legacyKey)
    return legacyKey
  })
}

/** An empty key deletes the stored one. */
export function setApiKey(provider: string, key: string): Promise<void> {
  return oneAtATime(async () => {
    const service = activeService()
    if (key) {
      await withEntry(service, provider, (entry) => entry.setPassword(key))
      return
    }
    // A key of an earlier release would come back at the next read, so that one goes first.
    for (const each of service === KEYRING_SERVICE ? [LEGACY_KEYRING_SERVICE, service] : [service]) {
      await unlessMissing(withEntry(each, provider, (entry) => entry.deletePassword()))
    }
  })
}

/** Throws if the machine has no key ring. Reads an entry that never exists, so that the user need not unlock it. */
export async function requireKeyring(): Promise<void> {
  await withEntry(KEYRING_SERVICE, 'nobody', (entry) => entry.getPassword())
}

/** Makes this process use only these keys instead of the key ring. Without `keys` it uses the key ring again. */
export function setHandedKeys(keys?: Readonly<Record<string, string>> | null): void {
  handedKeys = keys ? new Map(Object.entries(keys).filter(([, key]) => key)) : null
}

export function usingHandedKeys(): boolean {
  return handedKeys !== null
}

/** For tests: replaces the system's key ring. Without a factory, the system's key ring is used again. */
export function setEntryFactory(factory?: EntryFactory | null): void {
  entryFactory = factory ?? systemEntry
  entries.clear()
}

function activeService(): string {
  return process.env.QUILLMERE_KEYRING_SERVICE || KEYRING_SERVICE
}

async function readService(service: string, provider: string): Promise<string> {
  return (await unlessMissing(withEntry(service, provider, (entry) => entry.getPassword()))) ?? ''
}

async function copyForward(provider: string, key: string): Promise<void> {
  try {
    await withEntry(KEYRING_SERVICE, provider, (entry) => entry.setPassword(key))
  } catch {
    // The copy failed, but the caller still gets the key, and the next read tries to copy it again.
  }
}

async function withEntry<T>(service: string, account: string, use: (entry: KeyEntry) => Promise<T>): Promise<T> {
  const name = JSON.stringify([service, account])
  const known = entries.get(name)
  const entry = known ?? (await entryFactory(service, account))
  entries.set(name, entry)
  try {
    return await use(entry)
  } catch (error) {
    entries.delete(name)
    if (known && isConnectionLost(error)) return withEntry(service, account, use)
    throw error
  }
}

/** The key ring has restarted since the entry was made. A locked one fails otherwise, and must not ask the user twice. */
function isConnectionLost(error: unknown): boolean {
  const { cause = error } = error as { cause?: unknown }
  return (cause as { code?: string }).code === 'PlatformFailure'
}

async function unlessMissing<T>(result: Promise<T>): Promise<T | undefined> {
  try {
    return await result
  } catch (error) {
    if (isNoEntry(error)) return undefined
    throw error
  }
}

function isNoEntry(error: unknown): boolean {
  return /no.?entry|not.?found/i.test(String(error))
}

async function systemEntry(service: string, account: string): Promise<KeyEntry> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Without a named store, Linux would silently use a kernel key ring that a restart empties.
  const entry = await explained(async () => new AsyncEntry(service, account, { linux: { store: 'secret-service' } }))
  return {
    getPassword: () => explained(() => entry.getPassword()),
    setPassword: (key) => explained(() => entry.setPassword(key)),
    deletePassword: () => explained(() => entry.deletePassword()),
  }
}

/** Turns the library's unclear errors for a missing or locked Linux key ring into an error that explains it. */
async function explained<T>(use: () => Promise<T>): Promise<T> {
  try {
    return await use()
  } catch (error) {
    const { code } = error as { code?: string }
    const isUnavailable = code === 'PlatformFailure' || code === 'NoStorageAccess'
    throw process.platform === 'linux' && isUnavailable ? new KeyringUnavailableError(error) : error
  }
}
