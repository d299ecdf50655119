// The link to the relay service, through which an outside assistant uses the application's tools. While the application
// runs, a lost link is opened again.

import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { RelayStatus } from '@quillmere/core/bridge/events.ts'
import type { UiLanguage } from '@quillmere/core/language.ts'
import { getAppDataDir } from '@quillmere/core/paths.ts'
import { serviceAddresses } from '@quillmere/core/services.ts'
import manifest from '../package.json' with { type: 'json' }
import { dbSelect } from './db/index.ts'
import { emit } from './ipc.ts'
import { handleCall } from './relay/calls.ts'
import { connectOnce, RELAY_TIMINGS } from './relay/connection.ts'
import { type DeviceIdentity, loadOrCreateIdentityAt } from './relay/identity.ts'

const ENGLISH_CHOSEN = "SELECT 1 FROM settings WHERE key = 'ui_language' AND value = 'en'"

let status: RelayStatus = { state: 'disconnected', since: Date.now() }
let identity: DeviceIdentity | null = null
/** The open connection, if any. */
let link: WebSocket | null = null
/** The language of the answers to the outside assistant. */
let language: UiLanguage = 'zh'
let quitting = new AbortController()

export const relayBaseUrl = (): string => serviceAddresses(process.env).relay
/** Returns true while the service has no home: its default address is a placeholder that can never answer. */
export const isRelayMissing = (): boolean => URL.parse(relayBaseUrl())?.hostname.endsWith('.example') === true
export const relayStatus = (): RelayStatus => status
/** Returns null until the relay client has started. */
export const relayIdentity = (): DeviceIdentity | null => identity

/** Starts the link. Errors are logged, not thrown. The database must be open. */
export async function startRelay(timings = RELAY_TIMINGS): Promise<void> {
  quitting = new AbortController()
  const { signal } = quitting
  try {
    identity = await loadOrCreateIdentityAt(join(getAppDataDir(), 'relay_device.json'))
  } catch (error) {
    console.error('[relay] device identity setup failed, relay not started:', error)
    return
  }
  // A new database has no settings yet.
  const isEnglish = await dbSelect(ENGLISH_CHOSEN).catch(() => [])
  if (isEnglish.length > 0) language = 'en'
  if (isRelayMissing()) return
  void runForever(identity, timings, signal)
}

/** Ends the link, and any wait for the next one. */
export function shutdownRelay(): void {
  quitting.abort()
}

export function setLinkLanguage(chosen: UiLanguage): void {
  if (chosen === language) return
  language = chosen
  if (link) sayHello(link)
}

async function runForever(device: DeviceIdentity, timings: typeof RELAY_TIMINGS, quit: AbortSignal): Promise<void> {
  let backOffMs = timings.retryFromMs
  while (!quit.aborted) {
    setState('connecting')
    const reason = await connectOnce({
      url: deviceWsUrl(device),
      secret: device.device_secret,
      timings,
      quit,
      onOpen(socket) {
        link = socket
        sayHello(socket)
      },
      onAcknowledged() {
        backOffMs = timings.retryFromMs
        setState('connected')
      },
      onCall: (call, socket) => void handleCall(call, socket, () => language),
    }).catch((error: Error) => error.message) // the configured address may be invalid
    link = null
    setState('disconnected')
    if (quit.aborted) return
    const delayMs = backOffMs
    backOffMs = Math.min(backOffMs * 2, timings.retryUpToMs)
    const next = `retry in ${delayMs / 1000}s`
    if (reason !== 'replaced') console.warn(`[relay] disconnected: ${reason}, ${next}`)
    else console.warn(`[relay] warn: connection replaced by another connection of this device (4001), ${next}`)
    await wait(delayMs, undefined, { signal: quit }).catch(() => {}) // quitting cuts the wait short
  }
}

function deviceWsUrl({ device_id }: DeviceIdentity): string {
  return `${relayBaseUrl().replace(/^http/, 'ws')}/device?device_id=${device_id}`
}

function sayHello(socket: WebSocket): void {
  socket.send(JSON.stringify({ type: 'hello', app_version: manifest.version, lang: language }))
}

function setState(state: RelayStatus['state']): void {
  if (state === status.state) return
  status = { state, since: Date.now() }
  emit('relay-status', status)
}
