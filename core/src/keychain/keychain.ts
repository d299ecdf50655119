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
/** The service name under which earlier releases stored the keys. Only read, never changed. */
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
    const entry = await entryFactory(activeService(), provider)
    if (key) {
      await entry.setPassword(key)
      return
    }
    try {
      await entry.deletePassword()
    } catch (error) {
      if (!isNoEntry(error)) throw error
    }
  })
}

/** Throws if the machine has no key ring. Reads an entry that never exists, so that the user need not unlock it. */
export async function requireKeyring(): Promise<void> {
  const entry = await systemEntry(KEYRING_SERVICE, 'nobody')
  await entry.getPassword()
}

/** From now on only these keys are used, not the key ring. Without keys, the key ring again. */
export function setHandedKeys(keys?: Readonly<Record<string, string>> | null): void {
  handedKeys = keys ? new Map(Object.entries(keys).filter(([, key]) => key)) : null
}

export function usingHandedKeys(): boolean {
  return handedKeys !== null
}

/** For tests: replaces the system's key ring. Without a factory, the system's again. */
export function setEntryFactory(factory?: EntryFactory | null): void {
  entryFactory = factory ?? systemEntry
}

function activeService(): string {
  return process.env.QUILLMERE_KEYRING_SERVICE || KEYRING_SERVICE
}

async function readService(service: string, provider: string): Promise<string> {
  try {
    const entry = await entryFactory(service, provider)
    return (await entry.getPassword()) ?? ''
  } catch (error) {
    if (isNoEntry(error)) return ''
    throw error
  }
}

async function copyForward(provider: string, key: string): Promise<void> {
  try {
    const entry = await entryFactory(KEYRING_SERVICE, provider)
    await entry.setPassword(key)
  } catch {
    // The caller still gets the key, and the next read tries to copy it again.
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
