// Uses the session's real key ring, with account names that nothing else uses.

import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { AsyncEntry } from '@napi-rs/keyring'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  getApiKey,
  KEYRING_SERVICE,
  KEYRING_UNAVAILABLE,
  LEGACY_KEYRING_SERVICE,
  setApiKey,
  setEntryFactory,
  setHandedKeys,
  usingHandedKeys,
} from './keychain.ts'

/**
 * Differs from both service names in `keychain.ts`, so by default a read ends before the fallback
 * to the older service, and a delete touches one entry.
 */
const OWN_SERVICE = 'quillmere-test'
let account: string

/**
 * Goes to the key ring around `keychain.ts`, to show what is really stored. It has to name the
 * same store as `systemEntry`, or the two could look in different places.
 */
const stored = (service: string) => new AsyncEntry(service, account, { linux: { store: 'secret-service' } })

beforeEach(() => {
  account = `test-${randomUUID()}`
  vi.stubEnv('QUILLMERE_KEYRING_SERVICE', OWN_SERVICE)
})
// `setEntryFactory` also empties the map of entries, so no fake entry reaches the next test. All
// three services are cleared, whichever of them the test wrote to.
afterEach(async () => {
  vi.unstubAllEnvs()
  setHandedKeys()
  setEntryFactory()
  for (const service of [OWN_SERVICE, KEYRING_SERVICE, LEGACY_KEYRING_SERVICE]) await stored(service).deletePassword()
})

test('a key can be stored, replaced and deleted, even twice', async () => {
  expect(await getApiKey(account)).toBe('')
  await setApiKey(account, 'first')
  await setApiKey(account, 'second')
  expect(await stored(OWN_SERVICE).getPassword()).toBe('second')
  await setApiKey(account, '')
  // The second delete finds nothing stored and must still resolve.
  await setApiKey(account, '')
  expect(await getApiKey(account)).toBe('')
})

test('a key of an earlier release is taken over, unless another key-ring service is configured', async () => {
  await stored(LEGACY_KEYRING_SERVICE).setPassword('old')
  expect(await getApiKey(account)).toBe('')

  // An empty variable counts as unset, because `activeService` chooses with `||`. Only now is the
  // older service read.
  vi.stubEnv('QUILLMERE_KEYRING_SERVICE', '')
  expect(await getApiKey(account)).toBe('old')
  expect(await stored(KEYRING_SERVICE).getPassword()).toBe('old')
  // The key is copied, not moved.
  expect(await stored(LEGACY_KEYRING_SERVICE).getPassword()).toBe('old')
})

test('a deleted key does not come back from an earlier release', async () => {
  vi.stubEnv('QUILLMERE_KEYRING_SERVICE', '')
  await stored(LEGACY_KEYRING_SERVICE).setPassword('old')
  expect(await getApiKey(account)).toBe('old')
  // Must delete both entries: if only the current one went, the next read would copy "old" forward
  // again.
  await setApiKey(account, '')
  expect([await getApiKey(account), await stored(LEGACY_KEYRING_SERVICE).getPassword()]).toEqual(['', null])
})

test('each key has one connection to the key ring, and a new one after an error', async () => {
  const connected: string[] = []
  const failures: string[] = []
  setEntryFactory((_service, name) => {
    connected.push(name)
    // Each use takes one code from `failures` and throws it; with none left, it succeeds.
    const use = async () => {
      const code = failures.shift()
      if (code) throw Object.assign(new Error(code), { code })
      return 'key'
    }
    return { getPassword: use, setPassword: use, deletePassword: use }
  })
  for (let read = 0; read < 3; read++) await getApiKey('a')
  await setApiKey('a', 'new')
  await getApiKey('b')
  // Four uses of "a" share one entry. `splice(0)` also empties the list, so each later check sees
  // new connections only.
  expect(connected.splice(0)).toEqual(['a', 'b'])

  // This code is no lost connection: the error is thrown without a second try, but the entry is
  // dropped, so the next read connects again.
  failures.push('NoStorageAccess')
  await expect(getApiKey('a')).rejects.toThrow('NoStorageAccess')
  expect([await getApiKey('a'), connected.splice(0)]).toEqual(['key', ['a']])
  // The key ring has restarted.
  failures.push('PlatformFailure')
  // A known entry that fails this way is replaced and the call repeated, so the caller sees no
  // error.
  expect([await getApiKey('a'), connected.splice(0)]).toEqual(['key', ['a']])
  // The second failure meets an entry made just now, which is not tried again; otherwise a dead
  // key ring would cause an endless loop.
  failures.push('PlatformFailure', 'PlatformFailure')
  await expect(getApiKey('a')).rejects.toThrow('PlatformFailure')
})

test('a key that the user saves while an old one is being taken over is kept', async () => {
  vi.stubEnv('QUILLMERE_KEYRING_SERVICE', '')
  await stored(LEGACY_KEYRING_SERVICE).setPassword('old')
  // The read is queued first, so its copy of "old" is finished before "new" is saved.
  await Promise.all([getApiKey(account), setApiKey(account, 'new')])
  expect(await getApiKey(account)).toBe('new')
})

test('after keys have been passed to a process, it never reads the key ring', async () => {
  await setApiKey(account, 'in the ring')
  // An empty handed key is dropped from the map, yet the read answers with an empty text and does
  // not fall back to the ring.
  setHandedKeys({ deepseek: 'handed', [account]: '' })
  expect([usingHandedKeys(), await getApiKey('deepseek'), await getApiKey(account)]).toEqual([true, 'handed', ''])
  setHandedKeys()
  expect(await getApiKey(account)).toBe('in the ring')
})

test('an error that means "nothing stored" returns no key; any other error is thrown', async () => {
  const failWith = (message: string) => {
    const fail = () => Promise.reject(new Error(message))
    setEntryFactory(() => ({ getPassword: fail, setPassword: fail, deletePassword: fail }))
  }
  for (const message of ['NoEntry', 'No entry here', 'errSecItemNotFound', 'item not found']) {
    failWith(message)
    expect(await getApiKey(account)).toBe('')
    await setApiKey(account, '')
  }
  failWith('access denied')
  await expect(getApiKey(account)).rejects.toThrow('access denied')
  await expect(setApiKey(account, '')).rejects.toThrow('access denied')
})

// The test needs a separate process, since a process keeps the bus of its first call.
test.runIf(process.platform === 'linux')('a computer without a key ring says what to install', () => {
  // The module's address is resolved here, since code given by `--eval` has no file of its own to
  // resolve it from. A call that succeeded would show up as null in the output.
  const script = `
    const { getApiKey, setApiKey } = await import(${JSON.stringify(import.meta.resolve('./keychain.ts'))})
    const outcomes = await Promise.allSettled([getApiKey('a'), setApiKey('a', 'b'), setApiKey('a', '')])
    console.log(JSON.stringify(outcomes.map(({ reason }) => reason?.message)))`
  const output = execFileSync(process.execPath, ['--input-type=module', '--eval', script], {
    env: { ...process.env, DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' },
    encoding: 'utf8',
  })
  expect(JSON.parse(output)).toEqual(Array(3).fill(KEYRING_UNAVAILABLE.en))
})
