// This computer's identity at the relay service. Outside assistants are paired with it, so it must never change.

import { randomBytes, randomUUID } from 'node:crypto'
import { readSecret, writeSecret } from '../secretFile.ts'

export interface DeviceIdentity {
  device_id: string
  device_secret: string
}

const DEVICE_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const DEVICE_SECRET = /^[0-9a-f]{64}$/i

/**
 * Returns the stored identity, or creates one. Throws if the file exists but cannot be read, or if a new one cannot be
 * written.
 */
export async function loadOrCreateIdentityAt(path: string): Promise<DeviceIdentity> {
  const stored = await readSecret(path)
  const known = stored === null ? null : parseIdentity(stored)
  if (known) return known
  const identity = { device_id: randomUUID(), device_secret: randomBytes(32).toString('hex') }
  await writeSecret(path, `${JSON.stringify(identity, null, 2)}\n`)
  return identity
}

function parseIdentity(text: string): DeviceIdentity | null {
  let stored: Partial<DeviceIdentity> | null
  try {
    stored = JSON.parse(text)
  } catch {
    console.warn('[relay] failed to read relay_device.json, generating a new device identity')
    return null
  }
  const { device_id = '', device_secret = '' } = stored ?? {}
  if (DEVICE_ID.test(device_id) && DEVICE_SECRET.test(device_secret)) return { device_id, device_secret }
  console.warn('[relay] relay_device.json is malformed, generating a new device identity')
  return null
}
